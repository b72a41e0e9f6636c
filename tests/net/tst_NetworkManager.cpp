// SPDX-License-Identifier: GPL-3.0-or-later
#include "net/NetworkManager.h"

#include "kit/HttpServer.h"

#include <QNetworkReply>
#include <QSignalSpy>
#include <QSslConfiguration>
#include <QTest>

// Checks how the network manager treats its connections. The server records the client port of
// each request, and that port tells one connection from another. One test shows that idle
// connections are used again, then aborts requests that get no answer and expects the next ones to
// arrive from new ports. The other reads an attribute of a request that has just been started.
class tst_NetworkManager : public QObject
{
    Q_OBJECT

private slots:
    void leavesOldConnectionsAfterATimeOut_data()
    {
        QTest::addColumn<HttpServer::Kind>("kind");
        QTest::newRow("http") << HttpServer::Http;
        QTest::newRow("https") << HttpServer::Https;
    }

    void leavesOldConnectionsAfterATimeOut()
    {
        QFETCH(HttpServer::Kind, kind);
        HttpServer server(kind);
        server.on("/a", Answer("text"));
        server.on("/silent", Answer::never());
        QSslConfiguration trusting = QSslConfiguration::defaultConfiguration();
        trusting.addCaCertificate(HttpServer::certificate());
        NetworkManager network;
        const auto get = [&](const QByteArray& path) {
            QNetworkRequest request(server.url(path, "localhost"));
            request.setSslConfiguration(trusting);
            return network.get(request);
        };
        // Returns the connections of requests that run at the same time.
        const auto connectionsOf = [&](int count) {
            // Held answers keep every connection busy, so requests that run together cannot take
            // turns on one.
            server.holdBack("/a");
            const int before = server.hits("/a");
            QList<QNetworkReply*> replies;
            while (replies.size() < count)
                replies.append(get("/a"));
            const bool arrived = QTest::qWaitFor([&] { return server.hits("/a") == before + count; });
            server.release();
            QSet<quint16> ports;
            for (QNetworkReply* reply : replies) {
                // A reply that has already ended does not emit the signal again, so waiting for it
                // would only time out.
                const bool ended = reply->isFinished() || QSignalSpy(reply, &QNetworkReply::finished).wait();
                if (arrived && ended && reply->error() == QNetworkReply::NoError)
                    ports.insert(server.requests("/a").at(before + ports.size()).clientPort);
            }
            return ports;
        };

        QSet<quint16> old = connectionsOf(3);
        QCOMPARE(old.size(), 3);
        QVERIFY(old.contains(connectionsOf(2)));
        for (int timeouts = 1; timeouts < 4; ++timeouts) {
            QNetworkReply* silent = get("/silent");
            QTRY_COMPARE(server.hits("/silent"), timeouts);
            silent->abort(); // the time-out does just this
            const QSet<quint16> fresh = connectionsOf(3);
            QCOMPARE(fresh.size(), 3);
            QVERIFY(!old.intersects(fresh));
            // The rounds compare with 3, 6 and then 9 earlier ports.
            old += fresh;
        }
    }

    void avoidsHttp2()
    {
        NetworkManager network;
        // The request does not set the attribute itself, and no answer is needed to read it.
        const QNetworkReply* reply = network.get(QNetworkRequest(HttpServer::refusingUrl()));
        QCOMPARE(reply->request().attribute(QNetworkRequest::Http2AllowedAttribute), false);
    }
};

QTEST_GUILESS_MAIN(tst_NetworkManager)
#include "tst_NetworkManager.moc"
