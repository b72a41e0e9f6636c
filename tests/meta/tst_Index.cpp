// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/SettingsObject.h"
#include "meta/Index.h"
#include "meta/Version.h"
#include "meta/VersionFile.h"
#include "meta/VersionList.h"
#include "net/HttpMetaCache.h"
#include "tasks/RunToEnd.h"

#include "kit/HttpServer.h"
#include "kit/MetadataTree.h"
#include "kit/TemporaryData.h"
#include "kit/TestServices.h"

#include <QAbstractItemModelTester>
#include <QSignalSpy>
#include <QTest>

using Meta::Index;

namespace {

// Checks how Meta::Index hands out packages and versions and loads them with everything that leads
// to them. Each test gets a new index and a new local server that offers the package "game" in
// version 1.0, reached by way of the index and the package's list. Counting requests shows which
// documents are fetched and which come from copies. Further tests cover a missing server, a change
// of servers and documents that do not exist.
QJsonObject indexDocument(const QJsonArray& packages)
{
    return {{"formatVersion", 1}, {"packages", packages}};
}

} // namespace

class tst_Index : public QObject
{
    Q_OBJECT

    TemporaryData m_data;
    TestServices m_app;
    HttpMetaCache m_cache;
    std::unique_ptr<HttpServer> m_server;
    // Declared after the cache and the server, so it is destroyed before them.
    std::unique_ptr<Index> m_index;

    int hits(const QByteArray& document) const { return m_server->hits("/meta/" + document); }

private slots:
    void initTestCase()
    {
        m_cache.addBase("meta", m_data.path("meta"));
        m_app.m_metacache = &m_cache;
    }

    /// A service with one package of one version.
    void init()
    {
        QVERIFY(m_cache.evictAll());
        MetadataTree tree;
        tree.add("game", "1.0", {{"name", "Game"}});
        m_server = std::make_unique<HttpServer>();
        m_app.settings()->set("MetaURLOverride", tree.serve(*m_server).toString());
        m_index = std::make_unique<Index>();
        // The assignment above has deleted the index of the previous test, to which the services
        // still point, so the pointer must follow before anything uses it.
        m_app.m_metadataIndex = m_index.get();
    }

    void fillsPackagesInPlace()
    {
        // Watches the model from here on and reports signals or rows that contradict each other.
        const QAbstractItemModelTester tester(m_index.get());
        QVERIFY(!m_index->hasUid("b"));
        // Asking for an unknown package creates it, and later calls return the same object.
        const auto early = m_index->get("b");
        QVERIFY(m_index->hasUid("b"));
        QCOMPARE(m_index->index(0).data(), "b");
        const auto version = m_index->get("b", "1");
        QCOMPARE(m_index->get("b", "1"), version);

        QSignalSpy changed(m_index.get(), &QAbstractItemModel::dataChanged);
        // The document lists "a" first, but "b" already has row 0 and keeps it. Its object is
        // filled in place, so pointers handed out earlier stay valid, and "a" is appended as row
        // 1. A single dataChanged reports the new name of "b".
        m_index->parse(indexDocument(
            {QJsonObject{{"uid", "a"}}, QJsonObject{{"uid", "b"}, {"name", "Second"}, {"sha256", "abc"}}}));
        QCOMPARE(m_index->rowCount(), 2);
        QCOMPARE(m_index->get("b"), early);
        QCOMPARE(early->expectedSha256(), "abc");
        QCOMPARE(m_index->index(0).data(), "Second");
        QCOMPARE(changed.size(), 1);
        QCOMPARE(m_index->index(1).data(Index::PackageUidRole), "a");
    }

    void loadsAVersionWithWhatLeadsToIt()
    {
        const auto version = m_index->getLoadedVersion("game", "1.0");
        QVERIFY(version->isLoaded());
        QCOMPARE(version->data()->name, "Game");
        // One request each for the index, the list of the package and the version.
        QCOMPARE(hits("index.json") + hits("game/index.json") + hits("game/1.0.json"), 3);

        QCOMPARE(m_index->getLoadedVersion("game", "1.0"), version);
        // The documents have been loaded in this run, so neither this load nor the wait for the
        // list may add a request.
        runToEnd(*m_index->loadVersion("game", "1.0", Net::Mode::Online, true));
        m_index->get("game")->waitToLoad();
        QCOMPARE(hits("index.json") + hits("game/index.json") + hits("game/1.0.json"), 3);

        // After a restart the copies are used again. Only the index is requested anew, as no digest confirms its copy.
        Index restarted;
        QVERIFY(restarted.getLoadedVersion("game", "1.0")->isLoaded());
        QCOMPARE(hits("index.json"), 2);
        // Still one request each from the first index. The digests in the index and the list
        // confirm the two copies.
        QCOMPARE(hits("game/index.json") + hits("game/1.0.json"), 2);

        Index offline;
        // Everything needed lies on the disk by now, so the load finishes inside start().
        const Task::Ptr load = offline.loadVersion("game", "1.0", Net::Mode::Offline);
        load->start();
        QVERIFY(load->wasSuccessful()); // ends at once
        QVERIFY(offline.get("game", "1.0")->data());
    }

    /// Versions come from the component files of instances, which anybody can write.
    void noVersionStandsForItsList()
    {
        // Brings the copy of the list onto the disk. Without it, the load below would have nothing
        // to damage.
        m_index->get("game")->waitToLoad();
        // Where file names ignore case, the version "Index" would share the file index.json with
        // the list of its package. The load must fail and leave that file alone.
        const Task::Ptr load = m_index->loadVersion("game", "Index", Net::Mode::Offline);
        load->start();
        QVERIFY(load->isFinished() && !load->wasSuccessful());
        QVERIFY(QFile::exists("meta/game/index.json"));
    }

    void asksTheServerThatThePlayerEntered()
    {
        const QString address = m_app.settings()->get("MetaURLOverride").toString();
        m_app.settings()->set("MetaURLOverride", "");
        const Task::Ptr load = m_index->get("game")->getLoadTask(false);
        runToEnd(*load);
        QCOMPARE(load->failReason(), Meta::noServerText());
        m_app.settings()->set("MetaURLOverride", address);
        // The failure without a server must not stick: the same index loads as soon as an address
        // is set. This also fills it with data of the first server, which the next part needs.
        QCOMPARE(m_index->getLoadedVersion("game", "1.0")->data()->name, "Game");

        HttpServer other;
        MetadataTree tree;
        tree.add("game", "1.0", {{"name", "Other Game"}});
        QSignalSpy changes(m_index.get(), &Index::serverChanged);
        m_app.settings()->set("MetaURLOverride", tree.serve(other).toString());
        QCOMPARE(changes.size(), 1);
        // The index must drop what it got from the first server, although package and version have
        // the same names.
        QCOMPARE(m_index->getLoadedVersion("game", "1.0")->data()->name, "Other Game");
        // An ETag says something only about the server that sent it. Sent to another one, it could
        // bring a false "not modified".
        QVERIFY(!other.lastRequest("/meta/index.json").headers.contains("if-none-match"));
    }

    void waitsForAListAndItsFailure()
    {
        const auto list = m_index->get("game");
        list->waitToLoad();
        QVERIFY(list->isLoaded());
        QCOMPARE(list->count(), 1);

        const auto missing = m_index->get("missing");
        // Returns after a failure too, so callers have to look at isLoaded() afterwards.
        missing->waitToLoad();
        QVERIFY(!missing->isLoaded());
        // Even for a version that does not exist an object comes back, only without data.
        QVERIFY(!m_index->getLoadedVersion("game", "2.0")->data());
    }
};

QTEST_GUILESS_MAIN(tst_Index)
#include "tst_Index.moc"
