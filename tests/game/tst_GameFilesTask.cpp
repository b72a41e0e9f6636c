// SPDX-License-Identifier: GPL-3.0-or-later
#include "game/GameFilesTask.h"

#include "core/FileSystem.h"
#include "instances/InstanceQuestions.h"
#include "kit/HttpServer.h"
#include "kit/JsonText.h"
#include "kit/MetadataTree.h"
#include "kit/TestArchive.h"
#include "kit/TestGame.h"
#include "tasks/RunToEnd.h"

#include <QTest>

namespace {

// Agrees to downloads that an instance's own files ask for. Tests that install no such object run
// with nobody to ask, which has to count as a refusal.
class Trust : public InstanceQuestions
{
public:
    bool askIfShouldFetchForeignFiles() override { return true; }
};

} // namespace

/// Tests the last step of an import, which gets nothing but the folder of a complete instance.
class tst_GameFilesTask : public QObject
{
    Q_OBJECT

private slots:
    // The task reads the instance from its folder, so the component list is saved and the game
    // reopened before any test starts.
    void init()
    {
        m_server = std::make_unique<HttpServer>();
        m_game = std::make_unique<TestGame>();
        // These two bytes are the size that versionFile() states for the asset index.
        m_server->on("/index", Answer("{}"));
        // Each archive holds an entry named after its jar, so a downloaded file can be told from
        // the others by its content. The "own" jar is requested only through the patch of
        // asksBeforeItFollowsAStranger().
        for (const char* name : {"game", "native", "own"})
            m_server->on(jarPath(name), Answer(archiveOf({{name}})));

        MetadataTree tree;
        tree.add("net.minecraft", "1.0", versionFile());
        m_game->set("MetaURLOverride", tree.serve(*m_server).toString());
        m_game->components().setComponentVersion("net.minecraft", "1.0", true);
        m_game->components().saveNow();
        m_game->reopen();
    }

    void cleanup()
    {
        // This object is global and would otherwise go on agreeing in the next test.
        InstanceQuestions::setCurrent(nullptr);
        m_game.reset();
        m_server.reset();
    }

    // The jars come from the test server's address, yet nobody has to agree: they are named by the
    // metadata and not by a file of the instance.
    void fetchesWhatIsForThisMachine()
    {
        const auto task = makeTask();
        runToEnd(*task);
        QVERIFY2(task->wasSuccessful(), qPrintable(task->failReason()));
        QCOMPARE(FS::read("libraries" + jarPath("native")), archiveOf({{"native"}}));
        QVERIFY(QFile::exists("assets/indexes/1.json"));
    }

    // One path for each kind of file: the metadata index, a version's metadata, a jar and the
    // asset index.
    void endsWithoutWhatCannotBeHad_data()
    {
        QTest::addColumn<QByteArray>("path");
        for (const char* path : {"/meta/index.json", "/meta/net.minecraft/1.0.json", "/x/game/1/game-1.jar", "/index"})
            QTest::newRow(path) << QByteArray(path);
    }
    void endsWithoutWhatCannotBeHad()
    {
        QFETCH(QByteArray, path);
        // The failing run comes first. It can't store the file, so the second run has to request
        // it again.
        m_server->on(path, Answer(404));
        const auto failing = makeTask();
        runToEnd(*failing);
        QVERIFY2(failing->failReason().startsWith("Could not download game files: "),
                 qPrintable(failing->failReason()));

        // This answer leaves the request open, so the task is still waiting for the file when it
        // is aborted.
        m_server->on(path, Answer::never());
        const auto skipped = makeTask();
        skipped->start();
        // The failing run has already added to this count. One more hit shows that the new task
        // has reached the path in question.
        const int hits = m_server->hits(path);
        QTRY_COMPARE(m_server->hits(path), hits + 1);
        QVERIFY(skipped->abort());
        QTRY_VERIFY(skipped->isFinished());
        // Skipping the download isn't a failure, since missing files can be fetched at a later
        // launch.
        QVERIFY2(skipped->wasSuccessful(), qPrintable(skipped->failReason()));
        QCOMPARE(QDir(m_game->instance().instanceRoot()).entryList(QDir::Files),
                 QStringList({"bwr-pack.json", "instance.cfg"}));
    }

    // URL is replaced with the server's address once the server runs. The last row changes the
    // game without naming a download, so it must not raise the question.
    void asksBeforeItFollowsAStranger_data()
    {
        QTest::addColumn<QByteArray>("file");
        QTest::addColumn<bool>("asks");
        const QByteArray jar = "{'name': 'x:own:1', 'url': 'URL'}";
        QTest::newRow("library") << "{'libraries': [" + jar + "]}" << true;
        QTest::newRow("game") << "{'mainJar': " + jar + "}" << true;
        QTest::newRow("agent") << "{'+agents': [" + jar + "]}" << true;
        QTest::newRow("nothing") << QByteArray("{'+traits': ['x']}") << false;
    }
    void asksBeforeItFollowsAStranger()
    {
        QFETCH(QByteArray, file);
        QFETCH(bool, asks);
        QJsonObject patch = jsonObject(file.replace("URL", m_server->url("").toEncoded()));
        patch["formatVersion"] = 1;
        // The id has to match the file name "own.json" and the component appended below.
        patch["uid"] = patch["name"] = "own";
        FS::write(m_game->instance().instanceRoot() + "/patches/own.json", QJsonDocument(patch).toJson());
        m_game->components().reload(Net::Mode::Offline);
        m_game->components().appendComponent(makeShared<Component>(&m_game->components(), "own"));
        // Without this the new component would exist in memory alone, and the task would not see
        // it in the folder.
        m_game->components().saveNow();

        const auto refused = makeTask();
        runToEnd(*refused);
        QVERIFY2(refused->wasSuccessful(), qPrintable(refused->failReason()));
        // A refusal holds back all files of the game, even the asset index from the metadata, and
        // the task still succeeds. In the row "nothing" the index is fetched in this first run.
        QCOMPARE(m_server->hits("/index") == 0, asks);

        InstanceQuestions::setCurrent(std::make_unique<Trust>());
        const auto trusted = makeTask();
        runToEnd(*trusted);
        QVERIFY2(trusted->wasSuccessful(), qPrintable(trusted->failReason()));
        QCOMPARE(QFile::exists("libraries" + jarPath("own")), asks);
    }

private:
    // Follows the Maven layout: "own" gives "/x/own/1/own-1.jar" for the name x:own:1. The leading
    // slash serves both as the server's path and to append it to "libraries".
    static QByteArray jarPath(const QByteArray& name) { return "/x/" + name + "/1/" + name + "-1.jar"; }

    // The rule names the system that runs the test, so the library applies on each machine. The
    // text needs the server's address, so init() must have created the server before.
    QJsonObject versionFile() const
    {
        const QByteArray system = SysInfo::currentSystem().toLatin1();
        const QByteArray text =
            "{'mainJar': {'name': 'x:game:1', 'url': 'URL'},"
            " 'libraries': [{'name': 'x:native:1', 'url': 'URL',"
            "                'rules': [{'action': 'allow', 'os': {'name': 'SYSTEM'}}]}],"
            " 'assetIndex': {'id': '1', 'url': 'URL/index', 'sha1': '', 'size': 2, 'totalSize': 0}}";
        return jsonObject(QByteArray(text).replace("URL", m_server->url("").toEncoded()).replace("SYSTEM", system));
    }

    // Each run needs a new task. It is given settings and a folder but no loaded instance, so
    // changes to the components must be saved first.
    std::unique_ptr<Task> makeTask()
    {
        return GameFilesTask::forFolder(m_game->services().settings(), m_game->instance().instanceRoot());
    }

    std::unique_ptr<HttpServer> m_server;
    std::unique_ptr<TestGame> m_game;
};

QTEST_GUILESS_MAIN(tst_GameFilesTask)
#include "tst_GameFilesTask.moc"
