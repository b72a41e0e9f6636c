// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/BuildConfig.h"
#include "core/FileSystem.h"
#include "game/AssetUpdateTask.h"
#include "game/LegacyFMLLibrariesTask.h"
#include "game/LibrariesTask.h"
#include "kit/FileListing.h"
#include "kit/HttpServer.h"
#include "kit/JsonText.h"
#include "kit/LogCapture.h"
#include "kit/TestArchive.h"
#include "kit/TestGame.h"
#include "net/Download.h"
#include "tasks/RunToEnd.h"

#include <QCryptographicHash>
#include <QSignalSpy>
#include <QTest>

/// Tests the tasks that download the files of an instance before its game starts.
class tst_GameUpdateTasks : public QObject
{
    Q_OBJECT

    std::unique_ptr<HttpServer> m_server;
    // Declared after the server, so it is destroyed before it. The settings made in init() hold
    // the server's address and are of no use without it.
    std::unique_ptr<TestGame> m_game;

    // Asks the current game on every call, because init() makes a new game for each test. Do not
    // keep the pointer across a change of `m_game`.
    MinecraftInstance* instance() { return &m_game->instance(); }

    /// Adds a component. "URL" in its file is replaced by the server's address.
    void add(const QString& uid, QByteArray file)
    {
        // `file` is a copy, so replace() can change it in place. The match is case-sensitive:
        // 'url': 'URL/index' keeps its key, and only the value becomes the address followed by
        // "/index".
        m_game->add(uid, jsonObject(file.replace("URL", m_server->url("").toEncoded())));
    }

    /// Runs a task, and returns the reason of its failure.
    template <typename T>
    QString run()
    {
        // The task lives on the stack, so it has to end before this method returns. Callers
        // compare the result with "" to check for success.
        T task(instance());
        runToEnd(task);
        return task.failReason();
    }

    QList<QByteArray> paths() const
    {
        QList<QByteArray> paths;
        // Repeated requests are kept, so comparing this list shows both the order of the downloads
        // and whether a file was requested twice.
        for (const HttpRequest& request : m_server->requests())
            paths.append(request.target);
        return paths;
    }

    /// Offers an asset index. `sha1` is the digest of the text by default.
    void setAssetIndex(const QByteArray& text, const QByteArray& id = "1", QByteArray sha1 = {})
    {
        // Only a null digest is computed from the text. QByteArray("") is empty but not null, so
        // it reaches the version file as an empty digest, which is how tests offer an index
        // without one.
        if (sha1.isNull())
            sha1 = QCryptographicHash::hash(text, QCryptographicHash::Sha1).toHex();
        // The ETag is the same whatever the text is, so it cannot tell two versions of the index
        // apart. Only the digest in the version file can.
        m_server->on("/index", Answer(text).with("ETag", "first"));
        add("net.minecraft", "{'assetIndex': {'id': '" + id +
                                 "', 'url': 'URL/index', 'size': 1, 'totalSize': 1, 'sha1': '" + sha1 + "'}}");
    }

private slots:
    // Runs before each test and each data row, so no request, cached file or setting is carried
    // over from the one before.
    void init()
    {
        // The server comes first, as the settings below need its address.
        m_server = std::make_unique<HttpServer>();
        m_game = std::make_unique<TestGame>();
        m_game->set("NumberOfConcurrentDownloads", 1); // makes their order predictable
        // The asset task appends the folder and the digest to this address, as in "/objects/" +
        // "f7/" + "f7ff...", so the slash at the end is needed.
        m_game->set("ResourceURLOverride", m_server->url("/objects/").toString());
        m_game->set("LegacyFMLLibsURLOverride", m_server->url("/fml/").toString());
    }

    // Only the game is dropped here. The server stays until the next init() replaces it, so it
    // outlives the game that downloads from it.
    void cleanup() { m_game.reset(); }

    void makesTheGameFolder()
    {
        const QString folder = instance()->gameRoot();
        QCOMPARE(run<FoldersTask>(), "");
        QVERIFY(QFileInfo(folder).isDir());
        // A folder that is already there counts as success.
        QCOMPARE(run<FoldersTask>(), "");
        QVERIFY(QDir(folder).removeRecursively());
        // A file takes the place of the folder, so the folder cannot be created and the task has
        // to report it.
        FS::write(folder, "a file");
        QCOMPARE(run<FoldersTask>(), "Failed to create folder for Minecraft binaries.");
    }

    void fetchesLibrariesOnce()
    {
        add("game", "{'libraries': [{'name': 'x:library:1', 'url': 'URL'}],"
                    " 'mavenFiles': [{'name': 'x:file:1', 'url': 'URL'}],"
                    " '+agents': [{'name': 'x:agent:1', 'url': 'URL'}],"
                    " 'jarMods': [{'name': 'x:mod:1', 'url': 'URL'}],"
                    " 'mainJar': {'name': 'x:game:1', 'url': 'URL'}}");
        QList<QByteArray> expected;
        // This is the order in which the task requests the files, not the order of the text above:
        // the main jar comes before the jar mods. The list can be compared exactly because only
        // one download runs at a time.
        for (const QByteArray name : {"library", "file", "agent", "game", "mod"}) {
            // "x:library:1" becomes "/x/library/1/library-1.jar": group, name and version are
            // folders, and the file is named after the last two.
            expected.append("/x/" + name + "/1/" + name + "-1.jar");
            // Each archive contains its own name, so that a file stored under the wrong path would
            // differ in the check below.
            m_server->on(expected.last(), Answer(archiveOf({{name}})));
        }
        QCOMPARE(run<LibrariesTask>(), "");
        QCOMPARE(paths(), expected);
        QCOMPARE(FS::read("libraries/x/game/1/game-1.jar"), archiveOf({{"game"}}));
        QCOMPARE(run<LibrariesTask>(), "");
        // The list has not grown, so the second run found all five files on the disk.
        QCOMPARE(paths(), expected);
    }

    void fetchesNothingWhenTheGameCannotStart()
    {
        // No component names a main jar yet. That alone has to stop the task, before it requests
        // the library, which does have an address.
        add("library", "{'libraries': [{'name': 'x:library:1', 'url': 'URL'},"
                       " {'name': 'x:mine:1', 'BWR-hint': 'local'}]}");
        QCOMPARE(run<LibrariesTask>(), "Null jar is specified in the metadata, aborting.");

        // The main jar is now known, so the task gets as far as the files marked 'local'. These
        // have no address and must be put in place by the player.
        add("game", "{'mainJar': {'name': 'x:game:1', 'url': 'URL'},"
                    " 'jarMods': [{'name': 'x:mod:1', 'BWR-hint': 'local'}]}");
        const QString reason = run<LibrariesTask>();
        QVERIFY(reason.startsWith("Some artifacts marked as 'local' are missing their files:\n"));
        // The first paragraph is a heading followed by one file per line. mid(1) drops the
        // heading, and split("\n\n") cuts off the text after the list.
        const QStringList files = reason.split("\n\n").first().split('\n').mid(1);
        QCOMPARE(files, QStringList({instance()->getLocalLibraryPath() + "/mine-1.jar",
                                     instance()->jarModsDir() + "/mod-1.jar"}));
        // Neither run sent a request, although the library and the main jar could have been
        // downloaded.
        QCOMPARE(paths(), QList<QByteArray>());
    }

    void endsWithItsDownload()
    {
        // The server has no answer for this jar yet, so the download fails and its reason is
        // passed on.
        add("game", "{'mainJar': {'name': 'x:game:1', 'url': 'URL'}}");
        const QString reason = run<LibrariesTask>();
        QVERIFY2(reason.startsWith("Game update failed: it was impossible to fetch the required libraries.\nReason:\n"),
                 qPrintable(reason));

        // The request stays open without an answer, so the task is certain to be still downloading
        // when it is aborted.
        m_server->on("/x/game/1/game-1.jar", Answer::never());
        LibrariesTask task(instance());
        const LogCapture log;
        // Aborting a task that has not started is accepted and logged, but does not finish it: the
        // same task can still be started below.
        QVERIFY(task.abort());
        QVERIFY(log.contains("Prematurely aborted LibrariesTask"));
        QVERIFY(!task.isFinished());
        task.start();
        // The failed run above made the first request, this task makes the second. Waiting for it
        // ensures that abort() meets a running download.
        QTRY_COMPARE(m_server->hits("/x/game/1/game-1.jar"), 2);
        QVERIFY(task.abort());
        QVERIFY(task.wasAborted());
        QCOMPARE(task.failReason(), "Aborted");
    }

    void updatesAssets()
    {
        const QByteArray hash = "f7ff9e8b7bb2e09b70935a5d785e0cc5d9d0abf0";
        // Assets are stored and requested by their digest, in a folder named after its first two
        // digits.
        const QByteArray path = "/objects/f7/" + hash;
        m_server->on(path, Answer("Hello"));
        setAssetIndex("{\"objects\": {\"a\": {\"hash\": \"" + hash + "\", \"size\": 5}}}");

        AssetUpdateTask task(instance());
        // Has to be connected before the start, or it would miss the first status.
        const QSignalSpy status(&task, &Task::status);
        runToEnd(task);
        QVERIFY2(task.wasSuccessful(), qPrintable(task.failReason()));
        QCOMPARE(status,
                 QList<QVariantList>({{"Updating assets index..."}, {"Getting the asset files from 127.0.0.1..."}}));
        QCOMPARE(contentOf("assets/objects/f7/" + hash), "Hello");

        // The digest in the version file matches, so the index is not requested again.
        QCOMPARE(run<AssetUpdateTask>(), "");
        QCOMPARE(paths(), QList<QByteArray>({"/index", path}));

        QVERIFY(QFile::remove("assets/objects/f7/" + hash));
        // "other" has five letters, just like "Hello", so the size of 5 in the index fits and only
        // the digest can reveal the wrong content.
        m_server->on(path, Answer("other"));
        QVERIFY(run<AssetUpdateTask>().startsWith("Failed to download assets:\n"));
        // The refused file must not stay on the disk, where a later run could take it for the
        // asset.
        QVERIFY(!QFile::exists("assets/objects/f7/" + hash));

        AssetUpdateTask aborted(instance());
        aborted.start();
        QVERIFY(aborted.abort() && aborted.wasAborted()); // aborted while the task checks the assets
        // Counted after the abort. The run below may add one request, for the asset that is still
        // missing. A second one would mean that the index was fetched again or that the aborted
        // task went on.
        const int requests = m_server->requests().size();
        m_server->on(path, Answer("Hello"));
        QCOMPARE(run<AssetUpdateTask>(), "");
        QCOMPARE(m_server->requests().size(), requests + 1);
    }

    void refusesWhatIsNoAssetIndex_data()
    {
        QTest::addColumn<QByteArray>("text");
        QTest::addColumn<QByteArray>("id");
        QTest::addColumn<QByteArray>("sha1");
        QTest::addColumn<QString>("reason");
        const QString unreadable = "Failed to read the assets index!";
        // The null digest makes setAssetIndex() compute the real one, so this text arrives
        // undamaged and is refused for what it contains.
        QTest::newRow("no object") << QByteArray("[]") << QByteArray("1") << QByteArray() << unreadable;
        // Here no digest is given at all, so only reading the text can show that it is no index.
        QTest::newRow("no digest, no object") << QByteArray("[]") << QByteArray("1") << QByteArray("") << unreadable;
        QTest::newRow("no digest") << QByteArray("{}") << QByteArray("1") << QByteArray("") << "";
        QTest::newRow("other digest") << QByteArray("{}") << QByteArray("1") << QByteArray("ab")
                                      << "Failed to download the assets index:\n";
        // The id becomes a file name, and this one would lead out of the folder of the indexes. It
        // has to be refused before a request is sent.
        QTest::newRow("path") << QByteArray("{}") << QByteArray("../../x") << QByteArray() << unreadable;
    }

    void refusesWhatIsNoAssetIndex()
    {
        QFETCH(QByteArray, text);
        QFETCH(QByteArray, id);
        QFETCH(QByteArray, sha1);
        QFETCH(QString, reason);
        setAssetIndex(text, id, sha1);
        const QString failure = run<AssetUpdateTask>();
        // An empty reason means that the task has to succeed. Any other is only the start of the
        // message, as details of the download may follow.
        QVERIFY2(reason.isEmpty() ? failure.isEmpty() : failure.startsWith(reason), qPrintable(failure));
        QCOMPARE(m_server->hits("/index") > 0, id == "1");
        // Writes the cache's list to its file now, so that the next line can read it.
        m_game->services().metacache()->SaveNow();
        // A refused index must not be listed in the cache, or the next run could take it for a
        // valid one.
        QCOMPARE(contentOf("metacache").contains("asset_indexes"), reason.isEmpty());
    }

    /// The cached index belongs to another version, so the server's "not modified" must not count.
    void fetchesAnIndexInPlaceOfAnother()
    {
        auto* cache = m_game->services().metacache();
        m_server->on("/index", Answer("[]").with("ETag", "first"));
        NetJob otherVersion("other version", m_game->services().network());
        // Stores "[]" with its ETag in the entry that the task uses for index "1", without a check
        // of its digest.
        otherVersion.addNetAction(
            Net::Download::makeCached(m_server->url("/index"), cache->resolveEntry("asset_indexes", "1.json")));
        runToEnd(otherVersion);
        QCOMPARE(contentOf("assets/indexes/1.json"), "[]");
        setAssetIndex("{}");
        // Success proves that "{}" was fetched: the stored "[]" would end in "Failed to read the
        // assets index!".
        QCOMPARE(run<AssetUpdateTask>(), "");
    }

    void fetchesAnIndexInPlaceOfADamagedOne()
    {
        setAssetIndex("[]", "1", "");
        QCOMPARE(run<AssetUpdateTask>(), "Failed to read the assets index!");
        // Changes only the server's answer. The digest in the version file stays empty and the
        // ETag stays the same, so the task succeeds only if it did not keep the damaged index.
        m_server->on("/index", Answer("{}").with("ETag", "first"));
        QCOMPARE(run<AssetUpdateTask>(), "");
    }

    void usesWhatIsThereOffline()
    {
        // The main jar is marked as always stale, but offline the copy on the disk has to do. The
        // check of the paths below shows that it is not requested.
        add("game", "{'mainJar': {'name': 'x:game:1', 'url': 'URL', 'BWR-hint': 'always-stale'},"
                    " 'libraries': [{'name': 'x:library:1', 'url': 'URL'}]}");
        m_server->on("/x/library/1/library-1.jar", Answer(archiveOf({})));
        // This file exists but is no archive, so it is downloaded again even in offline mode.
        FS::write("libraries/x/library/1/library-1.jar", "<html>a page, stored by an earlier version</html>");
        FS::write("libraries/x/game/1/game-1.jar", archiveOf({{"by hand"}}));
        LibrariesTask libraries(instance(), Net::Mode::Offline);
        runToEnd(libraries);
        QVERIFY2(libraries.wasSuccessful(), qPrintable(libraries.failReason()));
        QCOMPARE(paths(), QList<QByteArray>({"/x/library/1/library-1.jar"}));

        // The index on the disk is for another version. The game starts without a sound that cannot be downloaded.
        setAssetIndex(R"({"objects": {"a": {"hash": "abcd", "size": 5}}})");
        FS::write("assets/indexes/1.json", "{}");
        AssetUpdateTask assets(instance(), Net::Mode::Offline);
        // The same task is started twice and its warnings add up: one after the first launch, two
        // after the second. The index is fetched only once, while the missing sound is requested
        // at each launch.
        for (int launch = 1; launch <= 2; ++launch) {
            runToEnd(assets);
            QVERIFY2(assets.wasSuccessful(), qPrintable(assets.failReason()));
            QCOMPARE(assets.warnings().size(), launch);
            QCOMPARE(m_server->hits("/index"), 1);
            QCOMPARE(m_server->hits("/objects/ab/abcd"), launch);
        }

        // Without the service, the index of the other version is used.
        FS::write("assets/indexes/1.json", "{}");
        m_server->on("/index", Answer::never());
        // The server never answers, so this limit decides how long the test waits. It is static
        // and also applies to tasks made later.
        AssetUpdateTask::s_timeout = std::chrono::milliseconds(50);
        runToEnd(assets);
        QVERIFY2(assets.wasSuccessful(), qPrintable(assets.failReason()));
        QCOMPARE(FS::read("assets/indexes/1.json"), "{}");
    }

    void restsWhenTheInstanceIsGone()
    {
        setAssetIndex("{}");
        AssetUpdateTask task(instance());
        task.start();
        // Takes the instance away while its index is being downloaded.
        m_game->reopen();
        QTRY_VERIFY(QFile::exists("assets/indexes/1.json"));
        // Lets the task handle the end of the download, so that the next check does not pass
        // merely because the signal has not arrived yet.
        QCoreApplication::processEvents();
        // The download itself was completed, but the task neither ends nor goes on without its
        // instance.
        QVERIFY(task.isRunning());

        setAssetIndex("{}");
        AssetUpdateTask looksForAssets(instance());
        // The index is on the disk by now, so this task loses its instance in a later step, while
        // it looks for the assets.
        looksForAssets.start();
        m_game->reopen();
        setAssetIndex("{}");
        QCOMPARE(run<AssetUpdateTask>(), ""); // gives `looksForAssets` enough time to end
        QVERIFY(looksForAssets.isRunning());
    }

    void leavesOtherInstancesWithoutFMLLibraries_data()
    {
        QTest::addColumn<QByteArray>("version");
        QTest::addColumn<bool>("isLegacy");
        QTest::addColumn<bool>("hasForge");
        QTest::addColumn<QString>("status");
        // Each row lacks one of the three things the task needs: an old version, the trait or
        // Forge. Only the last row gets as far as setting a status.
        QTest::newRow("new version") << QByteArray("1.6.4") << true << true << "";
        QTest::newRow("no trait") << QByteArray("1.5.2") << false << true << "";
        QTest::newRow("no Forge") << QByteArray("1.5.2") << true << false << "Checking for FML libraries...";
    }

    void leavesOtherInstancesWithoutFMLLibraries()
    {
        QFETCH(QByteArray, version);
        QFETCH(bool, isLegacy);
        QFETCH(bool, hasForge);
        QFETCH(QString, status);
        add("net.minecraft",
            "{'version': '" + version + "', '+traits': [" + QByteArray(isLegacy ? "'legacyFML'" : "") + "]}");
        if (hasForge)
            add("net.minecraftforge", "{}");
        LegacyFMLLibrariesTask task(instance());
        runToEnd(task);
        QVERIFY(task.wasSuccessful());
        QCOMPARE(task.getStatus(), status);
        QCOMPARE(paths(), QList<QByteArray>());
    }

    void givesOldForgeItsLibraries()
    {
        add("net.minecraft", "{'version': '1.3.2', '+traits': ['legacyFML']}");
        add("net.minecraftforge", "{}");
        const QByteArray mine = archiveOf({{"mine"}});
        // The player's own file under the name of a needed library. It has to survive all the runs
        // below.
        FS::write(instance()->libDir() + "/guava-12.0.1.jar", mine);
        // The server has no answers yet, so the message has to list the addresses that failed.
        const QString failure = run<LegacyFMLLibrariesTask>();
        QVERIFY2(failure.startsWith("Failed to download the following files:\n"), qPrintable(failure));
        QVERIFY(failure.contains("/fml/argo-2.25.jar") && failure.contains("\n\nReason:"));

        const QByteArray page = "<html>Please sign in</html>";
        const QByteArray argo = archiveOf({{"argo"}});
        const QByteArray asmAll = archiveOf({{"asm"}});
        m_server->on("/fml/argo-2.25.jar", Answer(page));
        m_server->on("/fml/asm-all-4.0.jar", Answer(asmAll));
        // Only argo is refused. The asm archive arrives intact, and its copy in the cache serves
        // the last run of this test.
        QVERIFY(run<LegacyFMLLibrariesTask>().contains("Arrived damaged: argo-2.25.jar"));

        // Earlier versions have stored such pages.
        const QString cached = "mods/minecraftforge/libs/argo-2.25.jar";
        QVERIFY(!QFile::exists(cached));
        auto* cache = m_game->services().metacache();
        NetJob unchecked("unchecked", m_game->services().network());
        // Stores the page in the task's own cache entry without checking it, and as one that does
        // not expire. Only its content can now show that it is damaged.
        unchecked.addNetAction(Net::Download::makeCached(m_server->url("/fml/argo-2.25.jar"),
                                                         cache->resolveEntry("fmllibs", "argo-2.25.jar"),
                                                         Net::NetRequest::MakeEternal));
        runToEnd(unchecked);
        // copy() does not overwrite, so this also shows that the refused page was not put into the
        // instance before.
        QVERIFY(QFile::copy(cached, instance()->libDir() + "/argo-2.25.jar"));
        m_server->on("/fml/argo-2.25.jar", Answer(argo));
        LegacyFMLLibrariesTask task(instance());
        const QSignalSpy progress(&task, &Task::progress);
        runToEnd(task);
        QVERIFY2(task.wasSuccessful(), qPrintable(task.failReason()));
        // Two files, argo and asm: guava is already in the instance and is not counted.
        QCOMPARE(progress.last(), QVariantList({2, 2}));
        QCOMPARE(m_server->hits("/fml/guava-12.0.1.jar"), 0);
        QCOMPARE(FS::read(instance()->libDir() + "/guava-12.0.1.jar"), mine);
        QCOMPARE(FS::read(instance()->libDir() + "/argo-2.25.jar"), argo);

        // The next instance copies these files from the cache.
        const auto hits = paths().size();
        // Removes the file from the instance only, so the copy in the cache has to replace it
        // without a request.
        QVERIFY(QFile::remove(instance()->libDir() + "/asm-all-4.0.jar"));
        QCOMPARE(run<LegacyFMLLibrariesTask>(), "");
        QCOMPARE(FS::read(instance()->libDir() + "/asm-all-4.0.jar"), asmAll);
        QCOMPARE(paths().size(), hits);
    }

    void asksForTheAddressOfFMLLibraries()
    {
        // An address set in the build would be used once the setting below is empty, and the error
        // could not occur.
        if (!BuildConfig.legacyFMLLibsURL.isEmpty())
            QSKIP("This build has one.");
        m_game->set("LegacyFMLLibsURLOverride", "");
        add("net.minecraft", "{'version': '1.3.2', '+traits': ['legacyFML']}");
        add("net.minecraftforge", "{}");
        const QString failure = run<LegacyFMLLibrariesTask>();
        QVERIFY2(failure.contains("no address") && failure.contains("argo-2.25.jar"), qPrintable(failure));
    }
};

// The class is defined in a .cpp file, so the output of moc has to be included below it.
QTEST_MAIN(tst_GameUpdateTasks)
#include "tst_GameUpdateTasks.moc"
