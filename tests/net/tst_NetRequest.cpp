// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/GZip.h"
#include "core/SettingsObject.h"
#include "net/Download.h"
#include "net/Sinks.h"

#include "RequestRunner.h"
#include "kit/LogCapture.h"
#include "kit/TestServices.h"

#include <QTest>

using namespace Net;
using State = Task::State;

namespace {

// The signals that a run is expected to emit, in this order. Tests compare the whole list, so an
// end that is signalled twice, or a missing finished signal, fails them as well.
const QStringList succeeded = {"succeeded", "finished"};
const QStringList aborted = {"aborted", "finished"};

/// Returns the states set by the test, and counts the calls.
struct ScriptedSink : ByteArraySink
{
    // Running hands over to the real sink, and the request goes out. Any other state is returned
    // as it is and ends the request before anything is sent. The reason is set in advance, so that
    // State::Failed has one to report.
    State init(QNetworkRequest& request) override
    {
        ++m_inits;
        m_failReason = "not now";
        return m_init == State::Running ? ByteArraySink::init(request) : m_init;
    }
    bool hasLocalData() override { return m_hasLocalData; }

    State m_init = State::Running;
    bool m_hasLocalData = false;
    int m_inits = 0;
};

struct ScriptedDownload : Download
{
    ScriptedDownload(const QUrl& url, Options options = {})
    {
        m_url = url;
        m_options = options;
        m_sink = std::make_unique<ScriptedSink>();
    }
    // The cast holds because the constructor puts a ScriptedSink into m_sink; a subclass that
    // replaces the sink would break it.
    ScriptedSink& sink() { return static_cast<ScriptedSink&>(*m_sink); }
};

/// Ends early without an error, as Qt's replies sometimes do.
class CutOffReply : public QNetworkReply
{
public:
    // Announces eight bytes with status 200 but delivers none and sets no error, so the missing
    // bytes are the only sign of trouble. The finished signal is queued, because the request can
    // connect to the reply only after the constructor has returned.
    CutOffReply()
    {
        setAttribute(QNetworkRequest::HttpStatusCodeAttribute, 200);
        setHeader(QNetworkRequest::ContentLengthHeader, 8);
        open(ReadOnly);
        QMetaObject::invokeMethod(this, &QNetworkReply::finished, Qt::QueuedConnection);
    }
    void abort() override {}
    qint64 readData(char*, qint64) override { return -1; }
};

struct CutOffDownload : ScriptedDownload
{
    using ScriptedDownload::ScriptedDownload;
    // Takes the place of the network, so the address given to the request is not contacted.
    QNetworkReply* getReply(QNetworkRequest&) override { return new CutOffReply; }
};

} // namespace

// Runs single requests without a job around them. The runner serves as their network manager: it
// records the requests sent and the signals of the current run, and the open replies are its
// children, which is how tests get hold of them.
class tst_NetRequest : public QObject
{
    Q_OBJECT

    RequestRunner m_runner;

private slots:
    // A unit of zero makes the waits for rate limits pass at once, while the status texts still
    // name the seconds asked for.
    void init() { NetRequest::s_retryUnit = std::chrono::milliseconds(0); }

    void sendsWhatTheApplicationSays()
    {
        HttpServer server;
        server.on("/a", Answer("text"));
        ScriptedDownload request(server.url("/a"));

        QCOMPARE(m_runner.run(request), succeeded);
        QVERIFY(server.lastRequest("/a").header("User-Agent").startsWith("TarnwickLauncher/"));
        QCOMPARE(m_runner.m_sent.last().transferTimeout(), 60'000);
        QCOMPARE(request.replyStatusCode(), 200);
        QCOMPARE(*request.sink().output(), "text");

        // Up to here the request used its built-in agent and time-out. From here on the
        // application's values apply, read anew at each run: 7 seconds become 7'000 milliseconds.
        TestServices app;
        app.settings()->set("RequestTimeout", 7);
        QCOMPARE(m_runner.run(request), succeeded);
        QCOMPARE(server.lastRequest("/a").header("User-Agent"), "TestAgent/1");
        QCOMPARE(m_runner.m_sent.last().transferTimeout(), 7'000);
        // Still the text once, not twice: a second run of the same request replaces the earlier
        // output.
        QCOMPARE(*request.sink().output(), "text");
    }

    void sinkDecidesBeforeAnythingIsSent_data()
    {
        QTest::addColumn<State>("answer");
        QTest::addColumn<QStringList>("ends");
        QTest::newRow("is here already") << State::Succeeded << succeeded;
        QTest::newRow("cannot start") << State::Failed << QStringList{"failed: not now", "finished"};
        QTest::newRow("stopped") << State::AbortedByUser << aborted;
    }

    void sinkDecidesBeforeAnythingIsSent()
    {
        QFETCH(State, answer);
        HttpServer server;
        ScriptedDownload request(server.url("/a"));
        request.sink().m_init = answer;

        QTEST(m_runner.run(request), "ends");
        QCOMPARE(server.hits("/a"), 0);
        QCOMPARE(request.replyStatusCode(), -1);
        QCOMPARE(request.errorString(), "");
    }

    void failsWithWhatTheServerSays()
    {
        HttpServer server;
        QByteArray packed;
        // Twelve characters and a mebibyte of exclamation marks, sent compressed. The log must
        // show the readable beginning but not the whole, while the sink's output holds the full
        // text even though the request fails.
        const QByteArray text = "no such pack" + QByteArray(1 << 20, '!');
        GZip::zip(text, packed);
        server.on("/a", Answer(404, packed).with("Content-Encoding", "gzip"));
        LogCapture log;
        ScriptedDownload request(server.url("/a"));

        m_runner.run(request);
        QCOMPARE(request.error(), QNetworkReply::ContentNotFoundError);
        QCOMPARE(request.replyStatusCode(), 404);
        QCOMPARE(m_runner.m_ends, QStringList({"failed: " + request.errorString(), "finished"}));
        QCOMPARE(request.failReason(), request.errorString());
        QVERIFY(log.contains("Response from server: \"no such pack!"));
        QVERIFY(!log.contains(text));
        QCOMPARE(*request.sink().output(), text); // callers need the server's reasons

        // The reply is freed soon after the end, so the status code has to be kept by the request
        // itself, as the next line checks.
        QTRY_VERIFY(m_runner.findChildren<QNetworkReply*>().isEmpty()); // jobs keep thousands of requests
        QCOMPARE(request.replyStatusCode(), 404);

        server.on("/a", Answer(404, "still none"));
        m_runner.run(request);
        QVERIFY(log.contains("Response from server: \"still none\""));
    }

    void noticesWhatQtTakesForAWholeAnswer()
    {
        // Qt reports no error here. The request has to compare the announced eight bytes with the
        // none that arrived.
        CutOffDownload request(QUrl("http://example.org/"));
        QCOMPARE(m_runner.run(request), QStringList({"failed: Connection closed", "finished"}));
    }

    void localDataMakesUpForAFailure_data()
    {
        QTest::addColumn<Answer>("answer");
        QTest::addColumn<bool>("timesOut");
        QTest::newRow("refused") << Answer(404, "gone") << false;
        QTest::newRow("rate limited, without a retry") << Answer(429) << false;
        // Four of the eight announced bytes arrive before the connection closes, so part of an
        // answer must not pass for the whole.
        QTest::newRow("cut off") << Answer("half").announcing(8).thenClose() << false;
        QTest::newRow("timed out") << Answer::never() << true;
    }

    void localDataMakesUpForAFailure()
    {
        QFETCH(Answer, answer);
        QFETCH(bool, timesOut);
        HttpServer server;
        server.on("/a", answer);
        ScriptedDownload request(server.url("/a"), NetRequest::AcceptLocalFiles);

        for (const bool hasLocalData : {false, true}) {
            request.sink().m_hasLocalData = hasLocalData;
            m_runner.start(request);
            // The reply already exists when start() returns, and the newest child belongs to this
            // run. Any reply left over from the first pass comes before it.
            if (timesOut)
                m_runner.findChildren<QNetworkReply*>().last()->abort(); // the time-out does just this
            const QString end = m_runner.waitForEnd(request).first();
            QCOMPARE(end == "succeeded", hasLocalData);
            QCOMPARE(end == "failed: 127.0.0.1 did not answer in time.", timesOut && !hasLocalData);
            QCOMPARE(m_runner.m_ends.size(), 2);
        }
    }

    void readsNoDevices()
    {
        // On Linux this is a pseudo-terminal device, not a regular file. The request must end by
        // itself with a reason that names the path.
        const auto [request, output] = Download::makeByteArray(QUrl("file:///dev/ptmx"));
        m_runner.run(*request);
        QCOMPARE(request->failReason(), "/dev/ptmx is not a file");
    }

    void followsRedirects_data()
    {
        QTest::addColumn<QByteArray>("location");
        QTest::addColumn<int>("status");
        QTest::addColumn<QByteArray>("end"); ///< the path reached; empty when the redirect is refused
        QTest::newRow("absolute path") << QByteArray("/x?c=3") << 302 << QByteArray("/x?c=3");
        QTest::newRow("drops the old query") << QByteArray("/x") << 302 << QByteArray("/x");
        // Resolved against the directory of the first address: "/deep/a?b=2" and "next/x" give
        // "/deep/next/x".
        QTest::newRow("relative path") << QByteArray("next/x") << 307 << QByteArray("/deep/next/x");
        QTest::newRow("other host") << QByteArray("//localhost:PORT/x") << 301 << QByteArray("/x");
        QTest::newRow("absolute") << QByteArray("http://localhost:PORT/x") << 308 << QByteArray("/x");
        QTest::newRow("created") << QByteArray("/x") << 201 << QByteArray("/x");
        QTest::newRow("local file") << QByteArray("file:///etc/hostname") << 302 << QByteArray();
        QTest::newRow("data") << QByteArray("data:,made%20up") << 302 << QByteArray();
        QTest::newRow("no address") << QByteArray("http://a b:x/") << 302 << QByteArray();
        QTest::newRow("in circles") << QByteArray("/deep/a?b=2") << 302 << QByteArray();
    }

    void followsRedirects()
    {
        QFETCH(QByteArray, location);
        QFETCH(int, status);
        QFETCH(QByteArray, end);
        HttpServer server;
        // The port is known only once the server runs, so the data rows hold a placeholder.
        location.replace("PORT", QByteArray::number(server.url("/").port()));
        server.on("/deep/a?b=2", Answer::redirect(location, status));
        server.on(end, Answer("the end"));
        const auto [request, output] = Download::makeByteArray(server.url("/deep/a?b=2"));

        m_runner.run(*request);
        QCOMPARE(m_runner.m_ends.size(), 2);
        QCOMPARE(m_runner.m_ends == succeeded, !end.isEmpty());
        QCOMPARE(*output == "the end", !end.isEmpty());
        QCOMPARE(server.hits(end), end.isEmpty() ? 0 : 1);
        // The redirect in circles gets 20 further requests after the first one, which makes 21,
        // and then fails. In the other rows the first address is asked once.
        QCOMPARE(server.hits("/deep/a"), location == "/deep/a?b=2" ? 21 : 1);
    }

    void followsRedirectsOfUploads_data()
    {
        QTest::addColumn<int>("status");
        QTest::addColumn<QByteArray>("method"); ///< used at the new address; empty when that got no request
        QTest::addColumn<bool>("isEncrypted");  ///< whether the new address is
        // The body is posted again after 301 and 307. After 303 it has arrived, and only the
        // answer is fetched with GET. A 201 ends the upload with success and without a second
        // request, although a download does follow its address.
        QTest::newRow("sent again") << 307 << QByteArray("POST") << false;
        QTest::newRow("sent again with TLS") << 301 << QByteArray("POST") << true;
        QTest::newRow("arrived, with an answer elsewhere") << 303 << QByteArray("GET") << false;
        QTest::newRow("created something") << 201 << QByteArray() << false;
    }

    void followsRedirectsOfUploads()
    {
        QFETCH(int, status);
        QFETCH(bool, isEncrypted);
        HttpServer server;
        // The target has another port but the same host name, so the upload may go there. A change
        // of host is what sendsUploadsToNoOtherHost() covers.
        HttpServer target(isEncrypted ? HttpServer::Https : HttpServer::Http);
        server.on("/a", Answer::redirect(target.url("/x").toEncoded(), status));
        target.on("/x", Answer("the end"));
        const auto request = Upload::makeByteArray(server.url("/a"), "{}").first;

        QCOMPARE(m_runner.run(*request), succeeded);
        QCOMPARE(server.hits("/a"), 1);
        QTEST(target.lastRequest("/x").method, "method");
    }

    void sendsUploadsToNoOtherHost()
    {
        HttpServer server;
        server.on("/x", Answer("the end"));
        const auto request = Upload::makeByteArray(server.url("/a"), "{}").first;
        for (const int status : {301, 302, 303, 307, 308}) {
            // This is the same server under another name, so the names are what counts. Even 303
            // is refused, although the GET that follows it would carry no body.
            server.on("/a", Answer::redirect(server.url("/x", "localhost").toEncoded(), status));
            const QString reason = "127.0.0.1 leads on to localhost, which must not get this data.";
            QCOMPARE(m_runner.run(*request).first(), "failed: " + reason);
            QCOMPARE(request->describeFailure(), reason);
        }
        QCOMPARE(server.hits("/x"), 0);

        // The server still answers with 308, the last status of the loop, which keeps method and
        // body. The data therefore arrives at the other host once it is marked as public.
        request->markBodyAsPublic();
        QCOMPARE(m_runner.run(*request), succeeded);
        QCOMPARE(server.lastRequest("/x").body, "{}");
    }

    void neverLeavesTls()
    {
        HttpServer open;
        HttpServer server(HttpServer::Https);
        // The redirect changes the host as well, which a download may do, so the failure comes
        // from the step from HTTPS to HTTP. The single hit on "/a" shows that the encrypted
        // request itself went through.
        server.on("/a", Answer::redirect(open.url("/x").toEncoded()));
        const auto request = Download::makeByteArray(server.url("/a", "localhost")).first;
        QVERIFY(m_runner.run(*request).first().startsWith("failed: "));
        QCOMPARE(server.hits("/a"), 1);
        QCOMPARE(open.hits("/x"), 0);
    }

    void refusesUnknownCertificates()
    {
        HttpServer server(HttpServer::Https);
        // A plain manager does not know the test server's certificate, while m_runner accepts it.
        // The handshake fails before any HTTP request is sent, hence the count of zero.
        QNetworkAccessManager strict;
        const auto request = Download::makeByteArray(server.url("/a")).first;
        request->setNetwork(&strict);
        LogCapture log;
        request->start();
        QVERIFY(QSignalSpy(request.get(), &Task::finished).wait());
        QCOMPARE(request->error(), QNetworkReply::SslHandshakeFailedError);
        QCOMPARE(server.hits("/a"), 0);
        QVERIFY(log.contains(" SSL Error #1: "));
        QVERIFY(log.contains("Certificate in question:\n"));
    }

    void credentialsStayWithTheirHost()
    {
        struct ByHost : HeaderProxy
        {
            QList<RawHeader> headers(const QNetworkRequest& request) const override
            {
                return request.url().host() == "localhost" ? QList<RawHeader>{{"X-Api-Key", "of localhost"}}
                                                           : QList<RawHeader>{};
            }
        };
        HttpServer server;
        server.on("/a", Answer::redirect("/b"));
        server.on("/b", Answer::redirect(server.url("/c", "localhost").toEncoded()));
        server.on("/c", Answer::redirect(server.url("/d").toEncoded()));
        server.on("/d", Answer("text"));
        const auto request = Download::makeByteArray(server.url("/a")).first;
        request->attachHeaderProxy(new RawHeaderProxy({{"Authorization", "Bearer 1"}, {"Accept", "text/x"}}));
        request->attachHeaderProxy(new ByHost);

        QCOMPARE(m_runner.run(*request), succeeded);
        QCOMPARE(request->url(), server.url("/d"));
        QCOMPARE(server.lastRequest("/b").header("Authorization"), "Bearer 1");
        QCOMPARE(server.lastRequest("/b").header("X-Api-Key"), "");
        QCOMPARE(server.lastRequest("/c").header("Authorization"), "");
        QCOMPARE(server.lastRequest("/c").header("X-Api-Key"), "of localhost");
        QCOMPARE(server.lastRequest("/c").header("Accept"), "text/x");
        QCOMPARE(server.lastRequest("/d").header("X-Api-Key"), "");

        QCOMPARE(m_runner.run(*request), succeeded); // another run starts at the first address again
        QCOMPARE(server.hits("/a"), 2);
        QCOMPARE(server.lastRequest("/a").header("Authorization"), "Bearer 1");
    }

    void waitsOutRateLimits_data()
    {
        const auto after = [](const QByteArray& value) { return Answer(429, "slow").with("Retry-After", value); };
        const auto reset = [](const QByteArray& value) { return Answer(429).with("X-Ratelimit-Reset", value); };
        const QByteArray lastMinute = QByteArray::number(QDateTime::currentSecsSinceEpoch() - 60);
        // Builds an HTTP date. The C locale keeps the names of days and months English whatever
        // the system's language is.
        const auto date = [](int seconds) {
            const QDateTime time = QDateTime::currentDateTimeUtc().addSecs(seconds);
            return QLocale::c().toString(time, "ddd, dd MMM yyyy HH:mm:ss 'GMT'").toLatin1();
        };
        QTest::addColumn<QList<Answer>>("answers");
        QTest::addColumn<QList<int>>("waits");
        QTest::addColumn<int>("refusedWait"); ///< -1 when the request succeeds
        const Answer text("text");
        // Spaces around the number are ignored, and 60 seconds is the longest wait that is still
        // sat out. The row "too long" shows that 61 fails at once.
        QTest::newRow("as long as asked") << QList{after(" 5 "), after("60"), text} << QList{5, 60} << -1;
        QTest::newRow("no time at all") << QList{after("0"), after("soon"), after("-7"), text} << QList{0, 0, 0} << -1;
        QTest::newRow("dates") << QList{after(date(-60)), after("never GMT"), text} << QList{0, 0} << -1;
        QTest::newRow("too long") << QList{after("61")} << QList<int>{} << 61;
        // The number does not fit into an int and must end up at its maximum instead of wrapping
        // to a short or negative wait.
        QTest::newRow("far too long") << QList{after("99999999999")} << QList<int>{} << std::numeric_limits<int>::max();
        QTest::newRow("until the limit ends") << QList{reset("42"), reset("0"), text} << QList{42, 1} << -1;
        // None of these values names a usable time, so the request falls back on its own waits,
        // which double: 10, 20, 40.
        QTest::newRow("no such time") << QList{reset("soon"), reset("-9"), reset(lastMinute), text} << QList{10, 20, 40}
                                      << -1;
        QTest::newRow("two times") << QList{after("5").with("X-Ratelimit-Reset", "61"), text} << QList{5} << -1;
        QTest::newRow("closed for a while") << QList{Answer(503).with("Retry-After", "5"), text} << QList{5} << -1;
        // After waits of 10, 20 and 40 seconds the next would be 80, which is over the limit of
        // 60, so the fourth answer ends the request. In the row below, the waits are short, and
        // the fifth refusal ends it.
        QTest::newRow("not told") << QList{Answer(429)} << QList{10, 20, 40} << 80;
        QTest::newRow("too often") << QList{after("1")} << QList{1, 1, 1, 1} << 1;
    }

    void waitsOutRateLimits()
    {
        QFETCH(QList<Answer>, answers);
        QFETCH(QList<int>, waits);
        QFETCH(int, refusedWait);
        HttpServer server;
        server.answers("/a", answers);
        ScriptedDownload request(server.url("/a"), NetRequest::AcceptLocalFiles);
        request.sink().m_hasLocalData = refusedWait < 0; // ignored as long as a retry is allowed
        request.enableAutoRetry(true);
        QStringList waited;
        connect(&request, &Task::status, this, [&waited](const QString& status) {
            if (status.startsWith("Rate Limited"))
                waited << status;
        });

        m_runner.run(request);
        QStringList expected;
        for (const int wait : waits)
            expected << QString("Rate Limited: Waiting %1 second(s)").arg(wait);
        QCOMPARE(waited, expected);
        QCOMPARE(server.hits("/a"), waits.size() + 1);
        QCOMPARE(request.sink().m_inits, waits.size() + 1);
        QCOMPARE(m_runner.m_ends.size(), 2);
        if (refusedWait < 0) {
            QCOMPARE(m_runner.m_ends, succeeded);
            QCOMPARE(*request.sink().output(), "text");
        } else {
            QVERIFY(request.failReason().startsWith(
                QString("Request Rate Limited for %1 second(s): Retry After ").arg(refusedWait)));
            // The retries used up stay used up: after four waits and five hits, this run adds just
            // the sixth.
            m_runner.run(request); // the next run gets no new retries
            QCOMPARE(server.hits("/a"), waits.size() + 2);
        }
    }

    void abortsAtAnyTime_data()
    {
        QTest::addColumn<QString>("moment");
        for (const char* moment : {"before", "started", "Requesting", "sent", "Rate Limited", "receiving"})
            QTest::newRow(moment) << moment;
    }

    void abortsAtAnyTime()
    {
        QFETCH(QString, moment);
        HttpServer server;
        server.answers("/a", {Answer(429).with("Retry-After", "1"), Answer("text")});
        ScriptedDownload request(server.url("/a"), NetRequest::AutoRetry);
        // Signals pass their texts here, and the prefix picks the moment. An empty moment switches
        // the aborts off; without that check it would match everything, as every string starts
        // with an empty one.
        const auto abortAt = [&](const QString& now) {
            if (!moment.isEmpty() && now.startsWith(moment))
                QVERIFY(request.abort());
        };
        connect(&request, &Task::started, this, [&] { abortAt("started"); });
        connect(&request, &Task::status, this, abortAt);
        connect(&request, &Task::details, this, [&] { abortAt("receiving"); });

        // An abort before the start returns true but emits no end yet. It is remembered, so the
        // run that follows ends as aborted.
        abortAt("before");
        QVERIFY(!request.isFinished());
        m_runner.start(request);
        abortAt("sent");
        QCOMPARE(m_runner.waitForEnd(request), aborted);

        moment.clear();
        server.on("/a", Answer("text"));
        QCOMPARE(m_runner.run(request), succeeded);
        QVERIFY(request.abort()); // too late to have an effect
        QVERIFY(request.wasSuccessful());
        QCOMPARE(m_runner.m_ends, succeeded);
    }

    void showsProgress()
    {
        HttpServer server;
        server.on("/a", Answer::never());
        ScriptedDownload request(server.url("/a"));
        m_runner.start(request);
        auto* reply = m_runner.findChildren<QNetworkReply*>().last();

        // The server stays silent, so these made-up numbers are the only progress. The total
        // exceeds 32 bits, which shows that it is not cut short: 5'000'000'000 / 1024³ gives 4.66
        // GiB.
        emit reply->downloadProgress(2048, 5'000'000'000);
        QCOMPARE(request.getProgress(), 2048);
        QCOMPARE(request.getTotalProgress(), 5'000'000'000);
        QVERIFY2(request.getDetails().startsWith("2.00 KiB / 4.66 GiB\n"), qPrintable(request.getDetails()));

        // Within the first millisecond there is no speed.
        QTRY_VERIFY((emit reply->downloadProgress(2048, -1), request.getDetails().endsWith("(unknown)")));
        QVERIFY2(request.getDetails().startsWith("2.00 KiB / unknown\n"), qPrintable(request.getDetails()));
        emit reply->downloadProgress(0, 100);
        QVERIFY2(request.getDetails().endsWith("(unknown)"), qPrintable(request.getDetails()));
        request.abort();
    }

    void keepsSecretsOutOfTheLog()
    {
        HttpServer server;
        // Three runs use up the four answers: a success, a server error, and a redirect to "/a"
        // that leads on to a refused local file.
        server.answers("/a", {Answer("text"), Answer(500, "x"), Answer::redirect("/a"), Answer::redirect("file:///x")});
        QUrl url = server.url("/a");
        url.setUserInfo("player:s3cret");
        url.setQuery("key=s3cret");

        LogCapture log;
        for (int i = 0; i < 3; ++i) {
            const auto download = Download::makeByteArray(url).first;
            m_runner.run(*download);
            QVERIFY(!m_runner.m_ends.join(' ').contains("s3cret"));
            QVERIFY(!download->describe().contains("s3cret"));
            QVERIFY(!download->getStatus().contains("s3cret"));
        }
        QVERIFY(log.contains(server.url("/a").toString()));
        QVERIFY(!log.contains("s3cret"));
    }

    void mayGoAwayInItsOwnSignals()
    {
        HttpServer server;
        server.on("/a", Answer("text"));

        auto* atTheStart = new ScriptedDownload(server.url("/a"));
        // The object is deleted inside its own signal, so its code must touch no member after
        // emitting. std::exchange clears the variable first, which lets the test see that the
        // deletion happened.
        connect(atTheStart, &Task::status, this, [&] { delete std::exchange(atTheStart, nullptr); });
        atTheStart->start();
        QVERIFY(!atTheStart);

        auto* atTheEnd = new ScriptedDownload(server.url("/a"));
        connect(atTheEnd, &Task::succeeded, this, [&] { delete std::exchange(atTheEnd, nullptr); });
        atTheEnd->setNetwork(&m_runner);
        atTheEnd->start();
        QTRY_VERIFY(!atTheEnd);

        server.on("/a", Answer::never());
        auto* halfway = new ScriptedDownload(server.url("/a"));
        connect(halfway, &Task::details, this, [&] { delete std::exchange(halfway, nullptr); });
        halfway->setNetwork(&m_runner);
        halfway->start();
        QPointer<QNetworkReply> reply = m_runner.findChildren<QNetworkReply*>().last();
        emit reply->downloadProgress(1, 2);
        QVERIFY(!halfway);
        // The transfer is stopped at once, but the reply is in the middle of emitting its own
        // signal, so its deletion has to wait for the event loop.
        QVERIFY(reply->isFinished()); // the request's end also ends the transfer
        QTRY_VERIFY(!reply);
    }

    void outlivesTheNetwork()
    {
        HttpServer server;
        server.on("/a", Answer::never());
        ScriptedDownload request(server.url("/a"));
        // Held by pointer so that it can go before the request. The open reply is its child and
        // goes with it, and the request must not use that reply afterwards.
        auto network = std::make_unique<RequestRunner>();
        network->start(request);
        network.reset();
        QCOMPARE(request.replyStatusCode(), -1);
    }

    void classifiesErrors()
    {
        QVERIFY(isApplicationError(QNetworkReply::ContentNotFoundError));
        // Qt counts this among the content errors, but it means that the data has to be sent
        // again, not that the server turned the request down.
        QVERIFY(!isApplicationError(QNetworkReply::ContentReSendError));
        QVERIFY(!isApplicationError(QNetworkReply::ConnectionRefusedError));
        QVERIFY(isServerError(QNetworkReply::InternalServerError));
        QVERIFY(!isServerError(QNetworkReply::ContentNotFoundError));
    }
};

QTEST_GUILESS_MAIN(tst_NetRequest)
#include "tst_NetRequest.moc"
