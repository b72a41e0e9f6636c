// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/VersionListWait.h"

#include "kit/HttpServer.h"
#include "kit/MetadataTree.h"
#include "kit/TestGame.h"
#include "meta/VersionList.h"

#include <QTest>

using namespace std::chrono_literals;

// Checks the wait for the list of game versions, against a local server that can answer, delay or
// fail. The tests call waitOnVersionListLoad() and compare its result with the state of the list
// and the number of requests. They rely on init() pointing the metadata address at the server
// before the list is taken from the index.
class tst_VersionListWait : public QObject
{
    Q_OBJECT

private slots:
    void loadsOnce()
    {
        QVERIFY(waitOnVersionListLoad());
        QCOMPARE(m_list->count(), 1);
        QVERIFY(waitOnVersionListLoad());
        QCOMPARE(m_server->hits(listPath), 1);
    }

    /// After the first time-out the launcher continues without the versions, and does not wait again.
    void waitsForASlowServiceOnce()
    {
        m_server->holdBack(listPath);
        QVERIFY(!waitOnVersionListLoad(100ms));
        // An hour would hang the test, so this passes only if the call returns without waiting.
        QVERIFY(!waitOnVersionListLoad(1h));
        m_server->release();
        // The request was not dropped at the time-out, and its late answer still fills the list.
        QTRY_VERIFY(m_list->isLoaded());
        QVERIFY(waitOnVersionListLoad(1h));
    }

    void triesAgainAfterAFailure()
    {
        m_server->on(listPath, Answer(500));
        QVERIFY(!waitOnVersionListLoad(1h));
        // Puts the proper answers back in place of the error. Unlike a time-out, a failure does
        // not rule out a new attempt.
        m_tree.serve(*m_server);
        QVERIFY(waitOnVersionListLoad(1h));
    }

    void init()
    {
        m_server = std::make_unique<HttpServer>();
        m_game = std::make_unique<TestGame>();
        m_tree.add("net.minecraft", "1.20.1");
        m_game->set("MetaURLOverride", m_tree.serve(*m_server).toString());
        m_list = m_game->services().metadataIndex()->get("net.minecraft");
    }

    void cleanup()
    {
        // The list goes before the game whose index handed it out, and the server goes last, so
        // that it outlives whatever may still ask it.
        m_list.reset();
        m_game.reset();
        m_server.reset();
    }

private:
    inline static const QByteArray listPath = "/meta/net.minecraft/index.json";

    std::unique_ptr<HttpServer> m_server;
    std::unique_ptr<TestGame> m_game;
    MetadataTree m_tree;
    Meta::Index::VersionListPtr m_list;
};

QTEST_MAIN(tst_VersionListWait)
#include "tst_VersionListWait.moc"
