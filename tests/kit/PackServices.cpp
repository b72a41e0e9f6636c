// SPDX-License-Identifier: GPL-3.0-or-later
// The part of `PackServices` that all services share, and Technic's.
#include "kit/PackServices.h"

#include "core/BuildConfig.h"
#include "core/Json.h"
#include "kit/HttpServer.h"
#include "kit/ModPlatforms.h"
#include "kit/TestPicture.h"

#include <QCryptographicHash>
#include <QJsonArray>
#include <QUrlQuery>

namespace {

// Makes the answers of the modpack services in memory and registers them with the HTTP server. The
// constructor first assembles the files of Technic's pack, since both the single archive and the
// Solder parts are made of them, and then offers one service after another. Content goes through
// `answerAt`, which keeps the path of the real service and swaps the host. The registered
// functions hold copies of their data, never a pointer to this object, so they stay valid after it
// is gone.
const QString game = "1.20.1";
const QString solderPath = "/solder";
const QString solderPack = "lantern-isles"; // the other packs are plain archives

} // namespace

PackServices::PackServices(HttpServer& server, const ModPlatforms& platforms)
    : m_server(server), m_mods(platforms.files())
{
    const QJsonArray libraries{QJsonObject{{"name", "net.fabricmc:fabric-loader:0.16.9"}}};
    const ArchivedEntry version{"version.json", Json::toText({{"inheritsFrom", game}, {"libraries", libraries}})};
    m_technicFiles = {{"bin/modpack.jar", archiveOf({version})}, {"config/isles.txt", "isles=7\n"}};
    // `m_mods` is const, so a name that it lacks yields empty content here instead of an error.
    // The names must match those in `ModPlatforms::files()`.
    for (const char* mod : {"fabric-api-0.92.2.jar", "lantern-lib-fabric-2.0.0.jar"})
        m_technicFiles.append({QByteArray("mods/") + mod, m_mods[mod]});
    offerFtb();
    offerLegacyFtb();
    offerAtl();
    offerTechnic();
    offerSolder();
}

QString PackServices::answerAt(const QString& base, const QString& path, const std::function<QByteArray()>& content)
{
    // Only the path of `base` counts, so it can be a full URL or a bare path such as "/solder". No
    // slash is put between the two: either `base` ends with one or `path` starts with one.
    const QByteArray whole = (QUrl(base).path() + path).toUtf8();
    m_server.offer(whole, [content] { return Answer(content()); });
    return m_server.url(whole).toString();
}

QString PackServices::offer(const QString& base, const QString& path, const QByteArray& content)
{
    // The copy in the lambda is needed because the server keeps the function longer than the
    // caller's reference lives.
    return answerAt(base, path, [content] { return content; });
}

QString PackServices::offer(const QString& base, const QString& path, const QJsonObject& answer)
{
    return answerAt(base, path, [answer] { return Json::toText(answer); });
}

QString PackServices::offerPicture(const QString& base, const QString& path, const QString& name, const QSize& size)
{
    return answerAt(base, path, [name, size] { return patternPicture(name, size); });
}

/// The list also contains the game itself.
void PackServices::offerTechnic()
{
    const QString& base = BuildConfig.technicAPIBaseURL;
    const QString archive = offer(base, "archives/isles.zip", technicArchive());
    const QString solder = m_server.url(solderPath.toLatin1() + '/').toString();
    QJsonObject packs;
    // This entry has no counterpart in `packs`, so asking for the details of "vanilla" gives the
    // error object below.
    QJsonArray list{QJsonObject{{"name", "Vanilla"}, {"slug", "vanilla"}, {"iconUrl", {}}}};
    for (const ListedPack& pack : listedPacks()) {
        const QString slug = pack.slug();
        const QString page = "https://packs.example.org/" + slug;
        const QString picture = offerPicture(base, "logos/" + pack.logo(), pack.name, {64, 64});
        list.append(QJsonObject{
            {"name", pack.name}, {"slug", slug}, {"url", page}, {"iconUrl", pack.hasLogo ? picture : QJsonValue()}});

        // Exactly one of "url" and "solder" is set, the other is null. That tells a launcher
        // whether to fetch one archive or to ask Solder for the parts.
        const bool isOnSolder = slug == solderPack;
        QJsonObject details{{"name", slug},
                            {"displayName", pack.name},
                            {"user", "Robin"},
                            {"url", isOnSolder ? QJsonValue() : archive},
                            {"solder", isOnSolder ? solder : QJsonValue()},
                            {"platformUrl", page},
                            {"minecraft", game},
                            {"version", "1.0"},
                            {"description", "<p>" + pack.description + "</p><p><img src=\"" + picture + "\"></p>"}};
        // Without a logo the member is left out here, whereas the list above has a null "iconUrl".
        // The description shows the picture in both cases.
        if (pack.hasLogo)
            details.insert("icon", QJsonObject{{"url", picture}});
        packs.insert(slug, details);
    }
    offer(base, "trending", {{"modpacks", list}});
    m_server.answerBelow((QUrl(base).path() + "modpack/").toUtf8(), [packs](const HttpRequest& request) {
        // The slug is the last part of the path without the query:
        // ".../modpack/lantern-isles?build=1" gives "lantern-isles".
        const QString slug = QUrl::fromEncoded(request.target).fileName();
        const QJsonObject unknown{{"error", "Modpack does not exist"}};
        return Answer(Json::toText(packs.contains(slug) ? packs[slug].toObject() : unknown));
    });
    m_server.answerBelow((QUrl(base).path() + "search").toUtf8(), [list](const HttpRequest& request) {
        // A missing or empty "q" gives an empty text, which every name contains, so the whole list
        // is returned.
        const QString text = QUrlQuery(QUrl::fromEncoded(request.target)).queryItemValue("q", QUrl::FullyDecoded);
        QJsonArray found;
        for (const QJsonValue& pack : list) {
            if (pack["name"].toString().contains(text, Qt::CaseInsensitive))
                found.append(pack);
        }
        return Answer(Json::toText({{"modpacks", found}}));
    });
}

/// Solder delivers each file of the pack in an archive of its own.
void PackServices::offerSolder()
{
    QJsonArray mods;
    for (const ArchivedEntry& file : std::as_const(m_technicFiles)) {
        // The entry keeps its full path inside the archive, so unpacking all parts into one folder
        // gives the same tree as the single archive.
        const QByteArray archive = archiveOf({file});
        // The size before appending serves as a running number: the four files become "part0" to
        // "part3".
        const QString number = QString::number(mods.size());
        mods.append(QJsonObject{{"name", "part" + number},
                                {"version", "1"},
                                {"md5", QString(QCryptographicHash::hash(archive, QCryptographicHash::Md5).toHex())},
                                {"url", offer(solderPath, "/parts/" + number + ".zip", archive)}});
    }
    const QString path = "/modpack/" + solderPack;
    // The recommended and the latest build differ on purpose of the data below, and both must
    // occur in this list, as only listed builds get an answer of their own.
    const QStringList builds = {"1.0", "1.1", "2.0-beta"};
    offer(solderPath, path,
          {{"recommended", "1.1"}, {"latest", "2.0-beta"}, {"builds", QJsonArray::fromStringList(builds)}});
    // All builds have the same mods, at paths such as "/solder/modpack/lantern-isles/1.1".
    for (const QString& build : builds)
        offer(solderPath, path + '/' + build, {{"minecraft", game}, {"mods", mods}});
}

QJsonObject PackServices::addresses() const
{
    QJsonObject addresses;
    // The first entry names its type because the type of the list is deduced from it. Each text
    // must equal the name of the `BuildConfig` field beside it, since it becomes the key.
    for (const auto& [field, real] : {std::pair("ftbAPIBaseURL", &BuildConfig.ftbAPIBaseURL),
                                      {"legacyFTBBaseURL", &BuildConfig.legacyFTBBaseURL},
                                      {"atlDownloadBaseURL", &BuildConfig.atlDownloadBaseURL},
                                      {"atlAPIBaseURL", &BuildConfig.atlAPIBaseURL},
                                      {"technicAPIBaseURL", &BuildConfig.technicAPIBaseURL}})
        addresses.insert(QLatin1String(field), m_server.url(QUrl(*real).path().toLatin1()).toString());
    return addresses;
}
