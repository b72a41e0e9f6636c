// SPDX-License-Identifier: GPL-3.0-or-later
#include "kit/PackServices.h"

#include "core/BuildConfig.h"
#include "core/Json.h"
#include "kit/HttpServer.h"
#include "kit/JsonText.h"
#include "kit/ModPlatforms.h"

#include <QCryptographicHash>

namespace {

const QString name = "Lantern Isles";
const QString description = "Small islands, each with a lantern.";
const QString game = "1.20.1";
const QString fabric = "0.16.9";
const QString fabricApi = "fabric-api-0.92.2.jar";
const QString lanternLib = "lantern-lib-fabric-2.0.0.jar";
const QByteArray settings = "isles=7\n"; // "config/isles.txt"

const QString solderPath = "/solder";

QString digestOf(const QByteArray& content, QCryptographicHash::Algorithm algorithm = QCryptographicHash::Sha1)
{
    return QCryptographicHash::hash(content, algorithm).toHex();
}

} // namespace

PackServices::PackServices(HttpServer& server, const ModPlatforms& platforms)
    : m_server(server), m_mods(platforms.files())
{
    const QJsonArray libraries{QJsonObject{{"name", "net.fabricmc:fabric-loader:" + fabric}}};
    const ArchivedEntry version{"version.json", Json::toText({{"inheritsFrom", game}, {"libraries", libraries}})};
    m_technicFiles = {{"bin/modpack.jar", archiveOf({version})},
                      {"mods/" + fabricApi.toUtf8(), m_mods[fabricApi]},
                      {"mods/" + lanternLib.toUtf8(), m_mods[lanternLib]},
                      {"config/isles.txt", settings}};
    offerFtb();
    offerLegacyFtb();
    offerAtl();
    offerSolder();
}

QString PackServices::offer(const QString& base, const QString& path, const QByteArray& content)
{
    const QByteArray whole = (QUrl(base).path() + path).toUtf8();
    m_server.on(whole, Answer(content));
    return m_server.url(whole).toString();
}

void PackServices::offerFtb()
{
    const QString& base = BuildConfig.ftbAPIBaseURL;
    const QJsonObject specs{{"id", 1}, {"minimum", 4096}, {"recommended", 6144}};
    const QJsonObject version{
        {"id", ftbVersion}, {"name", "1.0"}, {"type", "Release"}, {"updated", 1'700'000'000}, {"specs", specs}};
    const QJsonObject author{
        {"id", 77}, {"name", "Robin"}, {"type", "Team"}, {"website", ""}, {"updated", 1'700'000'000}};
    const QString packPath = QString("/modpack/%1").arg(ftbPack);
    offer(base, packPath,
          Json::toText({{"id", ftbPack},
                        {"name", name},
                        {"synopsis", description},
                        {"description", "## " + name + "\n\n" + description},
                        {"type", "Curated"},
                        {"featured", false},
                        {"installs", 5000},
                        {"plays", 9000},
                        {"updated", 1'700'000'000},
                        {"art", QJsonArray()},
                        {"authors", QJsonArray{author}},
                        {"versions", QJsonArray{version}},
                        {"tags", QJsonArray{QJsonObject{{"id", 1}, {"name", game}}}}}));

    QJsonArray files;
    const auto add = [&](const QString& folder, const QString& file, const QByteArray& content,
                         const QJsonObject& others) {
        const QJsonObject entry{{"id", files.size() + 1}, {"type", "file"},          {"path", "./" + folder + '/'},
                                {"name", file},           {"version", "1"},          {"sha1", digestOf(content)},
                                {"size", content.size()}, {"clientonly", false},     {"serveronly", false},
                                {"optional", false},      {"updated", 1'700'000'000}};
        files.append(with(entry, others));
    };
    const auto addOwn = [&](const QString& folder, const QString& file, const QByteArray& content) {
        add(folder, file, content, {{"url", offer(base, "/files/" + file, content)}});
    };
    addOwn("mods", fabricApi, m_mods[fabricApi]);
    add("mods", lanternLib, m_mods[lanternLib], {{"curseforge", QJsonObject{{"project", 900101}, {"file", 90010103}}}});
    addOwn("config", "isles.txt", settings);
    add(".", "start.sh", "exit 1\n", {{"serveronly", true}});

    const auto target = [](const QString& type, const QString& what, const QString& number) {
        return QJsonObject{{"id", 1}, {"type", type}, {"name", what}, {"version", number}, {"updated", 1'700'000'000}};
    };
    const QJsonArray targets{target("modloader", "fabric", fabric), target("game", "minecraft", game)};
    const QJsonObject details{
        {"parent", ftbPack}, {"installs", 5000}, {"plays", 9000}, {"targets", targets}, {"files", files}};
    offer(base, packPath + '/' + QString::number(ftbVersion), Json::toText(with(version, details)));
}

/// The private pack is the same as the public one.
void PackServices::offerLegacyFtb()
{
    const QString& base = BuildConfig.legacyFTBBaseURL;
    const QString pack = QString(R"(<modpack name="%1" author="Robin" version="1.0.0" oldVersions="1.0.0" )"
                                 R"(mcVersion="1.7.10" mods="Ancient Maps" logo="isles.png" dir="isles" )"
                                 R"(url="isles.zip" description="%2"/>)")
                             .arg(name, description);
    const QByteArray list = "<modpacks>" + pack.toUtf8() + "</modpacks>";
    offer(base, "static/modpacks.xml", list);
    offer(base, "static/thirdparty.xml", "<modpacks/>");
    offer(base, "static/" + legacyFtbCode + ".xml", list);

    const QString map = "ancient-maps-1.2.jar";
    const QJsonObject forge{{"name", "net.minecraftforge:forge:1.7.10-10.13.4.1614-1.7.10"}};
    const QByteArray archive = archiveOf({{"minecraft/pack.json", Json::toText({{"libraries", QJsonArray{forge}}})},
                                          {"minecraft/mods/" + map.toUtf8(), m_mods[map]},
                                          {"minecraft/config/isles.txt", settings}});
    for (const char* folder : {"modpacks", "privatepacks"})
        offer(base, folder + QString("/isles/1_0_0/isles.zip"), archive);
}

void PackServices::offerAtl()
{
    const QString& base = BuildConfig.atlDownloadBaseURL;
    const QJsonObject pack{{"id", 1},
                           {"position", 1},
                           {"name", name},
                           {"type", "public"},
                           {"versions", QJsonArray{QJsonObject{{"version", "1.0"}, {"minecraft", game}}}},
                           {"description", description}};
    offer(base, "launcher/json/packsnew.json", QJsonDocument(QJsonArray{pack}).toJson());

    const auto mod = [this](const QString& title, const QString& file, const QString& download, const QString& url) {
        return QJsonObject{{"name", title},
                           {"version", "1"},
                           {"url", url},
                           {"file", file},
                           {"md5", digestOf(m_mods[file], QCryptographicHash::Md5)},
                           {"download", download},
                           {"type", "mods"},
                           {"client", true}};
    };
    const QString needed = "mods/" + fabricApi;
    offer(base, needed, m_mods[fabricApi]);
    const QString elsewhere = offer(base, "elsewhere/" + lanternLib, m_mods[lanternLib]);
    const QJsonObject optional = with(mod("Lantern Library", lanternLib, "direct", elsewhere),
                                      {{"optional", true}, {"recommended", true}, {"selected", true}});

    const QString folder = "packs/LanternIsles/versions/1.0/";
    const QByteArray configs = archiveOf({{"config/isles.txt", settings}});
    offer(base, folder + "Configs.zip", configs);
    const QJsonObject loader{{"type", "fabric"}, {"metadata", QJsonObject{{"loader", fabric}}}};
    const QByteArray jar = archiveOf({{"lantern.txt", "light"}});
    offer(base, "libraries/lantern-1.jar", jar);
    const QJsonObject library{{"url", "libraries/lantern-1.jar"},
                              {"file", "lantern-1.jar"},
                              {"server", "games/isles/lantern/1/lantern-1.jar"},
                              {"md5", digestOf(jar, QCryptographicHash::Md5)},
                              {"download", "server"}};
    offer(base, folder + "Configs.json",
          Json::toText({{"version", "1.0"},
                        {"minecraft", game},
                        {"loader", loader},
                        {"libraries", QJsonArray{library}},
                        {"mods", QJsonArray{mod("Fabric API", fabricApi, "server", needed), optional}},
                        {"configs", QJsonObject{{"filesize", configs.size()}, {"sha1", digestOf(configs)}}}}));

    const QJsonObject choices{{"optional", QJsonArray{QJsonObject{{"selected", true}, {"name", "Lantern Library"}}}}};
    const QJsonObject shared{{"pack", name}, {"version", "1.0"}, {"mods", choices}};
    offer(BuildConfig.atlAPIBaseURL, "share-codes/" + atlShareCode,
          Json::toText({{"error", false}, {"code", 200}, {"data", shared}}));
}

/// Each file of the pack comes in an archive of its own.
void PackServices::offerSolder()
{
    QJsonArray mods;
    for (const ArchivedEntry& file : std::as_const(m_technicFiles)) {
        const QByteArray archive = archiveOf({file});
        const QString number = QString::number(mods.size());
        mods.append(QJsonObject{{"name", "part" + number},
                                {"version", "1"},
                                {"md5", digestOf(archive, QCryptographicHash::Md5)},
                                {"url", offer(solderPath, "/parts/" + number + ".zip", archive)}});
    }
    const QString path = "/modpack/" + solderPack;
    offer(solderPath, path, Json::toText({{"recommended", "1.0"}, {"latest", "1.0"}, {"builds", QJsonArray{"1.0"}}}));
    offer(solderPath, path + "/1.0", Json::toText({{"minecraft", game}, {"mods", mods}}));
}

QString PackServices::solder() const
{
    return m_server.url(solderPath.toLatin1()).toString();
}

QJsonObject PackServices::addresses() const
{
    QJsonObject addresses;
    for (const auto& [field, real] : {std::pair("ftbAPIBaseURL", &BuildConfig.ftbAPIBaseURL),
                                      {"legacyFTBBaseURL", &BuildConfig.legacyFTBBaseURL},
                                      {"atlDownloadBaseURL", &BuildConfig.atlDownloadBaseURL},
                                      {"atlAPIBaseURL", &BuildConfig.atlAPIBaseURL}})
        addresses.insert(QLatin1String(field), m_server.url(QUrl(*real).path().toLatin1()).toString());
    return addresses;
}
