// SPDX-License-Identifier: GPL-3.0-or-later
// The part of `PackServices` that plays both services of FTB.
#include "core/BuildConfig.h"
#include "core/Json.h"
#include "kit/JsonText.h"
#include "kit/PackServices.h"

#include <QCryptographicHash>
#include <QJsonArray>
#include <QXmlStreamWriter>

namespace {

// Registers ready-made JSON, XML, files and archives through offer(), so that a launcher can list
// and install packs from a JSON service and a legacy XML one. Both halves walk listedPacks(), so
// the place of a pack in that list decides its id, its counts and its legacy game version.
// offerFtb() prepares the shared file list first, then the pages of each pack, and the list of ids
// last. offerLegacyFtb() does not depend on it, and lets all packs share a few archives. Both take
// mod contents from m_mods, which has to be filled before.
constexpr int firstPack = 101;
// Packs, versions, files and art all carry this value, so they cannot be ordered by their update
// time.
constexpr int someDay = 1'700'000'000;

QString sha1Of(const QByteArray& content)
{
    return QCryptographicHash::hash(content, QCryptographicHash::Sha1).toHex();
}

using Attributes = QList<std::pair<const char*, QString>>;

QByteArray legacyList(const QList<Attributes>& packs)
{
    QByteArray text;
    QXmlStreamWriter writer(&text);
    writer.writeStartElement("modpacks");
    for (const Attributes& pack : packs) {
        // The tag stays open until the next element is written, so the attributes have to follow
        // at once.
        writer.writeEmptyElement("modpack");
        // The writer escapes the values, so "Robin & Kim" or a name with "<" still gives
        // well-formed XML.
        for (const auto& [name, value] : pack)
            writer.writeAttribute(name, value);
    }
    writer.writeEndElement();
    return text;
}

} // namespace

/// The last pack in the list has no versions yet.
void PackServices::offerFtb()
{
    const QJsonArray files = offerFtbFiles();
    QJsonArray ids;
    for (const ListedPack& pack : listedPacks() + QList<ListedPack>{{"Coming Soon", "Wait for it.", {}}}) {
        // Must come before the append: the number of ids so far is the index, from which both
        // places derive the same id. The third pack has index 2 and id 103.
        offerFtbPack(pack, int(ids.size()), files);
        ids.append(firstPack + ids.size());
    }
    offer(BuildConfig.ftbAPIBaseURL, "/modpack/all", {{"packs", ids}});
}

void PackServices::offerFtbPack(const ListedPack& pack, int index, const QJsonArray& files)
{
    const int id = firstPack + index;
    const QString path = QString("/modpack/%1").arg(id);
    const auto target = [](const QString& type, const QString& what, const QString& number) {
        return QJsonObject{{"id", 1}, {"type", type}, {"name", what}, {"version", number}, {"updated", someDay}};
    };
    // The same for all versions, whatever `version.game` says.
    const QJsonArray targets{target("modloader", "fabric", "0.16.9"), target("game", "minecraft", "1.20.1")};
    const QJsonObject specs{{"id", 1}, {"minimum", 4096}, {"recommended", 6144}};
    QJsonArray versions;
    for (const ListedPack::Version& version : pack.versions()) {
        // Unique as long as a pack has at most ten versions. Pack 103 lists three games, so its
        // versions 3.0, 2.0 and 1.0 get 1030, 1031 and 1032: the newest has the lowest id.
        const int versionId = 10 * id + int(versions.size());
        const QJsonObject summary{
            {"id", versionId}, {"name", version.number}, {"type", "Release"}, {"updated", someDay}, {"specs", specs}};
        const QJsonObject details{
            {"parent", id}, {"installs", 50}, {"plays", 90}, {"targets", targets}, {"files", files}};
        // The page of a version repeats its summary from the pack's page and adds the targets and
        // files.
        offer(BuildConfig.ftbAPIBaseURL, path + '/' + QString::number(versionId), with(summary, details));
        versions.prepend(summary); // the service has the newest last
    }

    const QJsonArray art = pack.hasLogo ? offerFtbArt(pack) : QJsonArray();
    // The splash picture, which offerFtbArt() puts first. Without a logo the array is empty, so it
    // is read only after the check.
    const QString picture = pack.hasLogo ? "\n\n![](" + art[0]["url"].toString() + ')' : QString();
    const QJsonObject author{{"id", 77}, {"name", "Robin"}, {"type", "Team"}, {"website", ""}, {"updated", someDay}};
    // Plays fall along the list while installs follow shuffled(), so the two give different
    // orders: index 1 has 89,000 plays and 5500 installs, index 2 has 88,000 and 6000.
    offer(BuildConfig.ftbAPIBaseURL, path,
          {{"id", id},
           {"name", pack.name},
           {"synopsis", pack.description},
           {"description", "## What it is\n\n" + pack.description + "\n\n- for *one*\n- or for many" + picture},
           {"type", "Curated"},
           {"featured", false},
           {"installs", 5000 + 100 * shuffled(index)},
           {"plays", 90'000 - 1000 * index},
           {"updated", someDay},
           {"art", art},
           {"authors", QJsonArray{author}},
           {"versions", versions},
           {"tags", QJsonArray{QJsonObject{{"id", 1}, {"name", "1.20.1"}}}}});
}

QJsonArray PackServices::offerFtbArt(const ListedPack& pack)
{
    QJsonArray art;
    // The first element names std::pair so that the type of the list can be deduced; the braces
    // after it rely on that.
    for (const auto& [type, size] : {std::pair("splash", QSize(192, 108)), {"square", QSize(96, 96)}}) {
        const QString path = QString("/art/%1/%2").arg(type, pack.logo());
        art.append(QJsonObject{{"id", art.size() + 1},
                               {"url", offerPicture(BuildConfig.ftbAPIBaseURL, path, pack.name, size)},
                               {"type", type},
                               {"width", size.width()},
                               {"height", size.height()},
                               {"compressed", false},
                               {"sha1", ""},
                               {"updated", someDay}});
    }
    return art;
}

/// The files that all versions of all packs share.
QJsonArray PackServices::offerFtbFiles()
{
    QJsonArray files;
    const auto add = [&](const QString& folder, const QString& file, const QByteArray& content,
                         const QJsonObject& others) {
        // Hash and size are computed from the content itself, so a changed content needs no other
        // edit here.
        const QJsonObject entry{{"id", files.size() + 1}, {"type", "file"},      {"path", "./" + folder + '/'},
                                {"name", file},           {"version", "1"},      {"sha1", sha1Of(content)},
                                {"size", content.size()}, {"clientonly", false}, {"serveronly", false},
                                {"optional", false},      {"updated", someDay}};
        // `others` is merged last, so it can replace a default such as "serveronly" as well as add
        // a "url".
        files.append(with(entry, others));
    };
    const auto addOwn = [&](const QString& folder, const QString& file, const QByteArray& content) {
        // Offers the content and enters the result as the "url", so entry and download cannot
        // drift apart.
        add(folder, file, content, {{"url", offer(BuildConfig.ftbAPIBaseURL, "/files/" + file, content)}});
    };
    const QString fabricApi = "fabric-api-0.92.2.jar";
    const QString lanternLib = "lantern-lib-fabric-2.0.0.jar";
    addOwn("mods", fabricApi, m_mods[fabricApi]);
    // Has no "url", only the project and file numbers, so a client must find the download through
    // them.
    add("mods", lanternLib, m_mods[lanternLib], {{"curseforge", QJsonObject{{"project", 900101}, {"file", 90010103}}}});
    addOwn("config", "isles.txt", "isles=7\n");
    // For servers only, and listed without any source to download it from.
    add(".", "start.sh", "exit 1\n", {{"serveronly", true}});
    return files;
}

/// The third-party list has the last few packs, and a broken one. `legacyFtbCode` opens the first pack.
void PackServices::offerLegacyFtb()
{
    const QString& base = BuildConfig.legacyFTBBaseURL;
    for (const auto& [game, forge, map] : {std::tuple("1.7.10", "10.13.4.1614-1.7.10", "ancient-maps-1.2.jar"),
                                           {"1.12.2", "14.23.5.2860", "ancient-maps-1.9.jar"}}) {
        const QJsonObject library{{"name", QString("net.minecraftforge:forge:%1-%2").arg(game, forge)}};
        const QByteArray archive =
            archiveOf({{"minecraft/pack.json", Json::toText({{"libraries", QJsonArray{library}}})},
                       {QByteArray("minecraft/mods/") + map, m_mods[map]},
                       {"minecraft/config/isles.txt", "isles=7\n"}});
        // Each archive is offered at four paths, such as "modpacks/isles/1_1_0/1.7.10.zip". They
        // have underscores where the XML lists have dots, and the rest must match "dir" and "url"
        // below.
        for (const char* folder : {"modpacks", "privatepacks"}) {
            for (const char* version : {"1_0_0", "1_1_0"})
                offer(base, QString("%1/isles/%2/%3.zip").arg(folder, version, game), archive);
        }
    }

    QList<Attributes> packs;
    for (const ListedPack& pack : listedPacks()) {
        // The pack's own `games` are not used. Indexes 0, 3, 6 and 9 get 1.7.10, the others
        // 1.12.2; only these two have archives.
        const QString game = packs.size() % 3 == 0 ? "1.7.10" : "1.12.2";
        // All packs share the "dir", so the game version in "url" alone selects the archive.
        // Winter Post has an empty entry among its old versions, which a client has to cope with.
        packs.append({{"name", pack.name},
                      {"author", "Robin & Kim"},
                      {"version", "1.1.0"},
                      {"oldVersions", pack.name == "Winter Post" ? "1.1.0;;1.0.0" : "1.1.0;1.0.0"},
                      {"mcVersion", game},
                      {"mods", "Ancient Maps;Minecraft Forge"},
                      {"logo", pack.logo()},
                      {"dir", "isles"},
                      {"url", game + ".zip"},
                      {"description", pack.description}});
        // The entry names a logo file in any case, but for a pack without a logo no picture is
        // offered.
        if (pack.hasLogo)
            offerPicture(base, "static/" + pack.logo(), pack.name, {84, 84});
    }
    // Lacks the version, "dir" and "url" from which the path of an archive is made.
    const Attributes broken = {{"name", "Sunken Ship"},
                               {"author", "Robin"},
                               {"mcVersion", "1.7.10"},
                               {"description", "Nobody gets there any more."}};
    offer(base, "static/modpacks.xml", legacyList(packs));
    // With twelve packs, mid(8) leaves the last four. It returns a copy, so the broken pack does
    // not get into `packs`.
    offer(base, "static/thirdparty.xml", legacyList(packs.mid(8) << broken));
    offer(base, "static/" + legacyFtbCode + ".xml", legacyList(packs.mid(0, 1)));
}
