// SPDX-License-Identifier: GPL-3.0-or-later
#include "modpacks/FlameFileResolvingTask.h"

#include "core/Json.h"
#include "kit/HttpServer.h"
#include "kit/ModPlatforms.h"
#include "tasks/RunToEnd.h"

#include <QCryptographicHash>
#include <QTest>

using Flame::FileResolvingTask;
using ModPlatform::ResourceType;

// Runs the resolving task against a test server with prepared platform answers, and checks both
// the requests that arrive there and the manifest that comes out. init() sets up a fresh server, a
// test may then replace single answers, and after that it starts the task. The task asks
// /v1/mods/files about the files, /v1/mods about their projects and /v2/version_files about files
// without a download address.
class tst_FlameFileResolvingTask : public QObject
{
    Q_OBJECT

    TestServices m_app;
    std::unique_ptr<HttpServer> m_server;
    std::unique_ptr<ModPlatforms> m_platforms;

    // Each pair is the project id, then the file id. The map is keyed by file id, so a repeated
    // file id would replace the earlier entry.
    static Flame::Manifest manifestOf(const QList<std::pair<int, int>>& files)
    {
        Flame::Manifest manifest;
        for (const auto& [project, file] : files)
            manifest.files.insert(file, {.projectId = project, .fileId = file});
        return manifest;
    }

    /// A file without a download address.
    QJsonObject blockedFile(int id, const QString& name, int hashType = 1) const
    {
        // The same number picks the algorithm here and is sent as "algo" below, so label and
        // digest agree: 1 gives SHA-1, anything else MD5.
        const auto algorithm = hashType == 1 ? QCryptographicHash::Sha1 : QCryptographicHash::Md5;
        const QByteArray digest = QCryptographicHash::hash(m_platforms->files()[name], algorithm).toHex();
        return {{"id", id},
                {"modId", 900101},
                {"fileDate", "2024-01-01T08:30:00Z"},
                {"displayName", name},
                {"fileName", name},
                {"releaseType", 1},
                {"gameVersions", QJsonArray()},
                {"hashes", QJsonArray{QJsonObject{{"value", QString(digest)}, {"algo", hashType}}}}};
    }

    void answerFiles(const QJsonArray& files)
    {
        // The answer is the same whatever ids are asked for, so its ids have to match those in the
        // test's manifest.
        m_server->on("/v1/mods/files", Answer(Json::toText({{"data", files}})));
    }

private slots:
    void init()
    {
        m_server = std::make_unique<HttpServer>();
        m_platforms = std::make_unique<ModPlatforms>(*m_server);
        m_platforms->serve(m_app);
        // m_app outlives the single test, unlike the server, so a value set by an earlier row
        // would otherwise still apply.
        m_app.settings()->reset("FallbackMRBlockedMods");
    }

    void findsOutWhatTheFilesAre()
    {
        // Two files of one project, one that is not shared, and a resource pack.
        FileResolvingTask task(
            manifestOf({{900108, 90010802}, {900108, 90010801}, {900106, 90010601}, {900201, 90020101}}));
        runToEnd(task);
        QVERIFY2(task.wasSuccessful(), qPrintable(task.failReason()));
        // Ids are sent as text in ascending order of file id, not as given: 90010802 came first
        // above and is third here.
        QCOMPARE(m_server->lastRequest("/v1/mods/files").body,
                 R"({"fileIds":["90010601","90010801","90010802","90020101"]})");
        // One project id is sent per file, in the order of the files, so 900108 appears twice.
        QCOMPARE(m_server->lastRequest("/v1/mods").body, R"({"modIds":["900106","900108","900108","900201"]})");

        const auto files = task.resolvedManifest().files;
        const Flame::ManifestFile& stones = files[90010801];
        QCOMPARE(stones.version.fileName, "rune-stones-1.0.jar");
        QCOMPARE(stones.pack.name, "Rune Stones");
        QCOMPARE(stones.resourceType, ResourceType::Mod);
        QVERIFY(!FileResolvingTask::isBlocked(stones));

        const Flame::ManifestFile& secondStones = files[90010802];
        QVERIFY(FileResolvingTask::isBlocked(secondStones));
        QCOMPARE(secondStones.pack.websiteUrl, stones.pack.websiteUrl);
        QVERIFY(!secondStones.pack.projectId.isValid()); // only the first file gets the metadata of the project

        QVERIFY(FileResolvingTask::isBlocked(files[90010601]));
        // A resource pack is not recognised as such, which is no failure: it stays Unknown and
        // gets the folder "mods".
        QCOMPARE(files[90020101].resourceType, ResourceType::Unknown);
        QCOMPARE(files[90020101].targetFolder, "mods");
    }

    void hasNothingToAskForAnEmptyPack()
    {
        FileResolvingTask task(Flame::Manifest{});
        runToEnd(task);
        QVERIFY(task.wasSuccessful());
        QVERIFY(m_server->requests().isEmpty());
    }

    void findsBlockedFilesOnModrinth_data()
    {
        QTest::addColumn<bool>("isWanted");
        QTest::newRow("") << true;
        QTest::newRow("not wanted") << false;
    }
    /// Modrinth's version with this file also has a file for other loaders.
    void findsBlockedFilesOnModrinth()
    {
        QFETCH(const bool, isWanted);
        m_app.settings()->set("FallbackMRBlockedMods", isWanted);
        answerFiles({blockedFile(1, "lantern-lib-forge-2.0.0.jar"), blockedFile(2, "rune-stones-1.1.jar"),
                     blockedFile(3, "lantern-lib-fabric-2.0.0.jar", 2)});
        FileResolvingTask task(manifestOf({{900101, 1}, {900101, 2}, {900101, 3}}));
        runToEnd(task);
        QVERIFY(task.wasSuccessful());
        const auto files = task.resolvedManifest().files;
        // The expected name also shows that the right file of the version was picked. Without the
        // fallback the address is empty, and so is the file name taken from it.
        QCOMPARE(QUrl(files[1].version.downloadUrl).fileName(), isWanted ? "lantern-lib-forge-2.0.0.jar" : "");
        QVERIFY(FileResolvingTask::isBlocked(files[2]));
        QVERIFY(FileResolvingTask::isBlocked(files[3])); // has no digest that Modrinth supports
        // The setting does not spare the request: it is sent once in both rows, for all blocked
        // files together.
        QCOMPARE(m_server->hits("/v2/version_files"), 1);
    }

    void knowsWorlds()
    {
        const auto project = [](int id, const QJsonValue& classId) {
            return QJsonObject{{"id", id}, {"name", "N"}, {"slug", "n"}, {"classId", classId}};
        };
        // The projects are answered in the opposite order to the files, and the first has a null
        // class. The world is still found, so projects are matched by id, and class 17 means a
        // world.
        m_server->on("/v1/mods",
                     Answer(Json::toText({{"data", QJsonArray{project(900201, {}), project(900106, 17)}}})));
        FileResolvingTask task(manifestOf({{900201, 90020101}, {900106, 90010601}}));
        runToEnd(task);
        const Flame::ManifestFile world = task.resolvedManifest().files[90010601];
        QCOMPARE(world.resourceType, ResourceType::WorldSave);
        QCOMPARE(world.targetFolder, "saves");
    }

    void copesWithFaults_data()
    {
        QTest::addColumn<QByteArray>("path");
        QTest::addColumn<Answer>("answer");
        QTest::addColumn<QString>("reason");
        const QString error = "api.curseforge.com reported an error (HTTP 404).";
        QTest::newRow("no files") << QByteArray("/v1/mods/files") << Answer(404) << error;
        QTest::newRow("no list of files")
            << QByteArray("/v1/mods/files") << Answer(R"({"data": {}})") << "Invalid data returned from the API.";
        // Modrinth is only a fallback, so its failure leaves the reason empty and the task
        // successful, while an HTTP error from either CurseForge request ends it.
        QTest::newRow("no Modrinth") << QByteArray("/v2/version_files") << Answer(404) << "";
        QTest::newRow("no projects") << QByteArray("/v1/mods") << Answer(404) << error;
        QTest::newRow("unreadable projects") << QByteArray("/v1/mods") << Answer("<html>") << "";
    }
    void copesWithFaults()
    {
        QFETCH(const QByteArray, path);
        QFETCH(const Answer, answer);
        m_server->on(path, answer);
        // This file is blocked, so the task also gets as far as asking Modrinth, which the "no
        // Modrinth" row needs.
        FileResolvingTask task(manifestOf({{900106, 90010601}}));
        runToEnd(task);
        QTEST(task.failReason(), "reason");
        QCOMPARE(task.wasSuccessful(), task.failReason().isEmpty());
        // Exactly one hit shows that the faulty answer was really fetched and that the task did
        // not try again.
        QCOMPARE(m_server->hits(path), 1);
    }

    void canBeAbortedAndLetGo()
    {
        m_server->holdBack("/v1/mods");
        {
            FileResolvingTask task(manifestOf({{900106, 90010601}}));
            task.start();
            // Waiting for the hit makes sure that the abort comes while the project request is
            // still unanswered.
            QTRY_COMPARE(m_server->hits("/v1/mods"), 1);
            QVERIFY(task.abort());
            QVERIFY(task.wasAborted());
            // An aborted task can be started again and sends its requests anew. This second run is
            // still waiting when the scope ends and destroys the task.
            task.start();
            QTRY_COMPARE(m_server->hits("/v1/mods"), 2);
        }
        // The held answers are let go only now, and events run once more, so a late reply that
        // still reached for the destroyed task would show up here.
        m_server->release();
        QTest::qWait(0);
    }
};

QTEST_GUILESS_MAIN(tst_FlameFileResolvingTask)
#include "tst_FlameFileResolvingTask.moc"
