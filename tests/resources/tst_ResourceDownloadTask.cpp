// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/ResourceDownloadTask.h"

#include "FakeGame.h"
#include "core/BuildConfig.h"
#include "kit/FileListing.h"
#include "kit/FullDisk.h"
#include "kit/HttpServer.h"
#include "kit/Settle.h"
#include "kit/TemporaryData.h"
#include "kit/TestArchive.h"
#include "kit/TestServices.h"
#include "resources/PackFolderModels.h"
#include "tasks/ConcurrentTask.h"
#include "tasks/RunToEnd.h"

#include <QCryptographicHash>
#include <QSemaphore>

using Packwiz::V1::getIndexForMod;

class tst_ResourceDownloadTask : public QObject
{
    Q_OBJECT

    TestServices m_app;
    std::unique_ptr<HttpServer> m_server;
    std::unique_ptr<TemporaryData> m_data;
    std::unique_ptr<ResourceFolderModel> m_list;
    QByteArray m_newFile;

    ResourceDownloadTask::Ptr createTask(const QString& fileName, bool isIndexed = true,
                                         const QString& oldFileName = {}) const
    {
        const auto pack = std::make_shared<ModPlatform::IndexedPack>();
        pack->projectId = "LanternL";
        pack->slug = "lantern-lib";
        pack->name = "Lantern Library";
        ModPlatform::IndexedVersion version;
        version.projectId = pack->projectId;
        version.fileId = "new version";
        version.fileName = fileName;
        version.downloadUrl = "https://" + BuildConfig.modrinthCDNHost + "/new";
        version.hashType = "sha512";
        version.hash = QCryptographicHash::hash(m_newFile, QCryptographicHash::Sha512).toHex();
        return makeShared<ResourceDownloadTask>(pack, version, m_list.get(), isIndexed, "standalone", oldFileName);
    }

    std::unique_ptr<ResourceFolderModel> makeList(BaseInstance* instance = nullptr) const
    {
        return std::make_unique<ResourceFolderModel>(
            ResourceKind{"mods", ResourceFolderModel::plainColumns, &makeResource<Resource>}, QDir("mods"), instance,
            true, true);
    }

    /// As the project's installed version, which the list has not seen yet.
    void install(const QString& file, const QByteArray& content = "old")
    {
        FS::write("mods/" + file, content);
        Packwiz::V1::Mod record = recordNamed("lanterns of old", QString(file).remove(".disabled"));
        record.projectId = "LanternL";
        QVERIFY(Packwiz::V1::updateModIndex(m_list->indexDir(), record));
    }

    void installFromCurseForge(const QString& file)
    {
        Packwiz::V1::Mod record = recordNamed("lantern-lib", file);
        record.provider = ModPlatform::ResourceProvider::CurseForge;
        record.projectId = 900101;
        record.fileId = 7;
        FS::write("mods/" + file, "old");
        QDir().mkdir("mods/.index");
        QVERIFY(Packwiz::V1::updateModIndex(m_list->indexDir(), record));
    }

    /// Each file with what it holds, a record with the file that it is about.
    QStringList files() const
    {
        QStringList lines;
        for (const QString& name : QDir("mods").entryList(QDir::Files))
            lines += name + ": " + contentOf("mods/" + name);
        for (const QString& name : m_list->indexDir().entryList({"*.toml"}, QDir::Files))
            lines += name + ": " + getIndexForMod(m_list->indexDir(), name).filename;
        return lines;
    }

private slots:
    void init()
    {
        m_server = std::make_unique<HttpServer>();
        m_newFile = "new";
        m_server->on("/new", Answer(m_newFile));
        m_app.m_network.m_internet = m_server.get();
        m_data = std::make_unique<TemporaryData>();
        m_list = makeList();
    }
    void cleanup()
    {
        m_list.reset();
        m_data.reset();
    }

    void putsTheNewVersionInPlaceOfTheOld_data()
    {
        QTest::addColumn<QString>("old");
        QTest::addColumn<QString>("fileName");
        QTest::addColumn<QStringList>("after");
        const auto row = [](const char* name, const QString& old, const QString& fileName, const QString& file) {
            QTest::newRow(name) << old << fileName << QStringList{file, "lantern-lib.pw.toml: new.jar"};
        };
        row("none", "", "new.jar", "new.jar: new");
        row("another name", "old.jar", "new.jar", "new.jar: new");
        row("the same name", "new.jar", "new.jar", "new.jar: new");
        row("disabled", "old.jar.disabled", "new.jar", "new.jar.disabled: new");
        row("disabled, the same name", "new.jar.disabled", "new.jar", "new.jar.disabled: new");
        row("with a folder", "", "../../new.jar", "new.jar: new");
    }
    void putsTheNewVersionInPlaceOfTheOld()
    {
        QFETCH(const QString, old);
        QFETCH(const QString, fileName);
        if (!old.isEmpty())
            install(old);
        const auto task = createTask(fileName);
        runToEnd(*task);
        QVERIFY2(task->wasSuccessful(), qPrintable(task->failReason()));
        QTEST(files(), "after");
    }

    void installsManyAtOnceIntoANewInstance()
    {
        QList<ResourceDownloadTask::Ptr> tasks;
        for (int project = 0; project < 16; ++project) {
            const QString name = "mod-" + QString::number(project);
            tasks.append(createTask(name + ".jar"));
            tasks.last()->pack()->slug = name;
            tasks.last()->pack()->projectId = name;
        }
        for (const auto& task : std::as_const(tasks))
            task->start();
        for (const auto& task : std::as_const(tasks)) {
            QTRY_VERIFY(task->isFinished());
            QVERIFY2(task->wasSuccessful(), qPrintable(task->failReason()));
        }
        QCOMPARE(files().size(), 32);
    }

    void leavesItsPlaceWhileItWaitsForTheDisk()
    {
        QThreadPool* const threads = QThreadPool::globalInstance();
        QSemaphore disk;
        for (int i = 0; i < threads->maxThreadCount(); ++i)
            threads->start([&disk] { disk.acquire(); });
        ConcurrentTask downloads("one at a time", 1);
        for (const QString name : {"a.jar", "b.jar", "c.jar"})
            downloads.addTask(createTask(name, false));
        downloads.start();
        const bool haveAllArrived = QTest::qWaitFor([this] { return m_server->hits("/new") == 3; });
        disk.release(threads->maxThreadCount());
        threads->waitForDone();
        QVERIFY(haveAllArrived);
        QTRY_VERIFY(downloads.isFinished());
        QCOMPARE(files(), QStringList({"a.jar: new", "b.jar: new", "c.jar: new"}));
    }

    void leavesWhatIsInstalledWhenItFails_data()
    {
        QTest::addColumn<QString>("fileName");
        QTest::addColumn<Answer>("answer");
        QTest::addColumn<QString>("abortAt"); ///< what has come by then
        QTest::addColumn<QString>("reason");
        const auto row = [](const char* name, const QString& fileName, const Answer& answer, const QString& abortAt,
                            const QString& reason) { QTest::newRow(name) << fileName << answer << abortAt << reason; };
        const Answer good("new");
        row("wrong digest", "new.jar", Answer("other"), "-", "Arrived damaged: new");
        row("not there", "new.jar", Answer(404), "-", "/new");
        row("aborted while the record is written", "new.jar", good, "", "Aborted");
        row("aborted during the download", "new.jar", Answer::never(), "/new", "Aborted");
        row("the list goes", "new.jar", Answer::never(), "list", "Aborted");
        row("no file name", "mods/..", good, "-", "\"..\" cannot be the name of a file.");
        row("of another system", "..\\new.jar", good, "-", "cannot be the name of a file.");
    }
    void leavesWhatIsInstalledWhenItFails()
    {
        QFETCH(const QString, fileName);
        QFETCH(const Answer, answer);
        QFETCH(const QString, abortAt);
        install("old.jar");
        const QString record = "mods/.index/lanterns of old.pw.toml";
        const QStringList before = listingOf(".");
        const QString recordBefore = contentOf(record);
        m_server->on("/new", answer);

        const auto task = createTask(fileName);
        QSignalSpy ends(task.get(), &Task::finished);
        task->start();
        if (abortAt.startsWith('/') || abortAt == "list") {
            QTRY_COMPARE(m_server->hits("/new"), 1);
            QCOMPARE(listingOf("."), before); // the launcher may be killed now
            QCOMPARE(contentOf(record), recordBefore);
        }
        if (abortAt == "list")
            m_list.reset();
        else if (abortAt != "-")
            QVERIFY(task->abort());
        QTRY_COMPARE(ends.count(), 1);
        QVERIFY(!task->wasSuccessful());
        QCOMPARE(task->wasAborted(), abortAt != "-");
        QFETCH(const QString, reason);
        QVERIFY2(task->failReason().contains(reason), qPrintable(task->failReason()));
        QCOMPARE(listingOf("."), before);
        QCOMPARE(contentOf(record), recordBefore);
    }

    void leavesBlockedFilesToThePlayer()
    {
        const auto project = std::make_shared<ModPlatform::IndexedPack>();
        project->name = "Deep Mining";
        project->websiteUrl = "https://example.org/deep-mining";
        ModPlatform::IndexedVersion version;
        version.fileId = 7;
        version.fileName = "deep.jar";
        ResourceDownloadTask task(project, version, m_list.get(), true, "dependency");
        runToEnd(task);
        QCOMPARE(task.failReason(), "The author of Deep Mining has blocked third-party launchers. You can download it "
                                    "yourself:\nhttps://example.org/deep-mining/download/7");
        QCOMPARE(listingOf("mods"), QStringList());
    }

    void tellsWhatDoesNotFitOnTheDisk_data()
    {
        QTest::addColumn<QByteArray>("file");
        QTest::addColumn<QString>("reason");
        QTest::newRow("the file") << QByteArray("a large file") << "/mods/new.jar: File too large";
        QTest::newRow("its record") << QByteArray("new") << "/mods/.index: File too large";
    }
    void tellsWhatDoesNotFitOnTheDisk()
    {
        QFETCH(const QByteArray, file);
        install("old.jar");
        const QStringList before = files();
        m_newFile = file;
        m_server->on("/new", Answer(file));
        const auto task = createTask("new.jar");
        const FullDisk disk;
        runToEnd(*task);
        QFETCH(const QString, reason);
        QVERIFY2(task->failReason().endsWith(reason), qPrintable(task->failReason()));
        QCOMPARE(files(), before);
    }

    void doesNotReplaceAFolder()
    {
        install("old.jar");
        makeFiles("mods", {"new.jar/inside"});
        const QStringList before = files();
        const auto task = createTask("new.jar");
        runToEnd(*task);
        QVERIFY2(task->failReason().contains("/mods/new.jar: "), qPrintable(task->failReason()));
        QCOMPARE(files(), before);
    }

    /// As when the player has copied another file of the project there.
    void updatesEachOfSeveralFiles()
    {
        install("old.jar");
        FS::write("mods/older.jar", "older");
        runToEnd(*createTask("new.jar", true, "older.jar"));
        QCOMPARE(files(), QStringList({"new.jar: new", "old.jar: old", "lantern-lib.pw.toml: new.jar"}));
        runToEnd(*createTask("new.jar", true, "old.jar"));
        QCOMPARE(files(), QStringList({"new.jar: new", "lantern-lib.pw.toml: new.jar"}));
    }

    /// The other platform may have something else of the same name.
    void leavesTheProjectOfTheOtherPlatformAlone()
    {
        installFromCurseForge("old.jar");
        runToEnd(*createTask("new.jar"));
        const QStringList both{"new.jar: new", "old.jar: old", "lantern-lib-modrinth.pw.toml: new.jar",
                               "lantern-lib.pw.toml: old.jar"};
        QCOMPARE(files(), both);
        runToEnd(*createTask("new.jar"));
        QCOMPARE(files(), both);
    }

    void takesOverTheSameFileFromTheOtherPlatform()
    {
        installFromCurseForge("new.jar");
        runToEnd(*createTask("new.jar"));
        QCOMPARE(files(), QStringList({"new.jar: new", "lantern-lib.pw.toml: new.jar"}));
        QCOMPARE(getIndexForMod(m_list->indexDir(), QString("lantern-lib")).projectId, QVariant("LanternL"));
    }

    /// Such as the folder of the records.
    void removesNothingHidden()
    {
        install(".old");
        runToEnd(*createTask("new.jar"));
        QCOMPARE(files(), QStringList({"new.jar: new", "lantern-lib.pw.toml: new.jar"}));
        QCOMPARE(contentOf("mods/.old"), "old");
    }

    /// The linked file may belong to another instance.
    void doesNotWriteIntoALinkedFile()
    {
        install("new.jar");
        QVERIFY(QFile::rename("mods/new.jar", "theirs.jar") && QFile::link("../theirs.jar", "mods/new.jar"));
        runToEnd(*createTask("new.jar"));
        QCOMPARE(contentOf("theirs.jar"), "old");
        QCOMPARE(contentOf("mods/new.jar"), "new");
    }

    void isNoFinishedFileUntilItsEnd()
    {
        m_server->on("/new", Answer("ne").announcing(3));
        const auto task = createTask("new.jar");
        task->start();
        QTRY_COMPARE(files(), QStringList("lantern-lib.pw.toml: new.jar"));
        const auto list = makeList();
        settle(*list); // it forgets records whose files are gone
        QCOMPARE(list->size(), 1);
        QCOMPARE(list->at(0).status(), ResourceStatus::NOT_INSTALLED);
        QCOMPARE(list->at(0).internalId(), "new.jar");
        task->abort();
        QCOMPARE(files(), QStringList("lantern-lib.pw.toml: new.jar"));
    }

    void keepsTheOldVersionWithoutRecords()
    {
        install("old.jar");
        runToEnd(*createTask("new.jar", false));
        QCOMPARE(files(), QStringList({"new.jar: new", "old.jar: old", "lanterns of old.pw.toml: old.jar"}));
    }

    void takesTheSettingsOfAShaderPackAlong()
    {
        m_list = std::make_unique<ShaderPackFolderModel>(QDir("mods"), nullptr, true, true);
        m_newFile = archiveOf({{"shaders/final.fsh", "void main() {}"}});
        m_server->on("/new", Answer(m_newFile));
        install("old.zip", m_newFile);
        FS::write("mods/old.zip.txt", "settings");
        runToEnd(*createTask("new.zip"));
        const QString record = "lantern-lib.pw.toml";
        QCOMPARE(listingOf("mods"), QStringList({record, "new.zip", "new.zip.txt"}));
        QCOMPARE(contentOf("mods/new.zip.txt"), "settings");

        FS::write("mods/newer.zip.txt", "other settings");
        runToEnd(*createTask("newer.zip"));
        QCOMPARE(listingOf("mods"), QStringList({record, "new.zip.txt", "newer.zip", "newer.zip.txt"}));
        QCOMPARE(contentOf("mods/newer.zip.txt"), "other settings");
    }

    void tellsModrinthWhatForItIs()
    {
        runToEnd(*createTask("new.jar"));
        FakeGame game(m_data->path());
        game.m_version = "1.20.1";
        game.m_loaders = {ModPlatform::Quilt, ModPlatform::Fabric};
        m_list = makeList(&game);
        runToEnd(*createTask("new.jar"));
        m_list.reset();
        const QList<HttpRequest> requests = m_server->requests("/new");
        QCOMPARE(requests.size(), 2);
        QCOMPARE(requests[0].header("modrinth-download-meta"), "");
        QCOMPARE(requests[1].header("modrinth-download-meta"),
                 R"({"game_version":"1.20.1","loader":"quilt","reason":"standalone"})");
    }
};

QTEST_GUILESS_MAIN(tst_ResourceDownloadTask)
#include "tst_ResourceDownloadTask.moc"
