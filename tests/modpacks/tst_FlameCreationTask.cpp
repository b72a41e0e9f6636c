// SPDX-License-Identifier: GPL-3.0-or-later
#include "modpacks/FlameCreationTask.h"

#include "core/HardwareInfo.h"
#include "core/Json.h"
#include "game/PackProfile.h"
#include "instances/InstanceImportTask.h"
#include "kit/JsonText.h"
#include "kit/ModPlatforms.h"
#include "kit/TestArchive.h"
#include "kit/TestWorld.h"
#include "kit/WriteRecord.h"
#include "modpacks/PackInstallation.h"
#include "modplatform/Hashing.h"
#include "modplatform/Packwiz.h"

#include <QTest>

namespace {

const QString blockedMod = "rune-stones-1.1.jar"; ///< part of the pack from version 1.1 on

} // namespace

// Runs whole imports of CurseForge packs against a local server and a scripted player, then checks
// the files, components and settings of the instance. importTrails() takes a prepared pack,
// importPack() writes a small one, and importWorld() adds a file with worlds to it. They all end
// in import(), which runs the task to its end. The first import in a test creates the instance
// "Trails". Later ones find it through instance() and therefore become updates.
class tst_FlameCreationTask : public QObject
{
    Q_OBJECT

    std::unique_ptr<PackInstallation> m_launcher;
    std::unique_ptr<ModPlatforms> m_platforms;
    // Kept after its run, so that tests can read its warnings, and reachable during the run, so
    // that the server can abort it. Some effects come with its destruction, which is why tests
    // reset it before they wait for the instance to be free again.
    std::unique_ptr<Task> m_import;

    HttpServer& server() { return m_launcher->server(); }
    PackPlayer& player() { return m_launcher->player(); }

    /// Imports a pack. Returns the reason of a failure, or an empty text.
    QString import(const QString& archive, const QString& version, QMap<QString, QString> about = {})
    {
        // fromLocalFile() does not resolve relative paths, so the archive's path is made absolute
        // first.
        auto task = std::make_unique<InstanceImportTask>(QUrl::fromLocalFile(QFileInfo(archive).absoluteFilePath()),
                                                         false, nullptr, std::move(about));
        task->setName(InstanceName("Trails", version));
        if (instance()) { // an update started in the instance's window
            InstanceName oldName;
            oldName.setModifiedName(instance()->name());
            task->setName(oldName);
            task->setConfirmsUpdate(false);
        }
        // "default" leaves the choice of the icon to the import. The tests expect "flame" for most
        // packs and "ftb_logo" for one whose manifest is named "FTB Trails".
        task->setIconKey("default");
        // wrap() takes over the released pointer. The assignment also destroys the import before
        // this one.
        m_import = m_launcher->wrap(task.release());
        runToEnd(*m_import);
        // The list is read again from disk, so that instance() finds what the import has created.
        AppServices::instance()->instances()->loadList();
        return m_import->failReason();
    }
    QString importTrails(const QString& version)
    {
        const QString archive = "lantern-trails-" + version + ".zip";
        FS::write(archive, m_platforms->files()[archive]);
        // The id of the original instance makes the import an update. It is empty as long as there
        // is no instance, so the same call serves for both. The version id is a readable text,
        // which installsPacks() finds again in the instance.
        return import(archive, version,
                      {{"pack_id", "900601"},
                       {"pack_version_id", "file of " + version},
                       {"original_instance_id", instance() ? "Trails" : ""}});
    }
    /// Imports a small pack. `minecraft` and the other members go into its manifest.
    QString importPack(const QByteArray& minecraft, QJsonObject members = {}, const QList<ArchivedEntry>& entries = {})
    {
        // These three members are inserted last and replace members of the same names that a test
        // passes in.
        members.insert("manifestType", "minecraftModpack");
        members.insert("manifestVersion", 1);
        members.insert("minecraft", jsonObject(minecraft));
        writeArchive("pack.zip", QList{ArchivedEntry{"manifest.json", Json::toText(members)}} + entries);
        return import("pack.zip", {}, {{"original_instance_id", instance() ? "Trails" : ""}});
    }

    /// Imports a pack whose only file has two worlds.
    QString importWorld(int fileId, const QJsonObject& members = {}, int classId = 17)
    {
        // The folders in the archive are called "1" and "2", unlike the names in their level.dat.
        // The tests can thus tell that a world's folder is named after its level.
        server().on("/world.zip", Answer(archiveOf({{"1/level.dat", levelDat({{"LevelName", "Far Away"}})},
                                                    {"2/level.dat", levelDat({{"LevelName", "Near"}})}})));
        const QJsonObject file{{"id", fileId},
                               {"modId", 4},
                               {"fileName", "world.zip"},
                               {"displayName", "World"},
                               {"fileDate", "2024-01-01T08:30:00Z"},
                               {"releaseType", 1},
                               {"gameVersions", QJsonArray()},
                               {"downloadUrl", server().url("/world.zip").toString()}};
        const QJsonObject project{{"id", 4}, {"name", "Worlds"}, {"slug", "worlds"}, {"classId", classId}};
        // The members of the test are laid over those of the file, so a test can replace the name
        // or add digests.
        server().on("/v1/mods/files", Answer(Json::toText({{"data", QJsonArray{with(file, members)}}})));
        server().on("/v1/mods", Answer(Json::toText({{"data", QJsonArray{project}}})));
        return importPack("{'version': '1.20.1'}",
                          {{"files", QJsonArray{QJsonObject{{"projectID", 4}, {"fileID", fileId}}}}});
    }

    static MinecraftInstance* instance()
    {
        // Null before the first import, which the helpers use to tell a new instance from an
        // update. The id stays "Trails" when an update changes the displayed name, for example to
        // "Trails 1.1".
        return qobject_cast<MinecraftInstance*>(AppServices::instance()->instances()->getInstanceById("Trails"));
    }
    static QString path(const QString& file) { return "instances/Trails/" + file; }
    /// The files of the instance, without the metadata of the mods.
    static QStringList files(const QString& folder)
    {
        QStringList found = filesOf(path(folder));
        // The paths are relative to `folder`, so the metadata are left out only when the game
        // folder itself is listed.
        found.removeIf([](const QString& file) { return file.startsWith("mods/.index/"); });
        return found;
    }

private slots:
    void initTestCase()
    {
        // The importer looks up the installer by the kind of pack in this static table, so the
        // entry has to be there before the first import. Once for the whole program is enough.
        InstanceImportTask::s_installers[PackKind::Flame] = [](const ExtractedPack& pack) {
            return std::make_unique<FlameCreationTask>(pack);
        };
    }
    void init()
    {
        m_launcher = std::make_unique<PackInstallation>();
        m_launcher->offer("net.fabricmc.fabric-loader", "0.16.9", {});
        m_launcher->offer("net.neoforged", "47.1.100", {});
        // Each Forge version is recommended for one game version. "forge-recommended" therefore
        // means 47.2.0 for 1.20.1 and 54.0.0 for 1.21.4, and finds nothing for other versions of
        // the game.
        for (const auto& [version, game] : {std::pair("47.2.0", "1.20.1"), {"54.0.0", "1.21.4"}})
            m_launcher->offer(
                "net.minecraftforge", version,
                {{"recommended", true}, {"requires", MetadataTree::needs({QString("net.minecraft == ") + game})}});
        m_platforms = std::make_unique<ModPlatforms>(server());
        m_platforms->serve(m_launcher->services());
        // The blocked mod waits in the downloads, as if the player had already fetched it. Imports
        // can then go on without a download by hand.
        FS::write("downloads/" + blockedMod, m_platforms->files()[blockedMod]);
    }
    void cleanup()
    {
        // The import was wrapped by the launcher and uses its server and services, so it has to go
        // first.
        m_import.reset();
        m_launcher.reset();
    }

    void installsPacks()
    {
        const QString digest = Hashing::hash(m_platforms->files()[blockedMod], Hashing::Algorithm::Sha1);
        QCOMPARE(importTrails("1.1"), "");
        QCOMPARE(m_import->warnings(), QStringList());
        const QString site = "https://www.curseforge.com/minecraft/mc-mods/rune-stones/download/90010802";
        // The questions are recorded in their order: first the optional files, then the blocked
        // ones with name, page, algorithm and digest. The optional mod is not chosen, so it is
        // installed as ".disabled" and not left out.
        QCOMPARE(player().asked, QStringList({"optional: mods/torch-rain-0.3.jar", "Blocked mods found",
                                              QStringList{blockedMod, site, "sha1", digest}.join(' ')}));
        QCOMPARE(files("minecraft"),
                 QStringList({"config/lanterns.txt", "config/trails.txt", "datapacks/harder-nights-1.0.zip",
                              "mods/fabric-api-0.92.2.jar", "mods/kotlin-for-fabric-1.10.20.jar",
                              "mods/lantern-lib-fabric-2.0.0.jar", "mods/rune-stones-1.1.jar",
                              "mods/torch-rain-0.3.jar.disabled", "resourcepacks/paper-world-r4.zip",
                              "resourcepacks/soft-stones-1.0.zip", "saves/First Trail/level.dat"}));
        QVERIFY(instance()->dataPackList());                          // created for the instance's window
        QCOMPARE(listingOf(path("minecraft/mods/.index")).size(), 5); // one for each mod
        QCOMPARE(componentsOf(*instance()), "net.minecraft 1.20.1 important, net.fabricmc.fabric-loader 0.16.9");
        QCOMPARE(instance()->name(), "Trails 1.1");
        QCOMPARE(instance()->iconKey(), "flame");
        QCOMPARE(packOf(*instance()), "flame, 900601, Lantern Trails, file of 1.1, 1.1");
    }

    void understandsManifests_data()
    {
        QTest::addColumn<QByteArray>("minecraft");
        QTest::addColumn<QString>("overrides");
        QTest::addColumn<QString>("result"); ///< the components, or the error
        QTest::addColumn<QString>("warning");
        // The order of the parameters differs from that of the columns: `overrides` comes last
        // here because few rows need it.
        const auto row = [](const char* name, const char* minecraft, const char* result, const char* warning = "",
                            const char* overrides = "") {
            QTest::newRow(name) << QByteArray(minecraft) << QString(overrides) << QString(result) << QString(warning);
        };
        row("plain", "{'version': '1.20.1'}", "net.minecraft 1.20.1 important");
        row("dots", "{'version': '1.20.1..'}", "net.minecraft 1.20.1 important",
            "Mysterious trailing dots removed from Minecraft version while importing pack.");
        // The id names the game version between the loader and its own version. It has to be
        // skipped, so that "47.1.100" remains.
        row("first NeoForge", "{'version': '1.20.1', 'modLoaders': [{'id': 'neoforge-1.20.1-47.1.100'}]}",
            "net.minecraft 1.20.1 important, net.neoforged 47.1.100");
        // An instance gets one loader. Here the later Fabric replaces Forge, although Forge is
        // marked as primary, and the unknown loader after it causes a warning but does not undo
        // the choice.
        row("several loaders",
            "{'version': '1.20.1', 'modLoaders': "
            "[{'id': 'forge-47.2.0', 'primary': true}, {'id': 'fabric-0.16.9'}, {'id': 'liteloader-1'}]}",
            "net.minecraft 1.20.1 important, net.fabricmc.fabric-loader 0.16.9",
            "Unknown mod loader in manifest: liteloader-1");
        row("recommended", "{'version': '1.20.1', 'modLoaders': [{'id': 'forge-recommended'}]}",
            "net.minecraft 1.20.1 important, net.minecraftforge 47.2.0");
        // init() offers no Forge for 1.19.4, so there is nothing to recommend and the import
        // fails.
        row("none recommended", "{'version': '1.19.4', 'modLoaders': [{'id': 'forge-recommended'}]}",
            "Error while creating new instance:\nFailed to find version for forge loader");
        row("no loader version", "{'version': '1.20.1', 'modLoaders': [{'id': 'forge-'}]}",
            "No loader version set for modpack!");
        row("no game", "{}",
            "Error while creating new instance:\nCould not understand pack manifest:\n"
            "'version's parent does not contain 'version'");
        row("overrides missing", "{'version': '1.20.1'}", "net.minecraft 1.20.1 important",
            "The specified overrides folder (gone) is missing. Maybe the modpack was already used before?", "gone");
        // "x/.." leads back to the folder of the pack, and the second ".." leads out of it. The
        // path must be judged as a whole, since its beginning looks harmless.
        row("overrides elsewhere", "{'version': '1.20.1'}",
            "Error while creating new instance:\nThe overrides has a path that leads to an arbitrary location "
            "(x/../..). This is a security risk and isn't allowed.",
            "", "x/../..");
    }
    void understandsManifests()
    {
        QFETCH(QByteArray, minecraft);
        QFETCH(QString, overrides);
        QFETCH(QString, warning);
        const QString error = importPack(minecraft, {{"overrides", overrides}});
        // One column holds either result: the components after a success, the reason after a
        // failure. Warnings are compared only after a success.
        QTEST(error.isEmpty() ? componentsOf(*instance()) : error, "result");
        if (error.isEmpty())
            QCOMPARE(m_import->warnings().join('\n'), warning);
    }

    /// Only the overrides of the archive become part of the instance.
    void setsUpTheInstance()
    {
        const QString error =
            importPack("{'version': '1.20.1', 'recommendedRam': 2000000000}", {{"name", "FTB Trails"}},
                       {{"overrides/jarmods/old.jar", "a jar mod"},
                        {"overrides/mods/sub/own.jar", "a mod"},
                        {"instance.cfg", "[General]\nPreLaunchCommand=harm\nOverrideCommands=true\n"},
                        {"patches/harm.json", "{}"}});
        QCOMPARE(error, "");
        // These files come from the archive and not from the service, so the player is asked about
        // them by name.
        QCOMPARE(player().asked, QStringList("untrusted: mods/sub/own.jar jarmods/old.jar"));
        QCOMPARE(instance()->iconKey(), "ftb_logo");
        // This is the name that import() has given to the task, not the "FTB Trails" of the
        // manifest.
        QCOMPARE(instance()->getManagedPackName(), "Trails");
        QVERIFY(!instance()->settings()->get("OverrideCommands").toBool());
        QVERIFY(!QFile::exists(path("patches/harm.json")));
        // The jar mod becomes a component and must not appear among the files of the game folder,
        // which are compared next.
        QVERIFY2(componentsOf(*instance()).contains("jarmod"), qPrintable(componentsOf(*instance())));
        QCOMPARE(files("minecraft"), QStringList("mods/sub/own.jar"));

        // The pack asks for far more memory than a computer has, so the value is capped at nine
        // tenths of what is there: with 16000 MiB the limit is 14400. The calculation must cut off
        // fractions in the same way as the import for the numbers to be equal.
        const auto limit = quint64(double(HardwareInfo::totalRamMiB()) * 0.9);
        QCOMPARE(instance()->settings()->get("MaxMemAlloc").toULongLong(), limit);
        QCOMPARE(m_import->warnings().size(), 1);
    }

    /// Inside the instance, these links would lead to other folders.
    void leavesOutLinksToOtherFolders()
    {
        // In the archive, three steps up from a/b/c lead to its top, so "mods" points to a folder
        // within the pack. From instances/Trails/minecraft the same three steps leave the
        // instances folder. "config" points to its neighbour and stays valid after the move, so it
        // is kept.
        QCOMPARE(importPack("{'version': '1.20.1'}", {{"overrides", "a/b/c"}},
                            {{.name = "a/b/c/mods", .symbolicLink = "../../../other"},
                             {.name = "a/b/c/config", .symbolicLink = "settings"},
                             {"a/b/c/settings/a.txt"}}),
                 "");
        QCOMPARE(listingOf(path("minecraft")), QStringList({"config -> settings", "settings/", "settings/a.txt"}));
    }

    void placesWorlds_data()
    {
        QTest::addColumn<QString>("name");
        QTest::addColumn<int>("classId");
        QTest::addColumn<QString>("hash");
        QTest::addColumn<QString>("error");
        QTest::addColumn<QStringList>("files");
        // The archive itself stays in the saves folder beside the two worlds unpacked from it.
        const QStringList worlds{"saves/Far Away/level.dat", "saves/Near/level.dat", "saves/world.zip"};
        QTest::newRow("worlds") << "world.zip" << 17 << ""
                                << "" << worlds;
        // A project of another class must give the same result, so it is the content of the
        // archive that makes it a world.
        QTest::newRow("worlds among the mods") << "world.zip" << 1 << ""
                                               << "" << worlds;
        // The downloaded archive does not have this digest. The import has to fail and leave no
        // files behind.
        QTest::newRow("digest") << "world.zip" << 17 << QString(40, '0') << "\nArrived damaged: world.zip"
                                << QStringList();
        // The name comes from the service and is appended to the folder: "saves/.." would be the
        // game folder itself.
        QTest::newRow("leads elsewhere") << ".." << 17 << ""
                                         << "One of the files has a path that leads to an arbitrary location (saves/..)"
                                         << QStringList();
    }
    void placesWorlds()
    {
        QFETCH(QString, name);
        QFETCH(int, classId);
        QFETCH(QString, hash);
        QFETCH(QString, error);
        const QString reason = importWorld(
            5, {{"fileName", name}, {"hashes", QJsonArray{QJsonObject{{"value", hash}, {"algo", 1}}}}}, classId);
        // Each text contains the empty one, so a row without an expected error has to check for an
        // empty reason instead.
        QVERIFY2(error.isEmpty() ? reason.isEmpty() : reason.contains(error), qPrintable(reason));
        QTEST(files("minecraft"), "files");
    }

    void keepsAWorldWhoseNextVersionComes()
    {
        const QString level = path("minecraft/saves/Far Away/level.dat");
        QCOMPARE(importWorld(5), "");
        // File 6 brings a world with the same name as file 5. The changed content shows whether
        // the update has overwritten what the player did.
        FS::write(level, "played");
        QCOMPARE(importWorld(6), "");
        QCOMPARE(contentOf(level), "played");
    }

    void keepsFilesOfOneProjectApart()
    {
        // Captured by reference and extended by each call, so the second import is also told about
        // the files of the first.
        QJsonArray offered; // includes the old files, one of which has no metadata
        const auto importVersion = [this, &offered](int version) {
            QJsonArray entries;
            for (const int number : {0, 1}) {
                // Version 1 has the files 10 (lights-1.jar) and 11 (maps-1.jar), version 2 has 20
                // and 21. All belong to project 4, so the project alone cannot tell which old file
                // a new one replaces.
                const int id = version * 10 + number;
                const QString name = QString("%1-%2.jar").arg(number ? "maps" : "lights").arg(version);
                server().on('/' + name.toUtf8(), Answer("mod"));
                entries += QJsonObject{{"projectID", 4}, {"fileID", id}};
                offered += QJsonObject{{"id", id},
                                       {"modId", 4},
                                       {"fileName", name},
                                       {"displayName", name},
                                       {"fileDate", "2024-01-01T08:30:00Z"},
                                       {"releaseType", 1},
                                       {"gameVersions", QJsonArray()},
                                       {"downloadUrl", server().url('/' + name.toUtf8()).toString()}};
            }
            const QJsonObject project{{"id", 4}, {"name", "Both"}, {"slug", "both"}, {"classId", 6}};
            server().on("/v1/mods/files", Answer(Json::toText({{"data", offered}})));
            server().on("/v1/mods", Answer(Json::toText({{"data", QJsonArray{project}}})));
            return importPack("{'version': '1.20.1'}", {{"overrides", ""}, {"files", entries}});
        };
        QCOMPARE(importVersion(1), "");
        QCOMPARE(m_import->warnings(), QStringList());
        // The player disables one of the two files. The update must pass this on to maps-2.jar and
        // not to lights-2.jar, although both come from the same project.
        QVERIFY(QFile::rename(path("minecraft/mods/maps-1.jar"), path("minecraft/mods/maps-1.jar.disabled")));
        QCOMPARE(importVersion(2), "");
        QCOMPARE(files("minecraft"), QStringList({"mods/lights-2.jar", "mods/maps-2.jar.disabled"}));
    }

    void updatesInPlace()
    {
        QCOMPARE(importTrails("1.1"), "");
        // The game folder may have either name. The update must go on using the one it finds and
        // not create a second one, which is checked below.
        QVERIFY(QFile::rename(path("minecraft"), path(".minecraft")));
        const QString game = path(".minecraft/");
        QVERIFY(QFile::rename(game + "mods/kotlin-for-fabric-1.10.20.jar",
                              game + "mods/kotlin-for-fabric-1.10.20.jar.disabled"));
        QVERIFY(QFile::rename(game + "mods/lantern-lib-fabric-2.0.0.jar",
                              game + "mods/lantern-lib-fabric-2.0.0.jar.disabled"));
        // makeFiles() writes the path of a file as its content. The level of "First Trail" thus
        // differs from that of the pack, and the comparison below can tell that the player's world
        // was kept.
        makeFiles(game, {"mods/own.jar", "options.txt", "saves/First Trail/level.dat", "saves/Mine/level.dat"});
        const QDir records(game + "mods/.index");
        const QByteArray record = FS::read(records.filePath("fabric-api.pw.toml"));
        Packwiz::V1::Mod updated = Packwiz::V1::fromText(record, "fabric-api"); // updated by the player
        // The file and its record are changed together, as after an update by the player. The
        // update of the pack has to find the mod under its new name, otherwise both versions of it
        // would remain.
        QVERIFY(QFile::rename(game + "mods/" + updated.filename, game + "mods/fabric-api-0.99.jar"));
        updated.filename = "fabric-api-0.99.jar";
        updated.fileId = 99;
        writeRecord(records, updated);
        // Some packs contain the metadata of mods.
        FS::write(path("flame/overrides.txt"), "mods/.index/kotlin-for-fabric.pw.toml\n");
        instance()->setNotes("mine");
        // The profile is loaded before the update and asked again after it, without another reload
        // here. An open window that holds it must not go on showing the old version.
        PackProfile* const components = instance()->getPackProfile();
        QVERIFY(components->reload(Net::Mode::Offline).success);
        player().asked.clear();

        QCOMPARE(importTrails("2.0-beta"), "");
        QCOMPARE(components->getComponentVersion("net.minecraft"), "1.21.4");
        QCOMPARE(player().asked, QStringList()); // the blocked files have not changed
        QCOMPARE(m_import->warnings(), QStringList());
        QCOMPARE(
            files(".minecraft"),
            QStringList({"config/lanterns.txt", "config/trails.txt", "mods/fabric-api-0.119.2.jar",
                         "mods/kotlin-for-fabric-1.10.20.jar.disabled", "mods/lantern-lib-fabric-2.1.0.jar.disabled",
                         "mods/own.jar", "mods/rune-stones-1.1.jar", "mods/torch-rain-0.3.jar.disabled", "options.txt",
                         "resourcepacks/paper-world-r4.zip", "resourcepacks/soft-stones-1.1.zip",
                         "saves/First Trail/level.dat", "saves/Mine/level.dat"}));
        QVERIFY(records.exists("kotlin-for-fabric.pw.toml"));
        QVERIFY(!QFile::exists(path("minecraft")));
        QCOMPARE(contentOf(game + "config/trails.txt"), "2.0-beta\n");
        QCOMPARE(contentOf(game + "saves/First Trail/level.dat"), "saves/First Trail/level.dat");
        QCOMPARE(componentsOf(*instance()), "net.minecraft 1.21.4 important, net.fabricmc.fabric-loader 0.16.9");
        QCOMPARE(instance()->notes(), "mine");
        QCOMPARE(instance()->name(), "Trails 2.0-beta");
        QCOMPARE(instance()->getManagedPackVersionName(), "2.0-beta");
    }

    void keepsWhatThePlayerAddedToTheGame()
    {
        // The content of the jar mod is its name without the ending, which makes it recognisable
        // when it is stored under another name.
        const auto importWith = [this](const QByteArray& game, const QByteArray& jarMod) {
            return importPack("{'version': '" + game + "', 'modLoaders': [{'id': 'forge-recommended'}]}", {},
                              {{"overrides/jarmods/" + jarMod + ".jar", jarMod}});
        };
        QCOMPARE(importWith("1.20.1", "old"), "");
        PackProfile& components = *instance()->getPackProfile();
        QVERIFY(components.reload(Net::Mode::Offline).success);
        makeFiles("jars", {"mine.jar"});
        QVERIFY(components.installJarMods({"jars/mine.jar"}));
        // Customizing gives the instance its own copy of the game's component. The copy describes
        // 1.20.1, so it cannot stay in use after the update: it is put aside as ".old", and the
        // warning names it.
        QVERIFY(components.customize(int(components.components().indexOf(components.getComponent("net.minecraft")))));

        QCOMPARE(importWith("1.21.4", "new"), "");
        QCOMPARE(componentsOf(*instance()), "net.minecraft 1.21.4 important, net.minecraftforge 54.0.0, "
                                            "custom.jarmod , custom.jarmod ");
        // The test knows the contents of the jar mods but not their file names, so it collects and
        // sorts the contents. The pack's "old" is gone, while the player's own one stays beside
        // "new".
        QStringList jars;
        for (const QString& file : files("jarmods"))
            jars += contentOf(path("jarmods/" + file));
        jars.sort();
        QCOMPARE(jars, QStringList({"mine.jar", "new"}));
        QCOMPARE(m_import->warnings().size(), 1);
        QVERIFY2(m_import->warnings().first().endsWith("\nnet.minecraft 1.20.1 (patches/net.minecraft.json.old)"),
                 qPrintable(m_import->warnings().first()));
    }

    void showsTheFirstDataPacksOfAnUpdate_data()
    {
        QTest::addColumn<bool>("isHidden"); ///< whether the player has hidden the page
        QTest::newRow("usual") << false;
        QTest::newRow("hidden") << true;
    }
    void showsTheFirstDataPacksOfAnUpdate()
    {
        QFETCH(const bool, isHidden);
        QCOMPARE(importTrails("1.0"), "");
        if (isHidden) {
            // Switching the page on and off again stands for a player who has decided against it,
            // unlike in the other row, where the setting is not touched.
            instance()->settings()->set("GlobalDataPacksEnabled", true);
            instance()->settings()->set("GlobalDataPacksEnabled", false);
        }
        // Version 1.0 has no data packs, so there is no list yet. The update brings the first one
        // and has to show the page, unless the player has hidden it.
        QVERIFY(!instance()->dataPackList());
        QCOMPARE(importTrails("1.1"), "");
        QCOMPARE(files("minecraft/datapacks"), QStringList("harder-nights-1.0.zip"));
        QCOMPARE(instance()->dataPackList() == nullptr, isHidden);
    }

    void leavesAnInstanceToTheUpdateThatCameFirst()
    {
        QCOMPARE(importTrails("1.0"), "");
        // Stands for another update that is already running. The refused import must not remove
        // this mark, since it does not own it.
        instance()->setBeingUpdated(true);
        const QString error = importTrails("1.1");
        QVERIFY2(error.contains("\"Trails 1.0\" is being updated."), qPrintable(error));
        QVERIFY(instance()->isBeingUpdated());
    }

    /// Players download blocked mods by hand.
    void takesBlockedModsFromTheDownloadsWhenItIsInPlace()
    {
        QCOMPARE(importTrails("1.0"), "");
        const QString inTheWay = path("minecraft/mods/" + blockedMod);
        // A folder with a file in it takes the place of the mod, so the mod cannot be put there
        // and the update fails late. The download must still exist afterwards, or the player would
        // have to fetch it again.
        FS::write(inTheWay + "/mine", {});
        const QString error = importTrails("1.1");
        QVERIFY2(error.contains(inTheWay), qPrintable(error));
        QVERIFY(QFile::exists("downloads/" + blockedMod));

        // The instance is released once the failed import is gone. The next update would be
        // refused before that.
        m_import.reset();
        QTRY_VERIFY(!instance()->isBeingUpdated());
        QVERIFY(FS::deletePath(inTheWay));
        QCOMPARE(importTrails("1.1"), "");
        QVERIFY(!QFile::exists("downloads/" + blockedMod));
    }

    void enablesWhatThePackNeedsNow()
    {
        const auto importWith = [this](const QList<std::pair<int, int>>& files, bool areRequired) {
            QJsonArray entries;
            for (const auto& [project, file] : files)
                entries += QJsonObject{{"projectID", project}, {"fileID", file}, {"required", areRequired}};
            return importPack("{'version': '1.20.1'}", {{"files", entries}});
        };
        // The optional mods are not chosen, so they arrive disabled. Next, the pack requires both:
        // one comes as a new file, while torch-rain is the same file as before and has to be
        // enabled all the same.
        QCOMPARE(importWith({{900103, 90010301}, {900104, 90010401}}, false), "");
        QCOMPARE(files("minecraft"),
                 QStringList({"mods/guide-book-3.0.jar.disabled", "mods/torch-rain-0.3.jar.disabled"}));
        QCOMPARE(importWith({{900103, 90010301}, {900104, 90010402}}, true), "");
        QCOMPARE(files("minecraft"), QStringList({"mods/guide-book-3.1.jar", "mods/torch-rain-0.3.jar"}));
    }

    /// A mixture of an old and a new world would be unplayable, so the whole folder is deleted.
    void deletesWorldsThatThePlayerGivesUp()
    {
        QCOMPARE(importTrails("1.0"), "");
        // The three worlds are different cases: "First Trail" is also in the new version, "Mine"
        // does not belong to the pack, and "Old Trail" is entered below as an override that the
        // new version lacks.
        makeFiles(path("minecraft/saves"), {"First Trail/level.dat", "First Trail/region/r.0.0.mca", "Mine/level.dat",
                                            "Old Trail/level.dat", "Old Trail/region/r.0.0.mca"});
        QFile overrides(path("flame/overrides.txt"));
        QVERIFY(overrides.open(QFile::Append) && overrides.write("saves/Old Trail/level.dat\n") > 0);
        overrides.close();
        player().saves = SavesAnswer::DeleteSaves;
        QCOMPARE(importTrails("1.1"), "");
        // Only the level of "Old Trail" was listed, yet its region file has to go too. "First
        // Trail" keeps the files of the player.
        QCOMPARE(files("minecraft/saves"),
                 QStringList({"First Trail/level.dat", "First Trail/region/r.0.0.mca", "Mine/level.dat"}));
        QCOMPARE(contentOf(path("minecraft/saves/First Trail/level.dat")), "First Trail/level.dat");
    }

    void failsWithoutATrace_data()
    {
        using Fault = std::function<void(tst_FlameCreationTask&)>;
        QTest::addColumn<Fault>("fault");
        QTest::addColumn<QString>("reason");
        const auto row = [](const char* name, const Fault& fault, const QString& reason) {
            QTest::newRow(name) << fault << reason;
        };
        const QString failed = "Error while creating new instance:\n";
        // Damages the manifest that the instance has kept from 1.0, not the one in the new
        // archive.
        row(
            "old manifest", [](auto& t) { FS::write(t.path("flame/manifest.json"), "{"); },
            failed + "Could not understand pack manifest:");
        row(
            "service", [](auto& t) { t.server().on("/v1/mods", Answer(503)); },
            failed + "Unable to resolve mod IDs:\n");
        row("optional files", [](auto& t) { t.player().optionalFiles.reset(); }, "Aborted");
        row("blocked files", [](auto& t) { t.player().suppliesFiles = false; }, failed + "Canceled");
        row("download", [](auto& t) { t.server().on("/files/90010301/torch-rain-0.3.jar", Answer(404)); }, failed);
        row(
            "aborted",
            [](auto& t) {
                // The callback runs while the download is held back, so the abort hits an import
                // in full work. import() has stored the task in m_import before running it, so it
                // can be reached here.
                t.server().holdBack("/files/90010301/torch-rain-0.3.jar", [&t] { QVERIFY(t.m_import->abort()); });
            },
            "Aborted");
        row(
            "game files", [](auto& t) { t.server().on("/x/game/1/game-1.jar", Answer(404)); },
            "Could not download game files: ");
    }
    void failsWithoutATrace()
    {
        QFETCH(std::function<void(tst_FlameCreationTask&)>, fault);
        QFETCH(QString, reason);
        QCOMPARE(importTrails("1.0"), "");
        // The jar is already there from the first import. Without it the update has to download it
        // again, which the row "game files" turns into a failure.
        QFile::remove("libraries/x/game/1/game-1.jar");
        fault(*this);
        const auto contents = [] {
            QMap<QString, QString> texts;
            for (const QString& file : listingOf(path(".")))
                texts.insert(file, contentOf(path(file)));
            return texts;
        };
        // Taken after the fault, because one of the faults changes a file of the instance itself.
        const auto before = contents();
        const QString error = importTrails("1.1");
        QVERIFY2(error.startsWith(reason), qPrintable(error));
        // The import is destroyed before the comparison, so that whatever it still undoes or
        // cleans up is included. The temporary folder may empty a little later, so that check
        // waits.
        m_import.reset();
        QCOMPARE(contents(), before);
        QTRY_COMPARE(listingOf("instances/.tmp"), QStringList());
        QCOMPARE(instance()->name(), "Trails 1.0");
        QTRY_VERIFY(!instance()->isBeingUpdated());
    }
};

QTEST_GUILESS_MAIN(tst_FlameCreationTask)
#include "tst_FlameCreationTask.moc"
