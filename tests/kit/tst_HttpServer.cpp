// SPDX-License-Identifier: GPL-3.0-or-later
#include "kit/HttpServer.h"

#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QSignalSpy>
#include <QSslConfiguration>
#include <QTest>

// Checks `HttpServer` from the client's side, with real requests from Qt's network classes. Each
// test creates its own server, registers answers and compares what arrives with what the server
// recorded. `get` sends a request and waits in `finished`, whose event loop also lets the server
// work, as both live in one thread. Tests of held or endless answers call `m_network` directly,
// since waiting for the end would block them.
class tst_HttpServer : public QObject
{
    Q_OBJECT

    QNetworkAccessManager m_network;

    std::unique_ptr<QNetworkReply> get(const QUrl& url, const QByteArray& header = {}, const QByteArray& value = {})
    {
        QNetworkRequest request(url);
        // Qt would follow redirects by itself, and the test would never see the 302.
        request.setAttribute(QNetworkRequest::RedirectPolicyAttribute, QNetworkRequest::ManualRedirectPolicy);
        if (!header.isEmpty())
            request.setRawHeader(header, value);
        return finished(m_network.get(request));
    }

    static std::unique_ptr<QNetworkReply> finished(QNetworkReply* reply)
    {
        // The spy comes after the request has been made, but misses nothing: the reply finishes
        // later, from the event loop.
        QSignalSpy spy(reply, &QNetworkReply::finished);
        // Gives up after five seconds. The reply is then returned unfinished, and the caller's
        // comparison fails.
        spy.wait();
        return std::unique_ptr<QNetworkReply>(reply);
    }

    // Gives 0 when no HTTP answer has arrived, as after a failed handshake.
    static int status(const std::unique_ptr<QNetworkReply>& reply)
    {
        return reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
    }

private slots:
    void followsTheScript()
    {
        HttpServer server;
        // Answers are used up in order, and the last one stays: the third and fourth requests both
        // get "text".
        server.answers("/a", {Answer(500), Answer(429).with("Retry-After", "1"), Answer("text")});
        server.on("/a?b=2", Answer("with query"));
        server.answerBelow("/echo/", [](const HttpRequest& request) { return Answer(request.target); });
        server.on("/echo/not", Answer("script"));
        server.offer("/echo/not", [] { return Answer("offer"); });

        QCOMPARE(status(get(server.url("/a"))), 500);
        QCOMPARE(get(server.url("/a"))->rawHeader("Retry-After"), "1");
        // A query without an answer of its own falls back to that of the path.
        QCOMPARE(get(server.url("/a?other"))->readAll(), "text");
        QCOMPARE(get(server.url("/a", "localhost"))->readAll(), "text");
        QCOMPARE(get(server.url("/a?b=2"))->readAll(), "with query");
        QCOMPARE(get(server.url("/echo/x?y"))->readAll(), "/echo/x?y");
        QCOMPARE(get(server.url("/echo/not"))->readAll(), "script");
        server.forget("/echo/not");
        // The order of preference is script, offer, then `answerBelow`. With the script forgotten,
        // the offer wins over "/echo/".
        QCOMPARE(get(server.url("/echo/not?x"))->readAll(), "offer");
        QCOMPARE(status(get(server.url("/b"))), 404);
        // Counts by path whatever the query: four requests answered from the list and the one with
        // "?b=2".
        QCOMPARE(server.hits("/a"), 5);
        QCOMPARE(server.hits("/a?b=2"), 1);
        QCOMPARE(server.hits("/b"), 1);
    }

    void holdsAnswersBack()
    {
        HttpServer server;
        server.on("/a", Answer("a"));
        server.holdBack("/a");
        // Holding "/a" also holds it with a query.
        const std::unique_ptr<QNetworkReply> held(m_network.get(QNetworkRequest(server.url("/a?x"))));
        QSignalSpy spy(held.get(), &QNetworkReply::finished);
        // The request leaves only when the event loop runs, so wait until the server has it.
        QTRY_COMPARE(server.hits("/a"), 1);
        get(server.url("/b"));
        // The other path was answered in the meantime, while this one still waits.
        QCOMPARE(spy.size(), 0);
        server.release();
        QTRY_COMPARE(spy.size(), 1);
        QCOMPARE(held->readAll(), "a");
        // The release has ended the holding, so a later request is answered at once.
        QCOMPARE(get(server.url("/a"))->readAll(), "a");
    }

    void holdsEachPathByItself()
    {
        HttpServer server;
        server.answerBelow("/", [](const HttpRequest& request) { return Answer(request.target); });
        QStringList ended;
        std::map<QByteArray, std::unique_ptr<QNetworkReply>> replies;
        // A path can be held with its query, so the three requests for "/b" wait separately.
        for (const QByteArray path : {"/a", "/b?1", "/b?2", "/b?3"}) {
            server.holdBack(path);
            replies[path].reset(m_network.get(QNetworkRequest(server.url(path))));
            connect(replies[path].get(), &QNetworkReply::finished, this, [&ended, path] { ended.append(path); });
        }
        // All must have arrived before the first release, or there would be nothing to let go.
        QTRY_COMPARE(server.requests().size(), 4);
        server.release("/b?2");
        QTRY_COMPARE(ended, QStringList({"/b?2"}));
        // This query is not held, though others of the same path still are.
        QCOMPARE(get(server.url("/b?4"))->readAll(), "/b?4");
        // Aborting finishes the reply at once, which makes it the second to end. The release below
        // then meets a client that has gone.
        replies["/b?1"]->abort();
        server.release();
        QTRY_COMPARE(ended.size(), 4);
        // Only this place is certain: "/a" and "/b?3" may end in either order.
        QCOMPARE(ended[1], "/b?1");
        QCOMPARE(replies["/b?3"]->readAll(), "/b?3");
    }

    void remembersRequests()
    {
        HttpServer server;
        server.on("/upload", Answer(201).with("Location", "/made"));
        // Too large to count on a single read, so the server has to gather the body.
        const QByteArray large(1'000'000, 'x');
        QNetworkRequest request(server.url("/upload?x=1"));
        request.setRawHeader("X-Api-Key", "secret");
        request.setHeader(QNetworkRequest::ContentTypeHeader, "text/plain");
        const auto reply = finished(m_network.post(request, large));

        QCOMPARE(status(reply), 201);
        QCOMPARE(reply->rawHeader("Location"), "/made");
        const HttpRequest seen = server.lastRequest("/upload");
        QCOMPARE(seen.method, "POST");
        QCOMPARE(seen.target, "/upload?x=1");
        // Names of headers are found whatever their case.
        QCOMPARE(seen.header("x-api-key"), "secret");
        QVERIFY(seen.body == large);
        // A path that was never requested gives an empty request, not a failure.
        QCOMPARE(server.lastRequest("/never").method, "");
    }

    void answersWhatTheClientKnowsWith304()
    {
        const QByteArray date = "Wed, 21 Oct 2015 07:28:00 GMT";
        HttpServer server;
        server.on("/a", Answer("text").with("ETag", "\"1\"").with("Last-Modified", date));

        QCOMPARE(status(get(server.url("/a"), "If-None-Match", "\"1\"")), 304);
        QCOMPARE(status(get(server.url("/a"), "If-Modified-Since", date)), 304);
        // Another tag means that the client's copy is old, so the full text comes.
        QCOMPARE(get(server.url("/a"), "If-None-Match", "\"2\"")->readAll(), "text");
    }

    void redirectsAnywhere_data()
    {
        QTest::addColumn<QByteArray>("location");
        // An absolute address, a relative one, one without a scheme and one that is not HTTP: each
        // must arrive unchanged.
        for (const char* location : {"http://localhost/x", "next/x?b=2", "//localhost/x", "file:///etc/passwd"})
            QTest::newRow(location) << QByteArray(location);
    }

    void redirectsAnywhere()
    {
        QFETCH(QByteArray, location);
        HttpServer server;
        server.on("/a", Answer::redirect(location));
        const auto reply = get(server.url("/a"));
        QCOMPARE(status(reply), 302);
        QCOMPARE(reply->rawHeader("Location"), location);
    }

    void breaksOff()
    {
        HttpServer server;
        // Announces eight bytes, but closes after four.
        server.on("/cut", Answer("half").announcing(8).thenClose());
        // Qt does not always report an error here.
        const auto reply = get(server.url("/cut"));
        QCOMPARE(reply->header(QNetworkRequest::ContentLengthHeader), 8);
        QCOMPARE(reply->readAll(), "half");
        QCOMPARE(get(HttpServer::refusingUrl())->error(), QNetworkReply::ConnectionRefusedError);
    }

    void keepsTheClientWaiting()
    {
        HttpServer server;
        // More than 32 bits can hold, so a length kept in an `int` would show here.
        server.on("/huge", Answer("few").announcing(5'000'000'000));
        std::unique_ptr<QNetworkReply> huge(m_network.get(QNetworkRequest(server.url("/huge"))));
        // Wait for the first bytes, as the end never comes.
        QVERIFY(QSignalSpy(huge.get(), &QNetworkReply::readyRead).wait());
        QCOMPARE(huge->header(QNetworkRequest::ContentLengthHeader).toLongLong(), 5'000'000'000);
        QVERIFY(!huge->isFinished());

        server.on("/silent", Answer::never());
        QNetworkRequest request(server.url("/silent"));
        // The server stays silent, so this limit of 50 ms is what ends the request.
        request.setTransferTimeout(50);
        const auto error = finished(m_network.get(request))->error();
        QVERIFY(error == QNetworkReply::OperationCanceledError || error == QNetworkReply::TimeoutError); // Qt 6.11
        QCOMPARE(server.hits("/silent"), 1);
    }

    void speaksTls()
    {
        HttpServer server(HttpServer::Https);
        server.on("/a", Answer("text"));
        // The client does not know the certificate and stops during the handshake, so the server
        // counts no request.
        QCOMPARE(get(server.url("/a"))->error(), QNetworkReply::SslHandshakeFailedError);
        QCOMPARE(server.hits("/a"), 0);

        // Trust in the certificate is not enough: the name of the host must match it too.
        QNetworkRequest request(server.url("/a", "localhost"));
        QSslConfiguration trusting = QSslConfiguration::defaultConfiguration();
        trusting.addCaCertificate(HttpServer::certificate());
        // Applies to this request alone; the default configuration stays as it is.
        request.setSslConfiguration(trusting);
        QCOMPARE(finished(m_network.get(request))->readAll(), "text");
    }
};

// Needs no display, as no widgets are used.
QTEST_GUILESS_MAIN(tst_HttpServer)
#include "tst_HttpServer.moc"
