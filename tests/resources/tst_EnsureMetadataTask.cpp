// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/EnsureMetadataTask.h"

#include "core/FileSystem.h"
#include "kit/FullDisk.h"
#include "kit/HttpServer.h"
#include "kit/JsonText.h"
#include "kit/ModPlatforms.h"
#include "kit/Settle.h"
#include "kit/TestServices.h"
#include "modplatform/Hashing.h"
#include "modplatform/ResourceRecords.h"
#include "resources/ModFolderModel.h"
#include "tasks/ConcurrentTask.h"
#include "tasks/RunToEnd.h"

#include <QJsonArray>

using ModPlatform::ResourceProvider;

// Checks how mod files are matched with projects on Modrinth and CurseForge, both played by a
// local HTTP server, and how the result is recorded on disk. add() writes a file and keeps its
// Resource in m_mods, createTask() hands these resources to a task, and lookUp() runs first the
// hashing task and then the task itself. Signals arrive as texts in m_reports, while records
// appear as .pw.toml files in m_index. Tests that must step in between hashing and lookup run the
// two parts by hand.
class tst_EnsureMetadataTask : public QObject
{
    Q_OBJECT

    TestServices m_app;
    std::unique_ptr<HttpServer> m_server;
    std::unique_ptr<ModPlatforms> m_platforms;
    std::unique_ptr<QTemporaryDir> m_folder;
    // Folder for the records inside m_folder. init() just sets the path and does not create the
    // folder.
    QDir m_index;
    // Owns the resources, sorted by file name. Tasks get plain pointers, so erasing an entry
    // destroys a resource that a task may still be working on; some tests do this on purpose.
    std::map<QString, std::unique_ptr<Resource>> m_mods;
    // Holds an id for a file that was found, "no " and the id for one that was not, and finally
    // "done", "aborted" or the reason of the failure.
    QStringList m_reports;

    Resource* add(const QString& name, const QByteArray& content)
    {
        FS::write(m_folder->filePath(name), content);
        auto mod = std::make_unique<Resource>(QFileInfo(m_folder->filePath(name)));
        mod->setStatus(ResourceStatus::NO_METADATA);
        // Adding a name again destroys the earlier Resource, so pointers returned for it before
        // must not be used any more.
        return (m_mods[name] = std::move(mod)).get();
    }
    // Takes the content that the platforms hold under this name, so that a lookup by hash can find
    // the file.
    Resource* add(const QString& name) { return add(name, m_platforms->files().value(name)); }

    std::unique_ptr<EnsureMetadataTask> createTask(ResourceProvider provider)
    {
        QList<Resource*> mods;
        for (const auto& [name, mod] : m_mods)
            mods.append(mod.get());
        auto task = std::make_unique<EnsureMetadataTask>(mods, m_index, provider);
        // This also empties m_reports, so reports of an earlier task have to be checked before the
        // next one is created.
        listenTo(*task);
        return task;
    }

    void listenTo(EnsureMetadataTask& task)
    {
        m_reports.clear();
        const auto note = [this](const QString& what) { m_reports.append(what); };
        connect(&task, &EnsureMetadataTask::metadataReady, this, [note](Resource* mod) { note(mod->internalId()); });
        connect(&task, &EnsureMetadataTask::metadataFailed, this,
                [note](Resource* mod) { note("no " + mod->internalId()); });
        connect(&task, &Task::succeeded, this, [note] { note("done"); });
        // The signal carries the reason as its text, which becomes the report without any
        // addition.
        connect(&task, &Task::failed, this, note);
        connect(&task, &Task::aborted, this, [note] { note("aborted"); });
    }

    /// Returns the task's reports, sorted.
    QStringList lookUp(ResourceProvider provider)
    {
        const auto task = createTask(provider);
        // The lookup needs the hashes, so hashing has to be finished before the task starts.
        runToEnd(*task->getHashingTask());
        if (!task->getHashingTask()->wasSuccessful())
            return {"not hashed"};
        runToEnd(*task);
        // Sorting makes the result independent of the order of the answers. "done" therefore
        // stands between "copper-..." and "no ...", not at the end.
        m_reports.sort();
        return m_reports;
    }

private slots:
    void initTestCase() { m_app.settings()->set("NumberOfConcurrentTasks", 4); }

    void init()
    {
        // A new server for each test drops the answers and the hit counts that the last one left
        // behind.
        m_server = std::make_unique<HttpServer>();
        m_platforms = std::make_unique<ModPlatforms>(*m_server);
        m_platforms->serve(m_app);
        m_folder = std::make_unique<QTemporaryDir>();
        m_index = QDir(m_folder->filePath(".index"));
        m_mods.clear();
    }

    void letsAListShowWhereModsComeFrom()
    {
        for (const char* name : {"cave-echoes-0.9.jar", "copper-lanterns-1.4.0+fabric.jar", "deep-mining-5.0.jar",
                                 "fabric-api-0.92.2.jar", "lantern-lib-fabric-2.1.0.jar"})
            FS::write(m_folder->filePath(name), m_platforms->files()[name]);
        ModFolderModel list(m_folder->path(), nullptr, true, true);
        settle(list);
        QList<Resource*> unknown = list.allResources();
        for (const auto provider : {ResourceProvider::Modrinth, ResourceProvider::CurseForge}) {
            // The task takes the whole list and leaves an empty one, which then collects the
            // failures. What Modrinth does not know is thus what CurseForge is asked for in the
            // second round.
            EnsureMetadataTask task(std::exchange(unknown, {}), list.indexDir(), provider);
            connect(&task, &EnsureMetadataTask::metadataFailed, this, [&](Resource* mod) { unknown.append(mod); });
            runToEnd(*task.getHashingTask());
            runToEnd(task);
        }
        QVERIFY(unknown.isEmpty());

        // A second model has to read the records from disk, so the rows show what was really saved
        // and not what the first model has in memory.
        ModFolderModel newList(m_folder->path(), nullptr, true, true);
        settle(newList);
        QStringList rows;
        for (int row = 0; row < newList.size(); ++row) {
            QStringList cells;
            for (const int column : {2, 5, 7, 8, 11, 12}) // name, provider, side, loaders, requires, required by
                cells.append(newList.index(row, column).data().toString());
            rows.append(cells.join(" | "));
        }
        rows.sort();
        // The last two numbers must agree over all rows: 1 + 2 mods are required, and 2 + 1 are
        // required by others. Deep Mining is the one found in the second round.
        QCOMPARE(rows, QStringList({"Cave Echoes | Modrinth | client | fabric | 1 | 0",
                                    "Copper Lanterns | Modrinth | both | quilt, fabric | 2 | 0",
                                    "Deep Mining | CurseForge | both | forge | 0 | 0",
                                    "Fabric API | Modrinth | both | fabric | 0 | 2",
                                    "Lantern Library | Modrinth | both | neoforge, forge, quilt, fabric | 0 | 1"}));
    }

    void findsFilesByTheirContent_data()
    {
        QTest::addColumn<ResourceProvider>("provider");
        QTest::newRow("CurseForge") << ResourceProvider::CurseForge;
        QTest::newRow("Modrinth") << ResourceProvider::Modrinth;
    }
    void findsFilesByTheirContent()
    {
        QFETCH(const ResourceProvider, provider);
        const Resource* lanterns = add("copper-lanterns-1.4.0+fabric.jar");
        // Neither the other name nor the suffix may matter, since the content decides. The record
        // is later found as renamed.jar, without ".disabled".
        add("renamed.jar.disabled", m_platforms->files()["torch-rain-0.3.jar"]);
        add("my-own.jar", "Nobody else has this.");
        add("unreadable.jar", "It is gone when it is its turn.");
        // The resource already exists, so the file is missing just when it is to be hashed. This
        // must fail for the one file and not for the whole task.
        QFile::remove(m_folder->filePath("unreadable.jar"));
        QCOMPARE(lookUp(provider), QStringList({"copper-lanterns-1.4.0+fabric.jar", "done", "no my-own.jar",
                                                "no unreadable.jar", "renamed.jar.disabled"}));

        QCOMPARE(m_index.entryList(QDir::Files), QStringList({"copper-lanterns.pw.toml", "torch-rain.pw.toml"}));
        QCOMPARE(ResourceRecords(m_index).find("renamed.jar").slug, "torch-rain");
        QCOMPARE(lanterns->status(), ResourceStatus::INSTALLED);
        QCOMPARE(lanterns->metadata()->provider, provider);
        QCOMPARE(lanterns->metadata()->name, "Copper Lanterns");

        m_mods.erase("my-own.jar");
        m_mods.erase("unreadable.jar");
        m_mods.erase("renamed.jar.disabled");
        // The platforms now know no file at all, so success for the one remaining mod can only
        // come from the metadata it already has.
        m_server->on("/v1/fingerprints", Answer("{}"));
        m_server->on("/v2/version_files", Answer("{}"));
        QCOMPARE(lookUp(provider), QStringList({"copper-lanterns-1.4.0+fabric.jar", "done"}));
    }

    void recordsTheRightOneOfSeveralFiles()
    {
        const Resource* mod = add("lantern-lib-forge-2.1.0.jar");
        QCOMPARE(lookUp(ResourceProvider::Modrinth), QStringList({"done", "lantern-lib-forge-2.1.0.jar"}));
        // The version found by the hash has more than one file. Hash and address must both belong
        // to the file on disk and not to another one of that version.
        QCOMPARE(mod->metadata()->hash, Hashing::hash(mod->fileInfo().filePath(), Hashing::Algorithm::Sha512));
        QVERIFY(mod->metadata()->url.path().endsWith("/lantern-lib-forge-2.1.0.jar"));
    }

    void movesFilesToTheOtherPlatform_data()
    {
        QTest::addColumn<QString>("oldName");
        QTest::addColumn<QStringList>("records");
        QTest::newRow("another name") << "called-otherwise"
                                      << QStringList{"copper-lanterns.pw.toml", "torch-rain.pw.toml"};
        QTest::newRow("the name of another project")
            << "torch-rain" << QStringList{"copper-lanterns.pw.toml", "torch-rain-curseforge.pw.toml"};
    }
    void movesFilesToTheOtherPlatform()
    {
        QFETCH(const QString, oldName);
        QFETCH(const QStringList, records);
        Resource* lanterns = add("copper-lanterns-1.4.0+fabric.jar");
        lookUp(ResourceProvider::Modrinth);
        // Gives the Modrinth record a name that does not follow from its project. In the second
        // row this is the name that the record of torch-rain would get.
        QFile::rename(m_index.filePath("copper-lanterns.pw.toml"), m_index.filePath(oldName + ".pw.toml"));
        // The resource must know its record under the new name, or the move could not replace it.
        lanterns->setMetadata(ResourceRecords(m_index).find(lanterns->internalId()));

        // Takes lanterns, the single entry so far, out of the map without destroying it, so the
        // pointer stays good. torch-rain is then looked up alone, while the old record still
        // occupies its name.
        auto entry = m_mods.extract(m_mods.begin());
        add("torch-rain-0.3.jar");
        lookUp(ResourceProvider::CurseForge);
        m_mods.insert(std::move(entry));
        // Now lanterns moves too: its old record goes and copper-lanterns.pw.toml takes its place.
        // In the second row torch-rain has had to take the name torch-rain-curseforge and keeps
        // it.
        lookUp(ResourceProvider::CurseForge);
        QCOMPARE(lanterns->provider(), "CurseForge");
        QCOMPARE(m_index.entryList(QDir::Files), records);
    }

    void givesEachVersionOfAProjectItsRecord_data() { findsFilesByTheirContent_data(); }
    void givesEachVersionOfAProjectItsRecord()
    {
        QFETCH(const ResourceProvider, provider);
        const QStringList files = {"copper-lanterns-1.4.0+fabric.jar", "copper-lanterns-2.0.0+fabric.jar"};
        for (const QString& file : files)
            add(file);
        // Both files belong to one project and would get the same record name, so one record could
        // overwrite the other. The loop below checks that each file finds its own.
        QCOMPARE(lookUp(provider), files + QStringList("done"));
        for (const QString& file : files)
            QCOMPARE(ResourceRecords(m_index).find(file).fileId, m_mods[file]->metadata()->fileId);
    }

    void takesOneOfSeveralProjectsWithAFile()
    {
        const Resource* lanterns = add("copper-lanterns-1.4.0+fabric.jar");
        lookUp(ResourceProvider::CurseForge);
        // Both ids are copied before the next add(), which destroys the resource that lanterns
        // points to.
        const QJsonValue rightId = lanterns->metadata()->projectId.toInt();
        const QJsonValue fileId = lanterns->metadata()->fileId.toInt();
        add("copper-lanterns-1.4.0+fabric.jar");
        // Without this record and with a new Resource, the second lookup has to rely on the answer
        // made up below.
        QFile::remove(m_index.filePath("copper-lanterns.pw.toml"));
        const QString path = m_folder->filePath("copper-lanterns-1.4.0+fabric.jar");
        const auto fingerprint = Hashing::hash(path, Hashing::Algorithm::Murmur2).toLongLong();
        QJsonArray matches;
        // Both matches have the same file id and fingerprint and differ just in the project: first
        // the right one, then 900103. One file must still end up with one record.
        for (const QJsonValue& project : {rightId, QJsonValue(900103)})
            matches.append(QJsonObject{{"file", QJsonObject{{"id", fileId},
                                                            {"modId", project},
                                                            {"fileFingerprint", fingerprint},
                                                            {"fileName", "x.jar"},
                                                            {"displayName", "x"},
                                                            {"fileDate", ""},
                                                            {"releaseType", 1},
                                                            {"gameVersions", QJsonArray()},
                                                            {"downloadUrl", ""}}}});
        const QJsonObject answer{{"data", QJsonObject{{"exactMatches", matches}}}};
        m_server->on("/v1/fingerprints", Answer(QJsonDocument(answer).toJson()));
        lookUp(ResourceProvider::CurseForge);
        QCOMPARE(m_index.entryList(QDir::Files), QStringList("copper-lanterns.pw.toml"));
    }

    void reportsEachFileWhateverFails_data()
    {
        QTest::addColumn<ResourceProvider>("provider");
        QTest::addColumn<QByteArray>("path");
        QTest::addColumn<Answer>("answer");
        QTest::addColumn<QString>("end");
        const Answer error(502, "<html>Bad gateway</html>");
        // Announces ten bytes, sends one and closes the connection, so the answer ends too early.
        const Answer brokenOff = Answer("{").announcing(10).thenClose();
        const Answer page("<html>Please sign in to this network</html>");
        const QString unreadable = " sent an answer that cannot be read.";
        using enum ResourceProvider;
        // When the request for versions fails, the files count as not found and the task still
        // ends with "done". An answer that arrives but is not JSON fails the task, as the next two
        // rows show.
        QTest::newRow("no versions, CurseForge") << CurseForge << QByteArray("/v1/fingerprints") << brokenOff << "done";
        QTest::newRow("no versions, Modrinth") << Modrinth << QByteArray("/v2/version_files") << error << "done";
        QTest::newRow("unreadable versions, CurseForge")
            << CurseForge << QByteArray("/v1/fingerprints") << page << "api.curseforge.com" + unreadable;
        QTest::newRow("unreadable versions, Modrinth")
            << Modrinth << QByteArray("/v2/version_files") << page << "api.modrinth.com" + unreadable;
        QTest::newRow("no projects, CurseForge")
            << CurseForge << QByteArray("/v1/mods") << error << "api.curseforge.com reported an error (HTTP 502).";
        QTest::newRow("no projects, Modrinth")
            << Modrinth << QByteArray("/v2/projects") << brokenOff << "api.modrinth.com broke off its answer.";
        // Valid JSON with useless entries is no failure of the task; the files are just reported
        // as not found.
        QTest::newRow("strange projects") << Modrinth << QByteArray("/v2/projects") << Answer("[1, {}]") << "done";
    }
    void reportsEachFileWhateverFails()
    {
        QFETCH(const ResourceProvider, provider);
        QFETCH(const QByteArray, path);
        QFETCH(const Answer, answer);
        QFETCH(const QString, end);
        Resource* lanterns = add("copper-lanterns-1.4.0+fabric.jar");
        add("torch-rain-0.3.jar");
        const auto other =
            provider == ResourceProvider::Modrinth ? ResourceProvider::CurseForge : ResourceProvider::Modrinth;
        // Both mods first get records from the other platform, so the test can tell whether a
        // failed move leaves these as they were.
        lookUp(other);
        const QByteArray record = FS::read(m_index.filePath("copper-lanterns.pw.toml"));

        m_server->on(path, answer);
        QStringList expected{end, "no copper-lanterns-1.4.0+fabric.jar", "no torch-rain-0.3.jar"};
        // lookUp() sorts its reports, and the place of the end depends on its text, so the
        // expected list is sorted in the same way.
        expected.sort();
        QCOMPARE(lookUp(provider), expected);
        QCOMPARE(lanterns->metadata()->provider, other);
        // Compares the bytes of the record, so even rewriting it with other content during the
        // failed lookup would be noticed.
        QCOMPARE(FS::read(m_index.filePath("copper-lanterns.pw.toml")), record);
    }

    void asksForManyProjectsInPortions()
    {
        const QJsonObject version = jsonObject(R"({'id': '1', 'name': '1', 'version_number': '1', 'date_published': '',
            'version_type': 'release', 'loaders': [], 'game_versions': ['1.21']})");
        QHash<QString, Resource*> mods;
        QJsonObject versions;
        for (int i = 0; i < 250; ++i) {
            const QString id = QString("Proj%1").arg(i, 4, 10, QChar('0'));
            // The id also serves as the hash under which the task knows the file. It returns as
            // "sha512" in the made-up version, so the real content "x" does not matter.
            mods.insert(id, add(id + ".jar", "x"));
            const QJsonObject file = with(jsonObject("{'url': 'x', 'filename': 'x', 'primary': true}"),
                                          {{"hashes", QJsonObject{{"sha512", id}}}});
            versions[id] = with(version, {{"project_id", id}, {"files", QJsonArray{file}}});
        }
        m_server->answerBelow("/v2/", [&versions](const HttpRequest& request) {
            // Forces the task to split its request. An id takes at least 15 bytes with its quotes
            // sent as %22 and a comma, so 250 ids need 3750 bytes and would get error 414.
            if (request.target.size() > 3500)
                return Answer(414);
            // The request for versions has no ids in its address and gets all 250 versions at
            // once.
            if (!request.target.contains("?ids="))
                return Answer(QJsonDocument(versions).toJson());
            QJsonArray projects;
            // Ids such as Proj0007 contain no equals sign, so the part after the last one is the
            // complete list.
            const QByteArray ids = QByteArray::fromPercentEncoding(request.target.split('=').last());
            for (const QJsonValue id : QJsonDocument::fromJson(ids).array())
                projects.append(QJsonObject{{"id", id}, {"title", id}, {"slug", id}});
            return Answer(QJsonDocument(projects).toJson());
        });
        EnsureMetadataTask task(mods, m_index, ResourceProvider::Modrinth);
        runToEnd(task);
        // One lost or refused portion would leave fewer than 250 records.
        QCOMPARE(m_index.entryList(QDir::Files).size(), 250);
    }

    void takesNoOldRecordForANewOne()
    {
        add("lanterns.jar", m_platforms->files()["copper-lanterns-1.4.0+fabric.jar"]);
        lookUp(ResourceProvider::Modrinth);
        // The file keeps its name but has another version as its content, while the record of the
        // old version is still on disk under that name.
        const Resource* mod = add("lanterns.jar", m_platforms->files()["copper-lanterns-2.0.0+fabric.jar"]);
        const auto task = createTask(ResourceProvider::Modrinth);
        runToEnd(*task->getHashingTask());
        // Starts after hashing and lasts to the end of the test, so the files are in place and the
        // new record is what cannot be written.
        const FullDisk fullDisk;
        runToEnd(*task);
        QCOMPARE(m_reports, QStringList({"no lanterns.jar", "done"}));
        QCOMPARE(task->warnings(), QStringList("Could not write into " + m_index.path() + ": File too large"));
        // The old record would still be found by the file name, but it describes version 1.4.0 and
        // must not be given to the new file.
        QVERIFY(!mod->metadata());
    }

    void skipsResourcesThatGoMeanwhile()
    {
        add("copper-lanterns-1.4.0+fabric.jar");
        add("torch-rain-0.3.jar");
        add("guide-book-3.1.jar");
        const auto task = createTask(ResourceProvider::CurseForge);
        runToEnd(*task->getHashingTask());
        // One resource goes between hashing and the start, the other when the task is about to
        // send a request. Neither may be touched or reported afterwards.
        m_mods.erase("guide-book-3.1.jar");
        connect(task.get(), &Task::status, this, [this](const QString& status) {
            if (status.startsWith("Requesting"))
                m_mods.erase("torch-rain-0.3.jar");
        });
        runToEnd(*task);
        QCOMPARE(m_reports, QStringList({"copper-lanterns-1.4.0+fabric.jar", "done"}));
    }

    void bringsNoDeletedInstanceBack()
    {
        add("copper-lanterns-1.4.0+fabric.jar");
        const auto task = createTask(ResourceProvider::Modrinth);
        runToEnd(*task->getHashingTask());
        // The records would go into a folder below this one. Creating that with its parents would
        // bring the removed folder back, which the last check rules out.
        QVERIFY(m_folder->remove());
        runToEnd(*task);
        QCOMPARE(m_reports, QStringList({"no copper-lanterns-1.4.0+fabric.jar", "done"}));
        QVERIFY(!QFile::exists(m_folder->path()));
    }

    void endsWhenItIsAborted()
    {
        add("copper-lanterns-1.4.0+fabric.jar");
        add("torch-rain-0.3.jar");
        m_server->on("/v2/projects", Answer::never());
        const auto task = createTask(ResourceProvider::Modrinth);
        runToEnd(*task->getHashingTask());
        task->start();
        // Waits until the request has reached the server, so that abort() meets a task with an
        // answer outstanding. That answer does not come.
        QTRY_COMPARE(m_server->hits("/v2/projects"), 1);
        QVERIFY(task->abort());
        QCOMPARE(m_reports, QStringList("aborted"));

        // A listener aborts the task when the first file is reported.
        m_server->on("/v2/version_files", Answer("{}"));
        const auto other = createTask(ResourceProvider::Modrinth);
        connect(other.get(), &EnsureMetadataTask::metadataFailed, other.get(), &Task::abort);
        runToEnd(*other->getHashingTask());
        runToEnd(*other);
        // There are two mods, but just one is reported before "aborted": after the abort in the
        // listener, the second must not follow.
        QCOMPARE(m_reports.size(), 2);
        QCOMPARE(m_reports.last(), "aborted");

        // Aborted before the request is sent.
        const auto third = createTask(ResourceProvider::CurseForge);
        connect(third.get(), &Task::status, third.get(), [&](const QString& status) {
            if (status.startsWith("Requesting"))
                third->abort();
        });
        runToEnd(*third->getHashingTask());
        runToEnd(*third);
        QCOMPARE(m_reports, QStringList("aborted"));
        lookUp(ResourceProvider::CurseForge);
        // The lookup just above sends one such request itself, so a count of 1 proves that the
        // aborted task sent none.
        QCOMPARE(m_server->hits("/v1/fingerprints"), 1);
    }

    void takesHashesThatAreKnown()
    {
        QDir(m_folder->path()).mkdir("folder");
        Resource folder(QFileInfo(m_folder->filePath("folder")));
        Resource missing(QFileInfo(m_folder->filePath("missing.jar")));
        // This constructor takes resources by their hash, so there is nothing to hash and no
        // hashing task. The folder is reported as ready, whereas the missing file fails although
        // it comes with a hash.
        EnsureMetadataTask task({{"1", &folder}, {"2", &missing}}, m_index, ResourceProvider::CurseForge);
        listenTo(task);
        QVERIFY(!task.getHashingTask());
        runToEnd(task);
        m_reports.sort();
        QCOMPARE(m_reports, QStringList({"done", "folder", "no missing.jar"}));
    }
};

QTEST_GUILESS_MAIN(tst_EnsureMetadataTask)
#include "tst_EnsureMetadataTask.moc"
