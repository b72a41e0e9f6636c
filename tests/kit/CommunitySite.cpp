// SPDX-License-Identifier: GPL-3.0-or-later
#include "kit/CommunitySite.h"

#include "core/Json.h"
#include "kit/CommunityPosts.h"
#include "kit/HttpServer.h"

#include <QUrlQuery>
#include <QUuid>

#include <memory>

namespace {

// Plays the community's site for the launcher: linking an account, the data for linked players and
// the pages open to everyone. The constructor registers all answers on the server and notes the
// addresses to use for them. Linking starts with a device code and ends with a token, which the
// requests for profile, residents, feed and photos must then carry. The feed and the public posts
// share entriesFor(), so both follow the language and kind in the address. Only linking keeps
// state, a count of how often the token was asked for.
const QString userCode = "7A12B0E1AA";

Answer json(const QJsonObject& object, int status = 200)
{
    return Answer(status, Json::toText(object)).with("Content-Type", "application/json");
}

Answer webPage(const QString& title, const QString& content)
{
    // The title is used twice. The content goes in as HTML, so text from a request has to be
    // escaped by the caller. The style pre-line keeps the line breaks of post bodies.
    const QString page = "<!DOCTYPE html><html><head><meta charset=\"utf-8\"><title>%1 · Tarnwick</title><style>"
                         "body { font: 17px/1.6 sans-serif; max-width: 38em; margin: 4em auto; padding: 0 1em; "
                         "color: #26352c; background: #f4f1e8 } p { white-space: pre-line } "
                         "</style></head><body><h1>%1</h1>%2</body></html>";
    return Answer(page.arg(title, content).toUtf8()).with("Content-Type", "text/html; charset=utf-8");
}

QString queryItem(const HttpRequest& request, const QString& name)
{
    return QUrlQuery(QUrl(request.target)).queryItemValue(name);
}

bool isFrench(const HttpRequest& request)
{
    // French is the default: an address without a language counts as French, and only "en" gives
    // English.
    return queryItem(request, "lang") != "en";
}

/// Stable, so that the launcher recognises the post after a restart.
QString idOf(const CommunityPost& post)
{
    // A version 5 UUID is a hash of the name, so the same English title gives the same id in both
    // languages and in each run.
    return QUuid::createUuidV5(QUuid(), post.english.title).toString(QUuid::WithoutBraces);
}

QJsonArray entriesFor(const HttpRequest& request)
{
    QJsonArray entries;
    for (const CommunityPost& post : communityPosts()) {
        const CommunityPost::Words& words = isFrench(request) ? post.french : post.english;
        // Without a kind in the address no post matches, and the list is empty.
        if (post.kind == queryItem(request, "kind"))
            entries.append(QJsonObject{{"id", idOf(post)},
                                       {"author_name", post.author},
                                       {"title", words.title},
                                       {"body", words.body},
                                       {"has_photo", post.hasPhoto}});
    }
    return entries;
}

/// The posts as HTML, which guests see too, without pictures.
QString publicPosts(const HttpRequest& request)
{
    QString html;
    for (const QJsonValue& entry : entriesFor(request))
        html += QString("<h3>%1</h3><p>%2</p>").arg(entry["title"].toString(), entry["body"].toString());
    return html;
}

QJsonObject presentResidents()
{
    QJsonArray list;
    for (const Resident& resident : residents())
        list.append(QJsonObject{{"name", resident.name}, {"online", resident.isOnline}});
    return {{"version", 1}, {"residents", list}};
}

QString news(bool french)
{
    // Makes one row of the table of news. Its id, such as "version-2", tells the entries apart,
    // and the newest stands first.
    const auto version = [](int number, const QString& title, const QString& date, const QString& content) {
        return QString("<tr id=\"version-%1\"><th>%2<time>%3</time></th><td>%4</td></tr>")
            .arg(QString::number(number), title, date, content);
    };
    if (french)
        return version(2, "Le port du nord ouvre", "2 mai",
                       "<p>Une route relie le village au port, et trois bateaux attendent des capitaines.</p>"
                       "<p><a href=\"/launcher/wiki?lang=fr\">Ce que le wiki dit des bateaux</a></p>") +
               version(1, "Saison de printemps", "12 avril",
                       "<ul><li>De nouveaux terrains au bord de la rivière</li><li>Le moulin cherche des "
                       "meuniers</li></ul>");
    return version(2, "The north harbour opens", "2 May",
                   "<p>A road joins the village and the harbour, and three boats wait for captains.</p>"
                   "<p><a href=\"/launcher/wiki?lang=en\">What the wiki says about boats</a></p>") +
           version(1, "Spring season", "12 April",
                   "<ul><li>New plots by the river</li><li>The mill is looking for millers</li></ul>");
}

void offerLink(HttpServer& server, const QString& site)
{
    // Shared by the two answers below, which live on in the server after this function has
    // returned.
    const auto questions = std::make_shared<int>(0);
    server.answerBelow(CommunitySite::service + "device", [questions, site](const HttpRequest&) {
        *questions = 0;
        // A new code starts the count again, so each attempt at linking goes through the waiting
        // step once more.
        return json({{"device_code", QString(64, 'd')},
                     {"user_code", userCode},
                     {"verification_uri", site + "/launcher/connect"},
                     {"verification_uri_complete", site + "/launcher/connect?code=" + userCode},
                     {"expires_in", 600},
                     {"interval", 5}});
    });
    server.answerBelow(CommunitySite::service + "token", [questions](const HttpRequest&) {
        // The first question is answered with "authorization_pending" and status 400, as if the
        // user had not confirmed yet. The second gets the token. The launcher thus has to ask
        // again, after the interval of 5 seconds it was given.
        return ++*questions == 1 ? json({{"error", "authorization_pending"}}, 400)
                                 : json({{"access_token", QString(CommunitySite::token)}});
    });
    server.answerBelow("/launcher/connect", [](const HttpRequest& request) {
        // The code comes from the address, so it is escaped before it becomes part of the page.
        return webPage("Discord", QString("<p>Code <b>%1</b></p><p>C’est fait. Vous pouvez retourner au launcher.</p>"
                                          "<p>That is done. You can go back to the launcher.</p>")
                                      .arg(queryItem(request, "code").toHtmlEscaped()));
    });
}

/// These answer only requests with the token.
void offerAccess(HttpServer& server)
{
    // Wraps an answer so that it is reached only with the exact token; other requests get 401. The
    // inner function copies the answer, because it is called long after this one has ended.
    const auto answerLinked = [&server](const QByteArray& path,
                                        const std::function<Answer(const HttpRequest&)>& answer) {
        server.answerBelow(CommunitySite::service + path, [answer](const HttpRequest& request) {
            return request.header("Authorization") == "Bearer " + CommunitySite::token ? answer(request) : Answer(401);
        });
    };
    answerLinked("profile", [](const HttpRequest&) { return json(CommunitySite::profile()); });
    answerLinked("revoke", [](const HttpRequest&) { return json({}); });
    answerLinked("residents", [](const HttpRequest&) { return json(presentResidents()); });
    answerLinked("feed",
                 [](const HttpRequest& request) { return json({{"version", 1}, {"entries", entriesFor(request)}}); });
    // The picture is drawn once, when the answer is registered, and serves for the photo of any
    // post.
    answerLinked("posts/",
                 [photo = drawMill()](const HttpRequest&) { return Answer(photo).with("Content-Type", "image/jpeg"); });
}

void offerPublicPages(HttpServer& server)
{
    server.answerBelow("/actualites", [](const HttpRequest& request) {
        const bool french = isFrench(request);
        return webPage(french ? "Actualités" : "News", "<table>" + news(french) + "</table>");
    });
    // The same entries as in the feed, as ready HTML inside a JSON object, and without a token.
    server.answerBelow("/communaute/flux",
                       [](const HttpRequest& request) { return json({{"html", publicPosts(request)}}); });
    // These pages are made in advance and show both languages one below the other, so the language
    // in the address does not matter here.
    for (const CommunityPost& post : communityPosts())
        server.on("/communaute/" + idOf(post).toLatin1(),
                  webPage(post.french.title, QString("<p>%1</p><h1>%2</h1><p>%3</p>")
                                                 .arg(post.french.body, post.english.title, post.english.body)));
    for (const Resident& resident : residents()) {
        const Answer face = Answer(drawFace(resident.colors)).with("Content-Type", "image/png");
        // The face is offered under the name as written and in lower case, "Steve" and "steve",
        // since the path is compared letter by letter.
        for (const QString& name : {resident.name, resident.name.toLower()})
            server.on("/render/FACE/" + name.toLatin1() + "/JAVA", face);
    }
}

} // namespace

CommunitySite::CommunitySite(HttpServer& server, const QString& address)
{
    const QString own = server.url("").toString();
    // An address is given when the site is reached by another one than the server's own. It then
    // also appears in the links for confirming the code.
    const QString site = address.isEmpty() ? own : address;
    offerLink(server, site);
    offerAccess(server);
    offerPublicPages(server);
    // Faces are always fetched from the server itself, even if the site has another address.
    m_addresses = {{"siteBaseURL", site}, {"playerFacesBaseURL", own}};
}

QJsonObject CommunitySite::profile()
{
    // The player is Steve, who is also among the residents and posts, so the launcher's own user
    // appears in both.
    return {{"version", 1},
            {"user", QJsonObject{{"display_name", "Steve"}, {"minecraft_username", "Steve"}}},
            {"access", QJsonObject{{"status", "granted"}}}};
}
