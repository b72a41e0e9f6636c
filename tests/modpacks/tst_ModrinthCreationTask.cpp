// SPDX-License-Identifier: GPL-3.0-or-later
#include "modpacks/ModrinthCreationTask.h"

#include "core/FileSystem.h"
#include "core/FileTree.h"
#include "instances/InstanceImportTask.h"
#include "kit/JsonText.h"
#include "kit/ModPlatforms.h"
#include "kit/TestArchive.h"
#include "kit/WriteRecord.h"
#include "modpacks/PackInstallation.h"
#include "modplatform/Packwiz.h"

#include <QCryptographicHash>
#include <QTest>
#include <QThreadPool>

namespace {

/// Address of a mod's versions on Modrinth.
const QString changedAt = "https://cdn.modrinth.com/data/Changed/versions/";

} // namespace

// Runs complete pack imports against a test HTTP server and checks the files on disk, the
// questions put to the player and the recorded pack version. A test describes downloads with
// file(), which puts the content on the server and returns the index entry, then passes the
// entries to install(), which zips them, runs the import to its end and returns the failure
// reason. Update tests call installFirst() for version 1.0 before they install version 2.0 over
// it. Launcher, server and the prepared answers of the player are rebuilt before each test
// function and data row, so changes to them do not carry over.
class tst_ModrinthCreationTask : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase()
    {
        // The import task finds the installer for a pack kind in this static table. One entry made
        // before the first test serves them all, because the table outlives the single launchers.
        InstanceImportTask::s_installers[PackKind::Modrinth] = [](const ExtractedPack& pack) {
            return std::make_unique<ModrinthCreationTask>(pack);
        };
    }
    void init()
    {
        m_launcher = std::make_unique<PackInstallation>();
        // The platforms are built on the launcher's server, so the launcher has to exist first.
        // cleanup() destroys the two in the opposite order.
        m_platforms = std::make_unique<ModPlatforms>(m_launcher->server());
        m_platforms->serve(m_launcher->services());
    }
    void cleanup()
    {
        m_platforms.reset();
        m_launcher.reset();
    }

    // One large pack covers a fresh install: fallback addresses, optional files, the trust
    // question, both override folders, and pack content that must not reach the instance.
    void installsPacks()
    {
        // The first address of lib.jar fails with this answer. The install still succeeds, which
        // shows that the next address in the list is tried.
        server().on("/broken", Answer(500));
        // The player picks map.jar and leaves out zoom.jar, so zoom.jar is installed with the
        // suffix ".disabled".
        player().optionalFiles = QStringList("mods/map.jar");
        // The simulated platforms know this content, which is why lib.jar gets a metadata record,
        // lantern-lib.pw.toml, while the invented contents get none.
        const QByteArray library = m_platforms->files()["lantern-lib-fabric-2.0.0.jar"];
        const QString cdn = "https://cdn.modrinth.com/";
        QCOMPARE(install({file("mods/lib.jar", library, {cdn + "broken", cdn + "lib"}),
                          file("mods/map.jar", "map", {}, "optional"),
                          file("mods/zoom.jar", "zoom", {"http://cdn.modrinth.com/zoom"}, "optional"),
                          file("config/a.txt", "a", {"https://example.org/a"})},
                         {{"overrides/mods/own.jar", "own"},
                          {"overrides/coremods/core.jar", "core"},
                          {"client-overrides/nilmods/nil.jar", "nil"},
                          {"overrides/options.txt", "all"},
                          {"client-overrides/options.txt", "client"},
                          {"instance.cfg", "[General]\nOverrideCommands=true\nPreLaunchCommand=x\n"},
                          {"patches/x.json", "{}"}}),
                 "");
        // The choice of optional files comes first, so the second question already shows zoom.jar
        // under its disabled name. It names config/a.txt for its foreign host, zoom.jar for its
        // plain http address, and the jars that come inside the archive. The two options.txt
        // overrides are not mentioned.
        QCOMPARE(player().asked, QStringList({"optional: mods/map.jar mods/zoom.jar",
                                              "untrusted: config/a.txt mods/zoom.jar.disabled mods/own.jar "
                                              "coremods/core.jar nilmods/nil.jar"}));

        QCOMPARE(installed().iconKey(), "modrinth");
        QCOMPARE(packOf(installed()), "modrinth, TrailsMP, Lantern Trails, v1.0, 1.0");
        QCOMPARE(componentsOf(installed()),
                 "net.minecraft 1.20.1 important, org.quiltmc.quilt-loader 1, net.fabricmc.fabric-loader 1");
        // The archive brings its own instance.cfg with a command to run before launch. That
        // command must not end up in the settings of the instance.
        QVERIFY(!contentOf(root() + "/instance.cfg").contains("PreLaunchCommand=x"));
        // The complete listing also proves absences: patches/x.json from the archive is missing.
        // The mrpack folder keeps the index and one list for each override folder, from which a
        // later update can tell what the pack brought.
        QCOMPARE(filesOf(root()),
                 QStringList({"bwr-pack.json", "instance.cfg", "minecraft/config/a.txt", "minecraft/coremods/core.jar",
                              "minecraft/mods/.index/lantern-lib.pw.toml", "minecraft/mods/lib.jar",
                              "minecraft/mods/map.jar", "minecraft/mods/own.jar", "minecraft/mods/zoom.jar.disabled",
                              "minecraft/nilmods/nil.jar", "minecraft/options.txt", "mrpack/client-overrides.txt",
                              "mrpack/modrinth.index.json", "mrpack/overrides.txt"}));
        // Both override folders contain options.txt, and the one from client-overrides wins.
        QCOMPARE(contentOf(root() + "/minecraft/options.txt"), "client");
        QVERIFY(server().lastRequest("/lib").header("modrinth-download-meta").contains("quilt"));
    }

    /// A pack must not overwrite the settings of its instance with a download.
    void downloadsNothingThroughLinksOutOfTheGame_data()
    {
        QTest::addColumn<QList<ArchivedEntry>>("links");
        QTest::addColumn<QString>("download");
        QTest::addColumn<QString>("reason");
        // Makes an archive entry without content that is a symbolic link to the target.
        const auto link = [](const char* name, const char* target) { return ArchivedEntry{name, {}, target}; };
        // The content of "overrides" becomes the game folder, so the link lies at
        // minecraft/config/x. From there "../../instance.cfg" climbs over config and minecraft to
        // the settings of the instance.
        QTest::newRow("to a file") << QList{link("overrides/config/x", "../../instance.cfg")} << "config/x"
                                   << "";
        // Here a folder is the link: minecraft/a leads to mrpack beside the game folder, so the
        // download would replace the stored index.
        QTest::newRow("to a folder") << QList{link("client-overrides/a", "../mrpack")} << "a/modrinth.index.json"
                                     << "";
        // The first link stays inside the game folder, since a/b leads to minecraft/c. Only the
        // second one, c, leaves it, so checking one step of the chain would not be enough.
        QTest::newRow("by two links") << QList{link("overrides/a/b", "../c"), link("overrides/c", "../instance.cfg")}
                                      << "a/b"
                                      << "";
        // The override folder is itself a link to mrpack. This row expects the install to fail,
        // while the others expect an empty reason, that is, success.
        QTest::newRow("overrides") << QList{link("overrides", "mrpack"), ArchivedEntry{"mrpack/x"}}
                                   << "modrinth.index.json"
                                   << "Error while creating new instance:\nCould not rename the overrides folder:\n"
                                      "overrides";
    }
    void downloadsNothingThroughLinksOutOfTheGame()
    {
        QFETCH(QList<ArchivedEntry>, links);
        QFETCH(QString, download);
        const QByteArray settings = "[General]\nOverrideCommands=true\nPreLaunchCommand=x\n";
        QTEST(install({file(download, settings)}, links), "reason");
        // The row that fails leaves no instance. The launcher is asked directly because
        // installed() would end the program in that case.
        if (m_launcher->installed("Lantern Trails 1.0")) {
            QCOMPARE(installed().getPreLaunchCommand(), "");
            const QDir game(installed().gameRoot());
            // Canonical paths have their links resolved, so this compares where the download
            // really lies and not the path under which it was requested.
            QVERIFY(FS::isInside(game.canonicalPath(), QFileInfo(game.filePath(download)).canonicalFilePath()));
        }
    }

    // The game folder may have either name, and an update has to keep the one it finds.
    void updatesInPlace_data()
    {
        QTest::addColumn<QString>("gameFolder");
        QTest::newRow("plain") << "minecraft";
        QTest::newRow("hidden") << ".minecraft";
    }
    void updatesInPlace()
    {
        QFETCH(QString, gameFolder);
        installFirst();
        // Renaming "minecraft" to itself may report a failure, so the result does not count in
        // that row.
        QVERIFY(QDir(root()).rename("minecraft", gameFolder) || gameFolder == "minecraft");
        const QString game = root() + '/' + gameFolder;
        // These stand for the player's own files. options.txt also came with the pack and is
        // overwritten here, so the end of the test can tell the player's version from the pack's.
        makeFiles(game, {"saves/home/level.dat", "mods/mine.jar", "mods/off.jar.disabled", "options.txt"});
        // The player has switched off two mods of the pack. The update must carry this over to the
        // same file, kept.jar, and to the successor of changed.jar.
        for (const char* mod : {"kept", "changed"})
            QVERIFY(QFile::rename(game + "/mods/" + mod + ".jar", game + "/mods/" + mod + ".jar.disabled"));
        installed().setNotes("Mine");
        // The player has already added a mod that the new version of the pack contains.
        makeFiles(game, {"mods/early.jar", "mods/.index/"});
        // This record belongs to project "New", the project in the download address of new.jar
        // below. The update can therefore see that early.jar is an older file of the same mod, and
        // new.jar takes its place.
        Packwiz::V1::Mod early;
        early.slug = "new";
        early.filename = "early.jar";
        early.fileId = "early";
        early.projectId = "New";
        writeRecord(game + "/mods/.index", early);
        // A record without a project or version id cannot be matched to anything in the pack. It
        // has to survive along with mine.jar.
        FS::write(game + "/mods/.index/mine.pw.toml", "filename = 'mine.jar'\n[download]\n[update.modrinth]\n");

        player().asked.clear();
        // renamed.jar has another name than changed.jar, but its address lies under the same
        // project, "Changed". gone.jar and config/old.txt are missing from this version, so they
        // must disappear.
        QCOMPARE(install({file("mods/kept.jar", "kept"), file("mods/renamed.jar", "2", {changedAt + "2"}),
                          file("mods/new.jar", "new", {"https://cdn.modrinth.com/data/New/versions/2"}),
                          file("mods/map.jar", "new map", {}, "optional")},
                         {{"overrides/config/new.txt", "new"}, {"overrides/options.txt", "new"}}, "2.0"),
                 "");
        // map.jar was optional and chosen in version 1.0 and is optional again, so there is no new
        // question about it.
        QCOMPARE(player().asked, QStringList({"update: \"Lantern Trails 1.0\" (version 1.0)",
                                              "name: Lantern Trails 1.0 > Lantern Trails 2.0"}));
        const MinecraftInstance& updated = installed("Lantern Trails 2.0");
        QCOMPARE(updated.notes(), "Mine");
        QCOMPARE(packOf(updated), "modrinth, TrailsMP, Lantern Trails, v2.0, 2.0");
        QCOMPARE(updated.gameRoot(), game);
        // The disabled state has moved from changed.jar to renamed.jar, the player's files are
        // still there, and early.jar, gone.jar and config/old.txt are gone.
        QCOMPARE(filesOf(game), QStringList({"config/new.txt", "mods/.index/mine.pw.toml", "mods/.index/new.pw.toml",
                                             "mods/kept.jar.disabled", "mods/map.jar", "mods/mine.jar", "mods/new.jar",
                                             "mods/off.jar.disabled", "mods/renamed.jar.disabled", "options.txt",
                                             "saves/home/level.dat"}));
        // The new pack also brings an options.txt with the content "new", but the player's file
        // stays.
        QCOMPARE(contentOf(game + "/options.txt"), "options.txt");
        QVERIFY(server().lastRequest("/data/New/versions/2").header("modrinth-download-meta").contains("update"));
        // The single request dates from the first install. The update reuses the file, as its
        // digest has not changed.
        QCOMPARE(server().hits("/mods/kept.jar"), 1);
    }

    /// A moved file has the same content, but the game only finds it in the new place.
    void movesAndEnablesWhatIsNeededNow()
    {
        // Version 2.0 makes left-out.jar required, so it must stand there enabled, and it moves
        // the content "b" from old.txt to new.txt. Comparing digests alone would find nothing to
        // do for either file.
        QCOMPARE(install({file("mods/left-out.jar", "a", {}, "optional"), file("config/old.txt", "b")}, {}), "");
        QCOMPARE(install({file("mods/left-out.jar", "a"), file("config/new.txt", "b")}, {}, "2.0"), "");
        QCOMPARE(filesOf(installed("Lantern Trails 2.0").gameRoot()),
                 QStringList({"config/new.txt", "mods/left-out.jar"}));
    }

    /// Players start such an update to repair the instance.
    void installsAllAnewWhenNoFileChanged()
    {
        installFirst();
        const QString mods = root() + "/minecraft/mods";
        QVERIFY(QFile::rename(mods + "/kept.jar", mods + "/kept.jar.disabled"));
        QVERIFY(QFile::remove(mods + "/changed.jar"));
        // The optional files are chosen anew in this case: map.jar was enabled before, and with an
        // empty choice it ends up disabled.
        player().optionalFiles->clear();
        // The instance keeps "Lantern Trails 1.0" as its name, so installed() still finds it
        // although the recorded pack version becomes 2.0.
        player().name = NameAnswer::KeepName;
        QCOMPARE(install(firstFiles(), {}, "2.0"), "");
        QCOMPARE(packOf(installed()), "modrinth, TrailsMP, Lantern Trails, v2.0, 2.0");
        // The deleted changed.jar is back, while kept.jar stays disabled as the player left it.
        QCOMPARE(filesOf(mods), QStringList({"changed.jar", "gone.jar", "kept.jar.disabled", "map.jar.disabled"}));
    }

    /// Without the index, the launcher does not know which files came with the old version.
    void updatesWithoutTheOldIndex()
    {
        const auto update = [this] { return install({file("mods/new.jar", "new")}, {}, "2.0"); };
        installFirst();
        const QString index = root() + "/mrpack/modrinth.index.json";
        QVERIFY(QFile::remove(index));
        // With the index missing, the player is asked whether to go on, and a refusal aborts the
        // update.
        player().updatesWithoutIndex = false;
        QCOMPARE(update(), "Aborted");
        makeFiles(root(), {"mrpack/modrinth.index.json"}); // a damaged index
        // The prepared answer is still a refusal, yet the update succeeds: an index that exists
        // but cannot be read leads to one warning instead of the question.
        QCOMPARE(update(), "");
        QCOMPARE(m_warnings.size(), 1);
        // The mods of version 1.0 stay beside new.jar, because nothing tells them apart from files
        // that the player added.
        QCOMPARE(filesOf(installed("Lantern Trails 2.0").modsRoot()),
                 QStringList({"changed.jar", "gone.jar", "kept.jar", "map.jar", "new.jar"}));
    }

    void leavesARunningGameAloneUnlessThePlayerInsists()
    {
        installFirst();
        installed().setRunning(true);
        // The same update is tried twice on the running instance. It aborts when the player
        // declines and goes through when the player insists.
        player().updatesWhileRunning = false;
        QCOMPARE(install(firstFiles(), {}, "2.0"), "Aborted");
        player().updatesWhileRunning = true;
        QCOMPARE(install(firstFiles(), {}, "2.0"), "");
        installed("Lantern Trails 2.0").setRunning(false);
    }

    void canBecomeASecondInstance()
    {
        installFirst();
        player().update = UpdateAnswer::CreateNew;
        player().asked.clear();
        QCOMPARE(install(firstFiles(), {}, "2.0"), "");
        // After the player decides for a new instance, the questions are those of a fresh install.
        // The optional files are asked for again, and there is no question about renaming.
        QCOMPARE(player().asked,
                 QStringList({"update: \"Lantern Trails 1.0\" (version 1.0)", "optional: mods/map.jar"}));
        QCOMPARE(filesOf(installed("Lantern Trails 2.0").gameRoot()).size(), 4);
    }

    /// A copied instance has the same name as its original.
    void updatesTheInstanceThatTheQuestionNames()
    {
        installFirst();
        const QString first = root();
        const QString copy = first + " (copy)";
        // FS::copy() gives a function object, and the second pair of parentheses runs the copy.
        QVERIFY(FS::copy(first, copy)());
        InstanceList& instances = *AppServices::instance()->instances();
        instances.loadList();
        // Both instances match the pack by name and id. The launch time makes the copy the more
        // recently used one, so the question is about the copy.
        instances.getInstanceById(QFileInfo(copy).fileName())->setLastLaunch(1);
        player().asked.clear();
        // While the question is open, the folder of the copy gets another name and the list is
        // loaded again. The update must still reach the instance that was named, not a stale
        // folder or the original.
        player().whileAsked = [&] {
            QVERIFY(QDir().rename(copy, first + " II"));
            instances.loadList();
        };
        QCOMPARE(install({file("mods/new.jar", "new")}, {}, "2.0"), "");
        // As two instances share the name, the question adds the folder name in brackets.
        QCOMPARE(player().asked.value(0),
                 "update: \"Lantern Trails 1.0\" [" + QFileInfo(copy).fileName() + "] (version 1.0)");
        QCOMPARE(installed("Lantern Trails 2.0").instanceRoot(), first + " II");
        QCOMPARE(root(), first);
    }

    void leavesThePackOfAnotherPlatformAlone()
    {
        installFirst();
        // Pack id and name still match, but the instance now counts as a CurseForge pack. It must
        // not be offered for an update, so a separate instance is made.
        installed().settings()->set("ManagedPackType", "flame");
        player().asked.clear();
        QCOMPARE(install(firstFiles(), {}, "2.0"), "");
        QCOMPARE(player().asked, QStringList("optional: mods/map.jar"));
        QCOMPARE(packOf(installed()), "flame, TrailsMP, Lantern Trails, v1.0, 1.0");
    }

    void keepsOnlyANewInstanceWithoutItsLoader()
    {
        const QByteArray loader = "/meta/net.fabricmc.fabric-loader/1.json";
        // The same missing loader metadata is met twice. A new instance is kept with a warning, so
        // that the player can choose another loader version, whereas an update fails and leaves
        // the working version untouched.
        server().on(loader, Answer(404));
        installFirst();
        QVERIFY2(m_warnings.join('\n').contains("Please change the version"), qPrintable(m_warnings.join('\n')));
        // The loader stays in the component list although its metadata could not be fetched.
        QVERIFY(componentsOf(installed()).contains("net.fabricmc.fabric-loader 1"));
        QVERIFY(QFile::exists(root() + "/minecraft/mods/kept.jar"));

        const QString reason = install({file("mods/new.jar", "new")}, {}, "2.0");
        QVERIFY2(reason.startsWith("Could not download game files: "), qPrintable(reason));
        QCOMPARE(packOf(installed()), "modrinth, TrailsMP, Lantern Trails, v1.0, 1.0");
        QVERIFY(QFile::exists(root() + "/minecraft/mods/kept.jar"));
    }

    // A row holds a fault, which changes the server, the player or the index entry just before the
    // install, and the beginning of the expected reason.
    void leavesNothingBehindWhenItFails_data()
    {
        using Fault = std::function<void(tst_ModrinthCreationTask&, QJsonObject & file)>;
        QTest::addColumn<Fault>("fault");
        QTest::addColumn<QString>("reason");
        const auto row = [](const char* name, const Fault& fault, const QString& reason) {
            QTest::newRow(name) << fault << reason;
        };
        const QString failed = "Error while creating new instance:\n";
        // The reason is compared by its beginning, so this row leaves open the text that follows
        // for the failed request.
        row("service down", [](auto& test, auto&) { test.server().on("/mods/new.jar", Answer(404)); }, failed);
        // The index holds the digest of "new" while the server sends "other", so the check after
        // the download has to catch it.
        row(
            "wrong digest", [](auto& test, auto&) { test.server().on("/mods/new.jar", Answer("other")); },
            failed + "Arrived damaged: new.jar");
        // The first ".." cancels "mods", the second leaves the game folder and the third leaves
        // the instance folder.
        row(
            "unsafe path", [](auto&, auto& file) { file["path"] = "mods/../../../x.jar"; },
            failed + "One of the files has a path that leads to an arbitrary location (mods/../../../x.jar). This is a "
                     "security risk and isn't allowed.");
        row(
            "no address", [](auto&, auto& file) { file.remove("downloads"); },
            failed + "The file 'mods/new.jar' is missing a download link. This is invalid in the pack format.");
        row(
            "damaged index", [](auto&, auto& file) { file.remove("path"); },
            failed + "Could not understand pack index:\n'path's parent does not contain 'path'");
        row(
            "distrust",
            [](auto& test, auto& file) {
                file["downloads"] = QJsonArray{"https://example.org/x"};
                test.player().trusts = false;
            },
            "Aborted");
        row(
            "abort",
            [](auto& test, auto&) {
                // The abort happens while the request for new.jar is held back, so the task is in
                // the middle of its downloads.
                test.server().holdBack("/mods/new.jar", [&test] { QVERIFY(test.m_staging->abort()); });
            },
            "Aborted");
    }
    void leavesNothingBehindWhenItFails()
    {
        QFETCH(std::function<void(tst_ModrinthCreationTask&, QJsonObject&)>, fault);
        QFETCH(QString, reason);
        // Runs one failing install and compares the instances folder before and after it, for a
        // new instance and then for an update.
        const auto fail = [&](const QString& version) {
            QJsonObject entry = file("mods/new.jar", "new");
            // The fault has to come after file(), which puts a good answer for new.jar on the
            // server and would undo the fault's own answer.
            fault(*this, entry);
            const QStringList before = filesOf("instances");
            const QString actual = install({entry}, {{"overrides/config/new.txt", "new"}}, version);
            QVERIFY2(actual.startsWith(reason), qPrintable(actual));
            QThreadPool::globalInstance()->waitForDone(); // deletes the staging folder
            QCOMPARE(filesOf("instances"), before);
        };
        fail("1.0");
        // The "distrust" row has switched this off. The second call of fail() switches it off
        // again for its own install.
        player().trusts = true;
        // The faults on the server concern new.jar, which version 1.0 does not contain, so this
        // install succeeds between the two failures.
        installFirst();
        fail("2.0");
        QCOMPARE(packOf(installed()), "modrinth, TrailsMP, Lantern Trails, v1.0, 1.0");
        // The mark on the instance may be cleared a little later than the task ends, so this waits
        // for it.
        QTRY_VERIFY(!installed().isBeingUpdated());
    }

private:
    /// An entry of the index, with its file on the server.
    QJsonObject file(const QString& path, const QByteArray& content, QStringList addresses = {},
                     const QString& need = "required")
    {
        if (addresses.isEmpty())
            addresses += "https://cdn.modrinth.com/" + path;
        // Just the last address gets an answer here. A test that lists several sets up the earlier
        // ones itself, as installsPacks() does with "/broken".
        server().on(QUrl(addresses.last()).path().toUtf8(), Answer(content));
        const QByteArray hash = QCryptographicHash::hash(content, QCryptographicHash::Sha512).toHex();
        return {{"path", path},
                {"hashes", QJsonObject{{"sha512", QString(hash)}}},
                {"env", QJsonObject{{"client", need}}},
                {"downloads", QJsonArray::fromStringList(addresses)}};
    }

    /// Installs a pack. Returns the reason of a failure, or an empty text.
    QString install(const QJsonArray& files, QList<ArchivedEntry> entries, const QString& version = "1.0")
    {
        // The index names two loaders and has no version id. The version that packOf() shows comes
        // from the instance name and the extra values below.
        QJsonObject index = jsonObject("{'formatVersion': 1, 'game': 'minecraft', 'name': 'Lantern Trails',"
                                       " 'dependencies': {'minecraft': '1.20.1', 'fabric-loader': '1',"
                                       "                  'quilt-loader': '1'}}");
        index["files"] = files;
        entries.prepend({"modrinth.index.json", QJsonDocument(index).toJson()});
        writeArchive("pack.zip", entries);
        // The two extra values are the ids of the pack and its version on the platform, as a
        // download from there would pass them. They appear in packOf() as "TrailsMP" and, for
        // version 1.0, "v1.0".
        auto task = std::make_unique<InstanceImportTask>(
            QUrl::fromLocalFile(QFileInfo("pack.zip").absoluteFilePath()), false, nullptr,
            QMap<QString, QString>{{"pack_id", "TrailsMP"}, {"pack_version_id", 'v' + version}});
        task->setName(InstanceName("Lantern Trails", version));
        // "default" means that no icon was chosen, so the import may set its own, "modrinth".
        task->setIconKey("default");
        // wrap() receives a raw pointer, so release() gives up ownership of the import task here.
        const auto staging = m_launcher->wrap(task.release());
        // Has to be set before the run, since the "abort" fault uses it while a request is open.
        m_staging = staging.get();
        runToEnd(*staging);
        // The wrapped task is destroyed on return, so its warnings are copied for later checks.
        m_warnings = staging->warnings();
        return staging->failReason();
    }

    QJsonArray firstFiles()
    {
        // The names tell what updatesInPlace() does with the files: one stays, one gets a
        // successor, one is dropped and one is optional. Each call also puts their answers on the
        // server again.
        return {file("mods/kept.jar", "kept"), file("mods/changed.jar", "1", {changedAt + "1"}),
                file("mods/gone.jar", "gone"), file("mods/map.jar", "map", {}, "optional")};
    }
    void installFirst()
    {
        // map.jar is chosen, so version 1.0 starts with all four mods enabled.
        player().optionalFiles = QStringList("mods/map.jar");
        QCOMPARE(install(firstFiles(), {{"overrides/config/old.txt", "old"}, {"overrides/options.txt", "old"}}), "");
    }

    HttpServer& server() const { return m_launcher->server(); }
    PackPlayer& player() const { return m_launcher->player(); }
    MinecraftInstance& installed(const QString& name = "Lantern Trails 1.0") const
    {
        MinecraftInstance* const instance = m_launcher->installed(name);
        // Ends the whole test program with the missing name, because a reference cannot stand for
        // "not found".
        if (!instance)
            qFatal("There is no instance %s", qPrintable(name));
        return *instance;
    }
    QString root() const { return installed().instanceRoot(); }

    std::unique_ptr<PackInstallation> m_launcher;
    std::unique_ptr<ModPlatforms> m_platforms;
    QPointer<Task> m_staging; ///< null after its end
    QStringList m_warnings;
};

QTEST_GUILESS_MAIN(tst_ModrinthCreationTask)
#include "tst_ModrinthCreationTask.moc"
