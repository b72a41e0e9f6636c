// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/community/TarnwickSite.h"

#include "kit/HttpServer.h"
#include "net/NetworkManager.h"

#include <QNetworkReply>
#include <QSignalSpy>
#include <QTest>

// Checks two static helpers of TarnwickSite without a GUI: which addresses count as the site's
// own, and how a request is repeated after a time-out. Functions ending in _data supply the rows
// for the test that shares their name. The network tests talk to a local HttpServer, whose hit
// counts tell when a request has really arrived.
class tst_TarnwickSite : public QObject
{
    Q_OBJECT

private slots:
    void knowsTheSiteByHowAnAddressIsWritten_data()
    {
        QTest::addColumn<QString>("address");
        QTest::addColumn<bool>("isOurs");
        QTest::newRow("site") << "https://tarnwick.test/wiki?lang=fr#top" << true;
        QTest::newRow("letters of the host") << "HTTPS://Tarnwick.Test" << true;
        QTest::newRow("not encrypted") << "http://tarnwick.test/" << false;
        // 443 is the default port of https, yet writing it out is enough to be refused: the
        // spelling counts, not only where the address leads.
        QTest::newRow("port") << "https://tarnwick.test:443/" << false;
        QTest::newRow("part of it") << "https://wiki.tarnwick.test/" << false;
        QTest::newRow("another host") << "https://tarnwick.test.evil.test/" << false;
        // What stands before the @ is user information, so the host here is evil.test.
        QTest::newRow("name for the host") << "https://tarnwick.test@evil.test/" << false;
        QTest::newRow("none") << "" << false;
    }

    void knowsTheSiteByHowAnAddressIsWritten()
    {
        QFETCH(QString, address);
        QFETCH(bool, isOurs);
        QCOMPARE(TarnwickSite::isOurs(QUrl(address)), isOurs);
    }

    void asksOnceMoreAfterATimeOut_data()
    {
        QTest::addColumn<int>("timeouts");
        QTest::addColumn<QByteArray>("text");
        QTest::newRow("none") << 0 << QByteArray("text");
        QTest::newRow("dead connection") << 1 << QByteArray("text");
        QTest::newRow("dead site") << 2 << QByteArray();
    }

    void asksOnceMoreAfterATimeOut()
    {
        QFETCH(int, timeouts);
        QFETCH(QByteArray, text);
        HttpServer server;
        // With one time-out the list is a silent answer followed by the text; with two, both tries
        // meet silence.
        server.answers("/a", QList<Answer>(timeouts, Answer::never()) << Answer("text").with("X-Place", "here"));
        NetworkManager network;
        QNetworkReply* reply = TarnwickSite::get(&network, QNetworkRequest(server.url("/a")));
        QSignalSpy finished(reply, &QNetworkReply::finished);
        for (int i = 1; i <= timeouts; ++i) {
            // The request must have arrived before it is aborted, so that each abort ends the try
            // that it is meant for.
            QTRY_COMPARE(server.hits("/a"), i);
            network.findChildren<QNetworkReply*>().last()->abort(); // the time-out does just this
        }
        QTRY_COMPARE(finished.size(), 1);
        QCOMPARE(reply->isOpen() ? reply->readAll() : QByteArray(), text);
        QCOMPARE(reply->error() == QNetworkReply::NoError, !text.isEmpty());
        QCOMPARE(reply->rawHeader("X-Place").isEmpty(), text.isEmpty());
    }

    void endsAtOnceWhenAborted()
    {
        HttpServer server;
        server.on("/a", Answer::never());
        NetworkManager network;
        QNetworkReply* reply = TarnwickSite::get(&network, QNetworkRequest(server.url("/a")));
        QSignalSpy finished(reply, &QNetworkReply::finished);
        QTRY_COMPARE(server.hits("/a"), 1);
        reply->abort();
        // Compared without waiting: the signal has to come from within abort(), not later from the
        // event loop.
        QCOMPARE(finished.size(), 1);
    }
};

QTEST_GUILESS_MAIN(tst_TarnwickSite)
#include "tst_TarnwickSite.moc"
