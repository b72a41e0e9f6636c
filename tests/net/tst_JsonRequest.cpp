// SPDX-License-Identifier: GPL-3.0-or-later
#include "net/JsonRequest.h"

#include "core/GZip.h"
#include "core/SettingsObject.h"
#include "net/Download.h"
#include "tasks/ConcurrentTask.h"
#include "tasks/RunToEnd.h"

#include "kit/DeclinedRetries.h"
#include "kit/HttpServer.h"
#include "kit/LogCapture.h"
#include "kit/TestServices.h"

#include <QJsonArray>
#include <QSignalSpy>
#include <QTest>

using Net::JsonRequest;

namespace {

// Compresses the text and cuts the given number of bytes off the end, while the header still
// promises gzip. A gzip stream ends with an 8-byte trailer, so 11 missing bytes also take away 3
// bytes of the compressed data.
Answer packed(const QByteArray& text, int missing = 0)
{
    QByteArray zipped;
    GZip::zip(text, zipped);
    return Answer(zipped.chopped(missing)).with("Content-Encoding", "gzip");
}

} // namespace

// Lets real requests run against a local server and checks the answer, the reason for a failure
// and the number of attempts. Server and settings are shared, so each test sets up the addresses
// it asks for, and tellsWhatWentWrong() sets the timeout anew for each row.
class tst_JsonRequest : public QObject
{
    Q_OBJECT

    TestServices m_app;
    HttpServer m_server;

private slots:
    void asksForJson()
    {
        m_server.on("/a", Answer(R"({"hits": [1, 2]})"));
        const auto get = JsonRequest::get("search", m_server.url("/a?q=x"));
        runToEnd(*get);
        QVERIFY(get->wasSuccessful());
        QCOMPARE(get->answer()["hits"][1].toInt(), 2);
        QCOMPARE(m_server.lastRequest("/a?q=x").header("Accept"), "application/json");

        const auto post = JsonRequest::post("search", m_server.url("/a"), {{"ids", QJsonArray{1, "b"}}});
        // Headers may still be added after the request has been made, as long as it has not been
        // started.
        post->addHeaders(std::make_unique<Net::RawHeaderProxy>(QList<Net::RawHeader>{{"Authorization", "me"}}));
        runToEnd(*post);
        QVERIFY(post->wasSuccessful());
        const HttpRequest sent = m_server.lastRequest("/a");
        QCOMPARE(sent.method, "POST");
        QCOMPARE(sent.body, R"({"ids":[1,"b"]})");
        QCOMPARE(sent.header("Content-Type"), "application/json");
        QCOMPARE(sent.header("Authorization"), "me");
    }

    // The answers of a row are given out one after another, and an empty reason means success.
    // Where a good answer follows an unreadable one, the row also shows that the request is not
    // repeated: a second attempt would get "{}" and succeed.
    void tellsWhatWentWrong_data()
    {
        QTest::addColumn<QList<Answer>>("answers");
        QTest::addColumn<QString>("reason");
        QTest::addColumn<int>("status");
        QTest::addColumn<bool>("isUnreadable");
        const auto row = [](const char* name, const QList<Answer>& answers, const char* reason, int status,
                            bool isUnreadable) { QTest::newRow(name) << answers << reason << status << isUnreadable; };
        const Answer json("{}");
        // Valid JSON of 64 MiB and 2 bytes, that is 67,108,866 bytes, so nothing but its length
        // can make it unreadable.
        const QByteArray tooMuch = QByteArray(64 * 1024 * 1024, ' ') + "{}";
        // Two errors are made up for by the third attempt, which is the last one:
        // asksThePlayerOnlyWhenTold() counts three for each run.
        row("well at last", {Answer(500), Answer(500), json}, "", 200, false);
        // Unlike text that is no JSON, a damaged packing is worth another attempt.
        row("packed, and first cut off", {packed("{}", 11), packed("{}")}, "", 200, false);
        row("no JSON", {Answer("<html>"), json}, "127.0.0.1 sent an answer that cannot be read.", 200, true);
        row("nothing", {Answer(204), json}, "127.0.0.1 sent an answer that cannot be read.", 204, true);
        row("too long", {Answer(tooMuch).announcing(1 << 30), json}, "127.0.0.1 sent an answer that cannot be read.",
            200, true);
        // Spaces pack very well, so little is sent. The limit has to hold for the unpacked text as
        // well.
        row("too long when unpacked", {packed(tooMuch), json}, "127.0.0.1 sent an answer that cannot be read.", 200,
            true);
        row("refused", {Answer(403, "{}")}, "127.0.0.1 reported an error (HTTP 403).", 403, false);
        row("error page", {Answer(404, "<html>")}, "127.0.0.1 reported an error (HTTP 404).", 404, false);
        // 999999 seconds are more than eleven days, so the request has to give up instead of
        // waiting.
        row("too often", {Answer(429, "{}").with("Retry-After", "999999")},
            "127.0.0.1 was asked too often; please try again later.", 429, false);
        row("silent", {Answer::never()}, "127.0.0.1 did not answer in time.", 0, false);
        // Nine bytes are announced but two are sent before the connection closes. The status stays
        // 0 although an answer had begun.
        row("cut off", {Answer("{}").announcing(9).thenClose()}, "127.0.0.1 broke off its answer.", 0, false);
        // A redirection must not lead to a local file, and the reason does not repeat the address.
        row("sent away", {Answer::redirect("file:///secret")}, "127.0.0.1 leads on to an address that cannot be used.",
            0, false);
    }

    void tellsWhatWentWrong()
    {
        QFETCH(QList<Answer>, answers);
        QFETCH(QString, reason);
        // Only the row that waits for the timeout gets a short one; the others get 60, so that the
        // very large answers have time to arrive.
        m_app.settings()->set("RequestTimeout", reason.contains("in time") ? 1 : 60);
        m_server.answers("/a", answers);
        // The reasons are compared as a whole and name just the host, so the key in the address
        // would be noticed if it got into one.
        const auto request = JsonRequest::get("question", m_server.url("/a?key=secret"));
        runToEnd(*request);
        QCOMPARE(request->failReason(), reason);
        QCOMPARE(request->wasSuccessful(), reason.isEmpty());
        QTEST(request->statusCode(), "status");
        QTEST(request->isUnreadable(), "isUnreadable");
    }

    // An error status makes the request fail, but its JSON can still be read, since servers often
    // explain the error there.
    void answersAlsoWithAnError()
    {
        m_server.answers("/a", {Answer(404, R"({"error": "no such mod"})"), Answer("[]")});
        const auto request = JsonRequest::get("question", m_server.url("/a"));
        runToEnd(*request);
        QVERIFY(!request->wasSuccessful());
        QCOMPARE(request->answer()["error"].toString(), "no such mod");

        runToEnd(*request); // must not keep anything of the first run
        QVERIFY(request->wasSuccessful());
        QCOMPARE(request->answer(), QJsonDocument(QJsonArray()));
    }

    void namesOnlyTheHostThatCannotBeReached()
    {
        QUrl url = HttpServer::refusingUrl();
        // Neither the user's name and password nor the query may appear in the reason, which is
        // often shown or logged.
        url.setUserInfo("me:secret");
        url.setQuery("key=secret");
        const auto request = JsonRequest::get("question", url);
        runToEnd(*request);
        QCOMPARE(request->failReason(), "There is no connection to 127.0.0.1 (Connection refused).");
    }

    void asksThePlayerOnlyWhenTold()
    {
        const DeclinedRetries offers;
        m_server.on("/a?ask", Answer(500));
        const auto request = JsonRequest::get("question", m_server.url("/a?ask"));
        runToEnd(*request);
        QCOMPARE(offers.count(), 0);
        request->setAskRetry(true);
        runToEnd(*request);
        QCOMPARE(offers.count(), 1);
        // Two runs of three attempts each. The player is asked once at the end of a run, not after
        // each attempt.
        QCOMPARE(m_server.hits("/a?ask"), 6);

        request->disableRetries();
        runToEnd(*request);
        QCOMPARE(offers.count(), 2);
        // Without automatic retries a run makes a single attempt, hence 7, but the player is still
        // asked.
        QCOMPARE(m_server.hits("/a?ask"), 7);

        m_server.on("/a?ask", Answer(404));
        runToEnd(*request);
        QCOMPARE(offers.count(), 3);
        // Up to here a 404 was offered for a retry like other errors; now the count has to stay at
        // 3.
        request->disableRetryOnNotFound();
        runToEnd(*request);
        QCOMPARE(offers.count(), 3);
    }

    void isCancelledAtOnceWhenNobodyWantsIt()
    {
        m_server.on("/a", Answer("{}"));
        auto request = JsonRequest::get("gone", m_server.url("/a"));
        QSignalSpy ends(request.get(), &Task::finished);
        request->start();
        bool isOver = false;
        // Gives up the request and then runs another one within the same timer callback. Objects
        // left to deleteLater() are not deleted in such an inner event loop, so a request that
        // relied on it for being cancelled could still go on here.
        const auto releaseRequest = [&] {
            request.reset();
            runToEnd(*JsonRequest::get("next", m_server.url("/a"))); // blocks the outer event loop until this ends
            isOver = true;
        };
        // Fires once QTRY_VERIFY runs the event loop, when the request has already been started.
        QTimer::singleShot(0, this, releaseRequest);
        QTRY_VERIFY(isOver);
        QVERIFY(ends.isEmpty());

        request = JsonRequest::get("aborted", m_server.url("/a"));
        // Aborts from within the signal that reports the start, the earliest moment at which a
        // listener can do so.
        connect(request.get(), &Task::started, request.get(), &Task::abort);
        runToEnd(*request);
        QVERIFY(request->wasAborted());
    }

    void isCancelledByAbortAndByLettingItGo()
    {
        m_server.on("/a", Answer::never());
        m_server.on("/b", Answer("{}"));
        auto gone = JsonRequest::get("gone", m_server.url("/a"));
        const auto aborted = JsonRequest::get("aborted", m_server.url("/a"));
        const auto answered = JsonRequest::get("answered", m_server.url("/b"));
        // Both tasks must run at the same time: "aborted" gets no answer and is ended by the
        // success of "answered", which would not get its turn if they ran one by one.
        ConcurrentTask all("questions", 3);
        all.addTask(aborted);
        all.addTask(answered);

        LogCapture log;
        int ends = 0;
        connect(gone.get(), &Task::finished, this, [&ends] { ++ends; });
        // Drops the request from within one of its own signals, so it has to bear being let go
        // while it is still reporting. The pointer is captured by reference because this very
        // variable must become empty.
        connect(gone.get(), &Task::status, this, [&gone] { gone.reset(); });
        connect(answered.get(), &Task::succeeded, this, [&aborted] { aborted->abort(); });
        gone->start();
        runToEnd(all);
        QVERIFY(aborted->wasAborted());
        QVERIFY(answered->wasSuccessful());
        QVERIFY(!gone);
        // A request that was let go must not report an end to anyone.
        QCOMPARE(ends, 0);
        QVERIFY(!log.contains("disposed while running"));
    }
};

QTEST_GUILESS_MAIN(tst_JsonRequest)
#include "tst_JsonRequest.moc"
