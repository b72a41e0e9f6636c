// SPDX-License-Identifier: GPL-3.0-or-later
#include "kit/CommunityPages.h"

#include "kit/CommunitySite.h"
#include "kit/HttpServer.h"

#include <QUrlQuery>

namespace {

// Serves the wiki and the live map as small HTML pages made from one template. A visitor to the
// map first gets a ticket, then a session cookie, and only with that cookie does the map itself
// open. shownPage() fills the template for all pages, picks the language from the address or a
// cookie, and sets that cookie again so that the next page keeps the language. The answers hold no
// state on the server: the browser's cookies carry all of it.
const QByteArray sessionCookie = "session=steve";

/// %1 language, %2 title, %3 visitor, %4 error text for a map that fails to open, %5 content.
constexpr char sitePage[] = R"(<!DOCTYPE html>
<html lang="%1"><meta charset="utf-8"><title>Tarnwick · %2 · %3</title>
<style>
    :root { color-scheme: light dark; font: 15px/1.6 sans-serif; }
    body { margin: 0; }
    header { display: flex; justify-content: space-between; padding: 12px 24px; background: #1e713c; color: white; }
    main { max-width: 42em; margin: 24px auto; padding: 0 24px; }
    svg { display: block; width: 100%; height: calc(100vh - 48px); background: #2b6c8f; }
    text { font-size: 5px; fill: white; }
</style>
<body data-load-error="%4"><header><b>Tarnwick · %2</b><span>%3</span></header>%5</html>)";

// The drawing measures 200 by 110 units and is stretched to the window. The font size of 5px in
// the page's style is in these units too, so the labels grow with the map.
constexpr char mapDrawing[] = R"(<svg viewBox="0 0 200 110">
<path fill="#d9c68b" d="M18 18h62v8h20v-12h46v20h24v42h-30v14h-58v-10h-40v-20h-24z"/>
<path fill="#5d9a4b" d="M22 22h54v8h28v-12h38v20h24v34h-30v14h-50v-10h-40v-20h-24z"/>
<path fill="#3f7437" d="M30 28h26v12h-26zM112 24h22v16h-22zM84 56h30v14h-30z"/>
<path fill="#8d8d8d" d="M140 46h18v16h-18z"/><path fill="#f4f4f4" d="M145 50h8v8h-8z"/>
<circle cx="72" cy="46" r="2" fill="#ffd34d"/><text x="76" y="48">%1</text>
<circle cx="100" cy="78" r="2" fill="#ff7a5c"/><text x="104" y="80">Steve</text>
</svg>)";

bool isSignedIn(const HttpRequest& request)
{
    // Looks for the cookie anywhere in the header, as the language cookie is usually sent along
    // with it.
    return request.header("Cookie").contains(sessionCookie);
}

/// The map's address has no language, so a cookie keeps that of the entry page.
bool isReadInFrench(const HttpRequest& request)
{
    const QUrlQuery query(QUrl::fromEncoded(request.target));
    // The address wins over the cookie. With neither, or with a language other than "fr", the page
    // is in English.
    return query.hasQueryItem("lang") ? query.queryItemValue("lang") == "fr"
                                      : request.header("Cookie").contains("lang=fr");
}

Answer shownPage(const HttpRequest& request, const QString& title, const QString& content)
{
    const bool french = isReadInFrench(request);
    const QString visitor = isSignedIn(request) ? "Steve" : french ? "Visiteur" : "Guest";
    const QString error = french ? "La carte n’a pas pu s’ouvrir." : "The map could not open.";
    // All five places are filled in one pass, so a percent sign and digit inside the content would
    // not be replaced.
    const QString html = QString::fromUtf8(sitePage).arg(french ? "fr" : "en", title, visitor, error, content);
    // The path "/" makes the browser send the cookie to the map as well, which lies outside the
    // folder of the page that sets it.
    return Answer(html.toUtf8())
        .with("Content-Type", "text/html; charset=utf-8")
        .with("Set-Cookie", french ? "lang=fr; Path=/" : "lang=en; Path=/");
}

/// The first article links to the second.
QString wikiArticle(bool isFirst, bool french)
{
    if (!isFirst)
        return french ? "<h1>Les règles</h1><p>Replantez ce que vous coupez.</p>"
                      : "<h1>The rules</h1><p>Replant what you cut.</p>";
    return french ? "<h1>Bienvenue à Tarnwick</h1><p>Le serveur est ouvert jour et nuit. Apportez une torche.</p>"
                    "<a href='/launcher/wiki/rules?lang=fr'>Les règles</a>"
                  : "<h1>Welcome to Tarnwick</h1><p>The server is open day and night. Bring a torch.</p>"
                    "<a href='/launcher/wiki/rules?lang=en'>The rules</a>";
}

Answer wikiPage(const HttpRequest& request)
{
    // Any address without "/rules" gives the first article.
    const QString article = wikiArticle(!request.target.contains("/rules"), isReadInFrench(request));
    return shownPage(request, "Wiki", "<main>" + article + "</main>");
}

/// The page on which the launcher trades its ticket for a session cookie.
Answer mapEntryPage(const HttpRequest& request)
{
    const bool french = isReadInFrench(request);
    return shownPage(request, french ? "Carte" : "Map",
                     french ? "<main>La carte s’ouvre…</main>" : "<main>The map is opening…</main>");
}

Answer mapPage(const HttpRequest& request)
{
    const bool french = isReadInFrench(request);
    // Guests get a bare 403 instead of a page, which lets the launcher's handling of a refused map
    // be tried.
    if (!isSignedIn(request))
        return Answer(403);
    return shownPage(request, french ? "Carte" : "Map",
                     QString::fromUtf8(mapDrawing).arg(french ? "Place du marché" : "Market square"));
}

} // namespace

void offerCommunityPages(HttpServer& server)
{
    // Both answers are fixed: the ticket is 64 sevens, and the session cookie is the one
    // isSignedIn() looks for.
    const QByteArray ticket(64, '7');
    server.on(CommunitySite::service + "map/ticket", Answer("{\"ticket\": \"" + ticket + "\"}"));
    // HttpOnly keeps the cookie from scripts in the page. With the path "/" it also reaches the
    // map below "/carte/".
    server.on(CommunitySite::service + "map/session",
              Answer(204).with("Set-Cookie", sessionCookie + "; Path=/; HttpOnly; SameSite=Strict"));
    server.answerBelow("/launcher/wiki", wikiPage);
    server.answerBelow("/launcher/map", mapEntryPage);
    server.answerBelow("/carte/", mapPage);
}
