// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/skins/SkinRequests.h"

#include "core/FileSystem.h"
#include "kit/HttpServer.h"
#include "kit/TemporaryData.h"
#include "kit/TestServices.h"

#include <QSignalSpy>
#include <QTest>

// Checks the skin and cape requests by sending them to a local HTTP server and inspecting what
// arrives there. Each test first registers answers for a path on the shared server, then passes
// its request to run(), which blocks until the request ends and hands back the status text. The
// tests then compare the method, body, headers or hit count the server recorded with the request's
// own success or fail reason.
class tst_SkinRequests : public QObject
{
    Q_OBJECT

    TemporaryData m_data;
    TestServices m_services;
    HttpServer m_server;

    /// Runs the request, and returns its status text.
    QString run(Net::NetRequest& request)
    {
        QString status;
        // Each new status overwrites the previous one, so the last text emitted is what the caller
        // gets.
        connect(&request, &Task::status, this, [&status](const QString& text) { status = text; });
        QSignalSpy ends(&request, &Task::finished);
        request.setNetwork(m_services.network());
        request.start();
        // A request can finish inside start(), and wait() would then sit waiting for a second
        // signal, so the spy's record is checked first. A timeout gives a null string, which
        // matches no expected status.
        return !ends.isEmpty() || ends.wait() ? status : QString();
    }

private slots:
    void initTestCase() { m_services.m_network.m_internet = &m_server; }

    void asksTheGameServices_data()
    {
        QTest::addColumn<Net::NetRequest::Ptr>("request");
        QTest::addColumn<QByteArray>("path");
        QTest::addColumn<QByteArray>("method");
        QTest::addColumn<QByteArray>("body");
        QTest::addColumn<QString>("status");
        const QByteArray cape = "/minecraft/profile/capes/active";
        QTest::newRow("cape") << CapeChange::make("token", "abc") << cape << QByteArray("PUT")
                              << QByteArray(R"({"capeId":"abc"})") << "Equipping cape";
        // The id contains quotes that would close the JSON string and add a key "x" if pasted in
        // raw; the expected body keeps them escaped within the single capeId value.
        QTest::newRow("strange cape") << CapeChange::make("token", "\",\"x\":\"") << cape << QByteArray("PUT")
                                      << QByteArray("{\"capeId\":\"\\\",\\\"x\\\":\\\"\"}") << "Equipping cape";
        // An empty id turns the change into a removal: same path, but DELETE with no body.
        QTest::newRow("no cape") << CapeChange::make("token", {}) << cape << QByteArray("DELETE") << QByteArray()
                                 << "Removing cape";
        QTest::newRow("default skin") << SkinDelete::make("token") << QByteArray("/minecraft/profile/skins/active")
                                      << QByteArray("DELETE") << QByteArray() << "Deleting skin";
    }
    void asksTheGameServices()
    {
        QFETCH(Net::NetRequest::Ptr, request);
        QFETCH(QByteArray, path);
        m_server.on(path, Answer("ignored"));
        QTEST(run(*request), "status");
        QVERIFY(request->wasSuccessful());
        const HttpRequest sent = m_server.lastRequest(path);
        QTEST(sent.method, "method");
        QTEST(sent.body, "body");
        QCOMPARE(sent.header("Authorization"), "Bearer token");
    }

    void uploadsASkin()
    {
        const QByteArray path = "/minecraft/profile/skins";
        FS::write("my skin.png", "picture");
        // Answers are used in order: the first upload succeeds and the second gets the 401.
        m_server.answers(path, {Answer(""), Answer(401, "no")});
        const auto upload = SkinUpload::make("token", "my skin.png", "SLIM");
        QCOMPARE(run(*upload), "Uploading skin");
        QVERIFY(upload->wasSuccessful());

        const HttpRequest sent = m_server.lastRequest(path);
        QCOMPARE(sent.method, "POST");
        QCOMPARE(sent.header("Authorization"), "Bearer token");
        QVERIFY(sent.body.contains(": image/png\r\n"));
        // The name sent is skin.png, not the local "my skin.png".
        QVERIFY(sent.body.contains(": form-data; name=\"file\"; filename=\"skin.png\"\r\n"));
        QVERIFY(sent.body.contains("\r\n\r\npicture\r\n"));
        QVERIFY(sent.body.contains(": form-data; name=\"variant\"\r\n\r\nSLIM\r\n"));

        const auto refused = SkinUpload::make("old", "my skin.png", "SLIM");
        run(*refused);
        QVERIFY(!refused->wasSuccessful());

        const auto missing = SkinUpload::make("token", "missing.png", "SLIM");
        run(*missing);
        QVERIFY(missing->failReason().contains("missing.png"));
        // Only the accepted and the refused upload count; the missing file fails before anything
        // is sent.
        QCOMPARE(m_server.hits(path), 2);
    }

    void changesNothingThroughAGet()
    {
        FS::write("my skin.png", "picture");
        m_server.on("/page", Answer("Welcome"));
        for (const auto& request : {SkinUpload::make("token", "my skin.png", "SLIM"), CapeChange::make("token", "abc"),
                                    CapeChange::make("token", {}), SkinDelete::make("token")}) {
            // A 303 makes the client fetch /page with GET, whose successful answer must not pass
            // for a completed change.
            m_server.on(request->url().path().toLatin1(), Answer::redirect("/page", 303));
            run(*request);
            QCOMPARE(request->failReason(), "127.0.0.1 has not confirmed the change.");
        }
        // One hit per request shows that all four redirects were followed.
        QCOMPARE(m_server.hits("/page"), 4);
    }
};

QTEST_GUILESS_MAIN(tst_SkinRequests)
#include "tst_SkinRequests.moc"
