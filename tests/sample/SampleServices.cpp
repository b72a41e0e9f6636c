// SPDX-License-Identifier: GPL-3.0-or-later
#include "sample/SampleServices.h"

#include "core/FileSystem.h"
#include "core/Json.h"
#include "core/SysInfo.h"
#include "kit/CommunityPages.h"
#include "kit/CommunitySite.h"
#include "kit/CompiledTranslation.h"
#include "kit/JsonText.h"
#include "kit/TestArchive.h"
#include "sample/FrenchTexts.h"

#include <QCoreApplication>
#include <QCryptographicHash>

namespace {

// Offers what the launcher would otherwise fetch from the internet: metadata, a game, a Java
// runtime, packs, news and translations. The constructor publishes the basic files on one server
// and hands over the metadata last. offerSite() adds the pages, the language and further
// addresses, so it has to run before addresses() if those are wanted. addresses() then joins the
// addresses of all services into one JSON text. fillCache() writes some of the same files to a
// data folder, so that they need no download.
const QString javaName = "sample-java";
const QString newest = "1.21.4";
// The hash of these bytes gives the file's path and its entry in the index, so the content can
// change without other edits.
const QByteArray sound = "no real sound";

QString sha1(const QByteArray& content)
{
    return QCryptographicHash::hash(content, QCryptographicHash::Sha1).toHex();
}

QString pathOfSound()
{
    // Game assets are stored under the first two digits of their hash: "ab12..." lies at
    // "ab/ab12...".
    const QString hash = sha1(sound);
    return hash.left(2) + '/' + hash;
}

QByteArray assetsIndex()
{
    // Hash and size describe the same bytes that offerGame() serves and fillCache() writes, as a
    // download is checked against them.
    const QJsonObject object{{"hash", sha1(sound)}, {"size", sound.size()}};
    return Json::toText({{"objects", QJsonObject{{"minecraft/sounds/ambient/cave.ogg", object}}}});
}

/// The game runs with any Java from 17 on, but the metadata lists each version.
QJsonArray compatibleJavaMajors()
{
    QJsonArray majors;
    // Lists 34 versions, 17 to 50. A newer Java would count as incompatible until the limit is
    // raised.
    for (int major = 17; major <= 50; ++major)
        majors.append(major);
    return majors;
}

/// New versions can join a world or server at the start; the oldest one has texture packs in place of resource packs.
QJsonArray traitsOf(const QString& version, const QString& date)
{
    // ISO dates sort as text, and a longer text comes after its own beginning. So "2023-06-12" is
    // above "2023-06" and gets the features, while "2023-03-14" does not.
    if (date > "2023-06")
        return {"feature:is_quick_play_singleplayer", "feature:is_quick_play_multiplayer"};
    return version == "1.5.2" ? QJsonArray{"texturepacks"} : QJsonArray();
}

} // namespace

SampleServices::SampleServices(const QString& gameJar, const QString& gameArguments)
    : m_jarFolder(QFileInfo(gameJar).path()), m_gameJar(FS::read(gameJar))
{
    // These calls fill the metadata, so serving it comes after them. The jar has been read by
    // then, as offerGame() needs its content.
    offerJava();
    offerGame(gameArguments);
    offerPacks();
    offerNews();
    m_metadata.serve(m_server);
}

QJsonObject SampleServices::offer(const QByteArray& path, const QByteArray& content)
{
    // The returned entry has the address, hash and size of the content, as the metadata wants them
    // for a download. Callers add more keys to it or take just the address.
    m_server.on(path, Answer(content));
    return {{"url", m_server.url(path).toString()}, {"sha1", sha1(content)}, {"size", content.size()}};
}

/// Offers a Java runtime that starts this machine's Java.
void SampleServices::offerJava()
{
    // With exec, Java takes the place of the shell, so signals and the exit code are its own. The
    // quotes around $@ keep arguments with blanks whole.
    ArchivedEntry starter{"java/bin/java", "#!/bin/sh\nexec java \"$@\"\n"};
    // Without the bits for execution, the unpacked file could not be started.
    starter.mode = S_IFREG | 0755;
    const QByteArray content = archiveOf({starter});

    // The hash is that of the archive, the same bytes that are offered below.
    const QJsonObject checksum{{"type", "sha1"}, {"hash", sha1(content)}};
    // The name has to be the one that the games give as compatibleJavaName, and 17 is the first
    // version in their list. The system is that of this machine, so the launcher finds the runtime
    // suitable.
    const QJsonObject runtime{{"name", javaName},
                              {"vendor", "mojang"},
                              {"runtimeOS", SysInfo::getSupportedJavaArchitecture()},
                              {"downloadType", "archive"},
                              {"packageType", "jre"},
                              {"version", QJsonObject{{"major", 17}}},
                              {"releaseTime", "2024-01-01T00:00:00+00:00"},
                              {"checksum", checksum},
                              {"url", offer("/java.zip", content)["url"]}};
    m_metadata.add("net.minecraft.java", "java17", {{"name", "Java Runtimes"}, {"runtimes", QJsonArray{runtime}}});
}

void SampleServices::offerGame(const QString& gameArguments)
{
    // The path continues the resourceBaseURL in addresses(); both have to change together.
    offer("/assets/" + pathOfSound().toLatin1(), sound);
    // The entry for the download becomes the game's assetIndex once it has an ID and the total
    // size, which is that of the only sound.
    QJsonObject assets = offer("/indexes/sample.json", assetsIndex());
    assets.insert("id", "sample");
    assets.insert("totalSize", sound.size());

    const QJsonObject game = offer("/game.jar", m_gameJar);
    // The launcher fills in the names in ${}. The extra arguments come last, and if there are
    // none, trimmed() removes the blank at the end.
    const QString arguments = "--username ${auth_player_name} --version ${version_name} --gameDir ${game_directory} "
                              "--assetIndex ${assets_index_name} --userType ${user_type} " +
                              gameArguments;

    m_metadata.add("org.lwjgl3", "3.3.3", {{"name", "LWJGL 3"}});
    // All versions share one jar, the assets and the arguments. They differ in name, date, type
    // and traits, and just the newest release is recommended.
    const auto addGame = [&](const QString& version, const QString& date, const QString& type = "release") {
        const QJsonObject jar{{"name", "com.mojang:minecraft:" + version + ":client"},
                              {"downloads", QJsonObject{{"artifact", game}}}};
        m_metadata.add("net.minecraft", version,
                       {{"name", "Minecraft"},
                        {"type", type},
                        {"releaseTime", date + "T12:00:00+00:00"},
                        {"recommended", version == newest},
                        {"requires", MetadataTree::needs({"org.lwjgl3 ~ 3.3.3"})},
                        {"mainClass", "SampleGame"},
                        {"+traits", traitsOf(version, date)},
                        {"minecraftArguments", arguments.trimmed()},
                        {"mainJar", jar},
                        {"compatibleJavaMajors", compatibleJavaMajors()},
                        {"compatibleJavaName", javaName},
                        {"assetIndex", assets}});
    };
    addGame("1.5.2", "2013-04-25");
    addGame("1.7.10", "2014-06-26");
    addGame("1.12.2", "2017-09-18");
    addGame("1.16.5", "2021-01-15");
    addGame("1.18.2", "2022-02-28");
    addGame("1.19.4", "2023-03-14");
    addGame("1.20.1", "2023-06-12");
    addGame(newest, "2024-12-03");
    // This snapshot is younger than the newest release but is not recommended, as its name
    // differs.
    addGame("25w02a", "2025-01-08", "snapshot");

    // A loader needs one other component: the game in one version, or the mappings.
    const auto addLoader = [&](const QString& uid, const QString& name, const QString& version, const QString& needs) {
        m_metadata.add(uid, version,
                       {{"name", name}, {"requires", MetadataTree::needs({needs})}, {"mainClass", "SampleGame"}});
    };
    addLoader("net.minecraftforge", "Forge", "10.13.4.1614", "net.minecraft == 1.7.10");
    addLoader("net.minecraftforge", "Forge", "14.23.5.2860", "net.minecraft == 1.12.2");
    addLoader("net.minecraftforge", "Forge", "47.3.0", "net.minecraft == 1.20.1");
    addLoader("net.minecraftforge", "Forge", "54.0.6", "net.minecraft == " + newest);
    addLoader("net.neoforged", "NeoForge", "21.4.10-beta", "net.minecraft == " + newest);
    addLoader("net.neoforged", "NeoForge", "21.4.50", "net.minecraft == " + newest);
    addLoader("com.mumfrey.liteloader", "LiteLoader", "1.12.2-SNAPSHOT", "net.minecraft == 1.12.2");
    // Mappings exist for these games alone, so the loaders that need them cannot be used with
    // 1.12.2 or older.
    for (const char* version : {"1.16.5", "1.18.2", "1.19.4", "1.20.1", "1.21.4"})
        addLoader("net.fabricmc.intermediary", "Intermediary Mappings", version,
                  QString("net.minecraft == ") + version);
    // The loader names no version of the mappings, so one entry works for all of these games.
    for (const char* version : {"0.15.11", "0.16.9"})
        addLoader("net.fabricmc.fabric-loader", "Fabric Loader", version, "net.fabricmc.intermediary");
    addLoader("org.quiltmc.quilt-loader", "Quilt Loader", "0.27.1", "net.fabricmc.intermediary");
}

void SampleServices::offerPacks()
{
    const auto add = [this](const QString& kind, const QString& name, const QByteArray& archive) {
        // Only the address is kept, under the name of the platform.
        m_packs.insert(kind, offer("/packs/" + name.toLatin1(), archive)["url"].toString());
    };
    const QString trails = "lantern-trails-1.1";
    add("CurseForge", trails + ".zip", m_modPlatforms.files()[trails + ".zip"]);
    add("Modrinth", trails + ".mrpack", modpack());
    add("Technic", "lantern-isles.zip", m_packServices.technicArchive());
}

void SampleServices::offerLanguage()
{
    const QMap<QByteArray, QString> texts = frenchTexts();
    // The entry already has the address, hash and size; the file name and the counts complete it.
    // The number of untranslated texts is fixed and not counted.
    QJsonObject french = offer("/translations/fr.qm", compiledTranslation(texts));
    french.insert("file", "fr.qm");
    french.insert("translated", int(texts.size()));
    french.insert("untranslated", 1500);
    m_server.say("/translations/index_v2.json",
                 {{"file_type", "BWR-TRANSLATION-INDEX"}, {"version", 2}, {"languages", QJsonObject{{"fr", french}}}});
}

void SampleServices::offerNews()
{
    // The content is HTML within XML, so its tags are escaped, as Atom requires for this type.
    // Plain tags would be read as part of the feed.
    offer("/news.xml", R"(<feed xmlns="http://www.w3.org/2005/Atom">
        <entry>
            <title>Lantern Trails 1.1 is out</title>
            <content type="html">&lt;p&gt;New paths through the hills, and a world to try them in. The pack is under
                &lt;b&gt;Add Instance&lt;/b&gt;, on the page of Modrinth.&lt;/p&gt;</content>
        </entry>
        <entry>
            <title>What this is</title>
            <content type="html">&lt;p&gt;All that this launcher finds on the internet comes from a small program on
                your own machine, these news too.&lt;/p&gt;</content>
        </entry>
    </feed>)");
}

void SampleServices::offerSite()
{
    // This assignment replaces all addresses of the site, so it has to come before those that are
    // added below.
    m_siteAddresses = CommunitySite(m_server).addresses();
    offerCommunityPages(m_server);
    offerLanguage();
    m_siteAddresses.insert("gameServerAddress", m_gameServer.address());
    m_pack = std::make_unique<OfficialPack>(m_server, m_jarFolder);
    m_siteAddresses = with(m_siteAddresses, OfficialPack::digests(m_jarFolder));
}

void SampleServices::fillCache(const QString& dataFolder, const QStringList& versions) const
{
    // The paths below are those where the launcher looks before it downloads.
    m_metadata.write(dataFolder + "/meta");
    FS::write(dataFolder + "/assets/indexes/sample.json", assetsIndex());
    FS::write(dataFolder + "/assets/objects/" + pathOfSound(), sound);
    // The path follows from the name "com.mojang:minecraft:1.5.2:client" in the metadata and ends
    // with "1.5.2/minecraft-1.5.2-client.jar". Both values go into one arg() call, so a percent
    // sign in the folder's name is not taken for a placeholder.
    for (const QString& version : versions)
        FS::write(QString("%1/libraries/com/mojang/minecraft/%2/minecraft-%2-client.jar").arg(dataFolder, version),
                  m_gameJar);
}

QByteArray SampleServices::addresses() const
{
    // The paths begin with a slash of their own, so the root has to end without one.
    const QString root = m_server.url("").toString();
    QJsonObject addresses{
        {"metaURL", metadataServer()},
        {"resourceBaseURL", root + "/assets/"},
        {"libraryBaseURL", root + "/libraries/"},
        {"translationFilesURL", root + "/translations/"},
        {"newsFeedURL", root + "/news.xml"},
        {"msaClientID", "sample"},
        {"msaAuthorizeURL", root + SignInServer::pagePath},
        {"msaTokenURL", root + SignInServer::tokenPath},
        {"msaDeviceCodeURL", root + SignInServer::codePath},
        {"xboxUserAuthenticateURL", root + "/user/authenticate"},
        {"xstsAuthorizeURL", root + "/xsts/authorize"},
        {"gameServicesBaseURL", root},
        {"sessionServerBaseURL", root},
        {"textureServerBaseURL", root},
    };
    // Adds the addresses of the other services. Those of the site are empty until offerSite() has
    // run.
    for (const QJsonObject& others :
         {m_modPlatforms.addresses(), m_packServices.addresses(), m_imageHost.addresses(), m_siteAddresses})
        addresses = with(addresses, others);
    return Json::toText(addresses);
}
