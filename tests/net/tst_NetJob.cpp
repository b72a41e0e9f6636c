// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/SettingsObject.h"
#include "net/Download.h"
#include "net/NetJob.h"
#include "net/Sinks.h"

#include "kit/HttpServer.h"
#include "kit/TestServices.h"

#include <QPromise>
#include <QSignalSpy>
#include <QTest>

using Net::Download;

namespace {

/// A download whose sync to the disk lasts until the test ends it.
struct SyncingDownload : Download
{
    // Hands out the future it was given, so the sync ends exactly when the owner of the matching
    // promise says so. Copies of a QFuture share their state, so returning it by value is enough.
    struct SyncingSink : Net::ByteArraySink
    {
        explicit SyncingSink(QFuture<void> diskSync) : m_diskSync(std::move(diskSync)) {}
        QFuture<void> startDiskSync() override { return m_diskSync; }
        const QFuture<void> m_diskSync;
    };

    // Sets the address and the sink itself, because makeByteArray() would bring its own sink. The
    // promise is started before its future is passed on, so the sync counts as running until a
    // test calls finish().
    explicit SyncingDownload(const QUrl& url)
    {
        m_url = url;
        m_diskSync.start();
        m_sink = std::make_unique<SyncingSink>(m_diskSync.future());
    }
    QPromise<void> m_diskSync;
};

} // namespace

// Runs whole jobs against a local server that counts the requests for each path. m_app lives as
// long as the test object, so a setting such as NumberOfConcurrentDownloads carries over into
// later tests, as does the static s_retryUnit.
class tst_NetJob : public QObject
{
    Q_OBJECT

    TestServices m_app;
    std::unique_ptr<HttpServer> m_server;

    /// The window that offers a retry, and the attempts that each offer named.
    QPointer<QObject> m_window;
    QList<int> m_offers;

    // A width of -1 leaves the number of parallel requests to the NumberOfConcurrentDownloads
    // setting, and 0 to the job's default of 6. The outputs of the downloads are dropped, as the
    // tests look at the requests.
    NetJob::Ptr makeJob(const QList<QUrl>& urls, int width = -1)
    {
        auto job = makeShared<NetJob>("job", m_app.network(), width);
        for (const QUrl& url : urls)
            job->addNetAction(Download::makeByteArray(url).first);
        return job;
    }

    /// Returns the signal that ended the job; empty while the job waits for the player.
    QString run(NetJob& job)
    {
        // The handlers write to this local variable by reference, so they must be disconnected
        // before the function returns: a job that rests at an offer can still end later, for
        // example through answerRetry(false).
        QString end;
        connect(&job, &Task::succeeded, this, [&end] { end = "succeeded"; });
        connect(&job, &Task::failed, this, [&end](const QString& reason) { end = "failed: " + reason; });
        connect(&job, &Task::aborted, this, [&end] { end = "aborted"; });
        // A job that waits for an answer still counts as running, so a call after
        // answerRetry(true) follows the same run instead of starting a second one. The signals are
        // connected first, so an end within start() is noticed too.
        if (!job.isRunning())
            job.start();
        // Earlier offers must not count as a rest: with one on record, the wait goes on until
        // there are two or the job ends.
        const int offers = m_offers.size();
        const bool rests = QTest::qWaitFor([&] { return !end.isEmpty() || m_offers.size() > offers; }, 10'000);
        job.disconnect(this);
        return rests ? end : "never ended";
    }

    /// Lets the requests for "/a" time out until `isReached` returns true.
    bool timeOutUntil(const std::function<bool()>& isReached)
    {
        return QTest::qWaitFor([&] {
            if (isReached())
                return true;
            // The list is a snapshot for one poll: a request that the job starts in response to an
            // abort gets its turn at the next poll. Other paths are left alone, so a test can keep
            // one request pending meanwhile.
            for (QNetworkReply* reply : m_app.m_network.findChildren<QNetworkReply*>()) {
                if (reply->url().path() == "/a")
                    reply->abort(); // the time-out does just this
            }
            return false;
        });
    }

private slots:
    // Qt Test calls this before every test function and data row. It restores the manual retry
    // limit and the window callback, which doesNotAskWithoutAWindow() clears.
    void init()
    {
        m_server = std::make_unique<HttpServer>();
        m_app.settings()->reset("NumberOfManualRetries");
        m_offers.clear();
        NetJob::s_openRetryWindow = [this](NetJob& job) {
            m_offers.append(job.attempts());
            // The window has no parent and the test does not delete it, so closing it is up to the
            // job. The QPointer turns null when that happens.
            return m_window = new QObject;
        };
    }

    void runsAsManyAtOnceAsAllowed_data()
    {
        QTest::addColumn<int>("width");
        QTest::addColumn<int>("atOnce");
        QTest::newRow("as set") << -1 << 3;
        QTest::newRow("default") << 0 << 6;
        QTest::newRow("in a row") << 1 << 1;
    }

    void runsAsManyAtOnceAsAllowed()
    {
        QFETCH(int, width);
        QFETCH(int, atOnce);
        m_app.settings()->set("NumberOfConcurrentDownloads", 3);
        // Requests without an answer stay open, so the number of hits equals the number of
        // requests running at once.
        m_server->on("/a", Answer::never());
        const auto job = makeJob(QList<QUrl>(8, m_server->url("/a")), width);
        QSignalSpy progress(job.get(), &Task::progress);
        job->start();

        QTRY_COMPARE(m_server->hits("/a"), atOnce);
        QCOMPARE(job->getStatus(), QString("Executing %1 task(s) (0 out of 8 are done)").arg(atOnce));
        QCOMPARE(progress.last(), QVariantList({0, 8}));
        QCOMPARE(job->getTotalProgress(), 100); // only part of the signal, not stored
        QVERIFY(job->canAbort());
        QVERIFY(job->abort());
        QCOMPARE(m_server->hits("/a"), atOnce);
        QCOMPARE(job->getFailedActions().size(), 8);
    }

    void startsAtOnceWhatIsAddedLater()
    {
        m_server->on("/a", Answer::never());
        const auto job = makeJob({m_server->url("/a")}, 2);
        job->start();
        // With room for two, the second request brings the second hit and the third has to queue.
        // The last pass adds a fourth, and the wait afterwards gives a surplus request time to
        // show up in the count.
        for (const int hits : {1, 2, 2}) {
            QTRY_COMPARE(m_server->hits("/a"), hits);
            job->addNetAction(Download::makeByteArray(m_server->url("/a")).first);
        }
        QTest::qWait(50);
        QCOMPARE(m_server->hits("/a"), 2);
        job->abort();
    }

    void asksForMoreSmallFilesAtOnce()
    {
        m_server->on("/a", Answer::never());
        const auto job = makeJob({}, 6);
        // Raises the limit from 6 to 24 here. With 30 requests it is the limit, not a lack of
        // work, that decides the count.
        job->increaseConcurrency();
        for (int i = 0; i < 30; ++i)
            job->addNetAction(Download::makeByteArray(m_server->url("/a")).first);
        job->start();
        QTRY_COMPARE(m_server->hits("/a"), 24);
        job->abort();
    }

    void asksForMoreWhileTheDiskIsBusy()
    {
        m_server->on("/a", Answer("x"));
        // Although one transfer may run at a time, a download that only waits for the disk gives
        // its place to the next. The number of such downloads is limited too: 17 of the 20 are
        // sent, and the eighteenth goes out once a sync ends.
        const auto job = makeJob({}, 1);
        QList<shared_qobject_ptr<SyncingDownload>> requests;
        while (requests.size() < 20) {
            requests.append(makeShared<SyncingDownload>(m_server->url("/a")));
            job->addNetAction(requests.last());
        }
        job->start();
        const auto countSyncing = [&requests] {
            return std::count_if(requests.begin(), requests.end(),
                                 [](auto& request) { return request->isSyncingToDisk(); });
        };
        QTRY_COMPARE(countSyncing(), 17); // each holds an open file
        QCoreApplication::processEvents();
        QCOMPARE(m_server->hits("/a"), 17);

        requests.first()->m_diskSync.finish();
        QTRY_VERIFY(requests.first()->wasSuccessful());
        QTRY_COMPARE(m_server->hits("/a"), 18);
        job->abort();
    }

    void triesAgain_data()
    {
        QTest::addColumn<QList<Answer>>("answers");
        QTest::addColumn<int>("tries");
        QTest::addColumn<bool>("succeeds");
        QTest::newRow("well at once") << QList{Answer("x")} << 1 << true;
        QTest::newRow("well at last") << QList{Answer(500), Answer(500), Answer("x")} << 3 << true;
        // The last answer of a list is repeated, so a single 500 serves all three attempts, which
        // are the most the job makes by itself. A 404 ends them at once, even after a 500 as in
        // the last row, and so does a wait of 600 seconds.
        QTest::newRow("never well") << QList{Answer(500)} << 3 << false;
        QTest::newRow("not there") << QList{Answer(404)} << 1 << false;
        QTest::newRow("closed for a while") << QList{Answer(503).with("Retry-After", "600")} << 1 << false;
        QTest::newRow("gone meanwhile") << QList{Answer(500), Answer(404)} << 2 << false;
    }

    void triesAgain()
    {
        QFETCH(QList<Answer>, answers);
        m_server->answers("/a", answers);
        m_server->on("/b", Answer("x"));
        const auto job = makeJob({m_server->url("/a"), m_server->url("/b")});
        job->setAskRetry(false);

        QTEST(run(*job) == "succeeded", "succeeds");
        QTEST(m_server->hits("/a"), "tries");
        // A further attempt takes up just the requests that failed and queues the same objects
        // again, so neither this count nor the job's size grows.
        QCOMPARE(m_server->hits("/b"), 1);
        QCOMPARE(job->size(), 2);
        QCOMPARE(job->getFailedFiles(),
                 job->wasSuccessful() ? QStringList() : QStringList(m_server->url("/a").toString()));
        QVERIFY(m_offers.isEmpty());
    }

    void triesAgainOnlyAtRestAndInARow()
    {
        // The two requests use up the 500s, and the first repeated one then stays open. If the
        // other were sent beside it, the count would reach 4 instead of 3.
        m_server->answers("/a", {Answer(500), Answer(500), Answer::never()});
        m_server->on("/b", Answer::never());
        const auto job = makeJob({m_server->url("/a"), m_server->url("/a")});
        const auto last = Download::makeByteArray(m_server->url("/b")).first;
        job->addNetAction(last);
        QHash<QUuid, TaskStepState> steps;
        connect(job.get(), &Task::stepProgress, this,
                [&steps](const TaskStepProgress& step) { steps[step.uid] = step.state; });
        job->start();
        QTRY_COMPARE(job->getFailedActions().size(), 2);
        QCoreApplication::processEvents();
        QCOMPARE(job->attempts(), 1);

        // Brings the job to rest, which starts the second attempt. The aborted request is not
        // tried again: it is the one counted as done, while one runs and one is queued.
        last->abort();
        QTRY_COMPARE(m_server->hits("/a"), 3);
        QCOMPARE(job->getStatus(), "Executing 1 task(s) (1 out of 3 are done)");
        QVERIFY(steps.values().contains(TaskStepState::Running));
        job->abort();
    }

    /// Only the requests already running are refused; no others are sent until the limit ends.
    void waitsOutRateLimits()
    {
        // Each second of waiting lasts a millisecond, while the status text keeps the number that
        // the server sent.
        Net::NetRequest::s_retryUnit = std::chrono::milliseconds(1);
        m_server->answers("/a", QList<Answer>(6, Answer(429).with("X-Ratelimit-Reset", "42")) + QList{Answer("x")});
        const auto job = makeJob({}, 6);
        for (int i = 0; i < 60; ++i)
            job->addNetAction(Net::ApiDownload::makeByteArray(m_server->url("/a")).first);
        QSet<QUuid> waiting;
        connect(job.get(), &Task::stepProgress, this, [&waiting](const TaskStepProgress& step) {
            if (step.status == "Rate Limited: Waiting 42 second(s)")
                waiting.insert(step.uid);
        });
        QCOMPARE(run(*job), "succeeded");
        QCOMPARE(waiting.size(), 6);
        // Six refusals plus 60 answers. The requests wait and repeat by themselves, so the job
        // still counts one attempt.
        QCOMPARE(m_server->hits("/a"), 66);
        QCOMPARE(job->attempts(), 1);
    }

    /// Otherwise hundreds of requests would each wait for minutes, a few at a time.
    void waitsInVainOnlyOnce()
    {
        Net::NetRequest::s_retryUnit = std::chrono::milliseconds(20);
        m_server->on("/a", Answer(429).with("Retry-After", "1"));
        const auto job = makeJob({}, 6);
        job->setAskRetry(false);
        for (int i = 0; i < 60; ++i)
            job->addNetAction(Net::ApiDownload::makeByteArray(m_server->url("/a")).first);
        QVERIFY(run(*job).contains("was asked too often"));
        // A request gives up after four waits, so 60 of them would make at least 300 hits if each
        // found out for itself. The bound is 108: one hit per request, and twice the four repeats
        // of the six that run side by side.
        QVERIFY2(m_server->hits("/a") < 60 + 2 * 6 * 4, qPrintable(QString::number(m_server->hits("/a"))));

        m_server->on("/b", Answer("x"));
        QCOMPARE(run(*makeJob({m_server->url("/b")})), "succeeded");
        m_server->answers("/a", {Answer(429).with("Retry-After", "1"), Answer("x")});
        const auto later = makeJob({});
        later->addNetAction(Net::ApiDownload::makeByteArray(m_server->url("/a")).first);
        QCOMPARE(run(*later), "succeeded");
    }

    void leavesLongRateLimitsToThePlayer()
    {
        QList<Answer> answers;
        for (const char* seconds : {"600", "700", "800"}) // as if the requests were refused at different times
            answers.append(Answer(429).with("Retry-After", seconds));
        m_server->answers("/a", answers + answers);
        const auto job = makeJob({});
        for (int i = 0; i < 3; ++i)
            job->addNetAction(Net::ApiDownload::makeByteArray(m_server->url("/a")).first);
        QCOMPARE(run(*job), "");
        // A wait of more than 60 seconds is not sat out, so the offer comes after the first
        // attempt, with one hit per request.
        QCOMPARE(m_offers, QList({1}));
        QCOMPARE(m_server->hits("/a"), 3);

        job->answerRetry(true);
        const QString end = run(*job);
        QVERIFY2(
            end.startsWith("failed: Multiple subtasks failed\n127.0.0.1 was asked too often; please try again after"),
            qPrintable(end));
        // The three refusals name different times, yet the heading is followed by one line for the
        // server, not by one for each request.
        QCOMPARE(end.count('\n'), 1);
        QCOMPARE(m_server->hits("/a"), 6);
    }

    void asksThePlayer()
    {
        m_app.settings()->set("NumberOfManualRetries", 2);
        // Three attempts use up three 500s before the first offer and three more before the
        // second. In the last round the seventh 500 is followed by "x", which makes eight hits.
        // The job still fails, because the 404 of "/b" stands and is not asked for again.
        m_server->answers("/a", QList<Answer>(7, Answer(500)) + QList{Answer("x")});
        m_server->on("/b", Answer(404));
        const auto job = makeJob({m_server->url("/a"), m_server->url("/b")});

        QCOMPARE(run(*job), "");
        QVERIFY(job->isRunning());
        QCOMPARE(m_offers, QList({3}));
        QCOMPARE(job->getFailedActions().size(), 2);

        job->answerRetry(true);
        QCOMPARE(run(*job), "");
        QCOMPARE(m_offers, QList({3, 3}));
        QCOMPARE(m_server->hits("/a"), 6);

        job->answerRetry(true);
        QVERIFY(run(*job).startsWith("failed: ")); // the settings allow no third offer
        QCOMPARE(m_server->hits("/a"), 8);
        QCOMPARE(m_server->hits("/b"), 1);
        QCOMPARE(job->getFailedActions().size(), 1);
    }

    void asksOnceForAllThatFails()
    {
        m_app.settings()->set("NumberOfManualRetries", 9);
        m_server->on("/a", Answer(404));
        const auto job = makeJob(QList<QUrl>(6, m_server->url("/a")));
        QCOMPARE(run(*job), "");
        QCoreApplication::processEvents();
        QCOMPARE(m_offers.size(), 1);

        const QPointer<QObject> window = m_window;
        job->answerRetry(false);
        QVERIFY(job->isFinished());
        QVERIFY(job->failReason().startsWith("Multiple subtasks failed"));
        QTRY_VERIFY(!window);
    }

    void asksWhenNothingAnswersAnyMore()
    {
        m_app.settings()->set("NumberOfManualRetries", 2);
        m_server->answers("/a", QList<Answer>(5, Answer("x")) + QList{Answer::never()});
        const auto job = makeJob(QList<QUrl>(100, m_server->url("/a")), 3);
        job->start();
        QVERIFY(timeOutUntil([&] { return !m_offers.isEmpty(); }));
        // Five downloads succeed, and only a few of the other 95 may time out before the job stops
        // sending and asks. The rest stay in the job for a later yes.
        QVERIFY2(m_server->hits("/a") < 20, qPrintable(QString::number(m_server->hits("/a"))));
        QCOMPARE(job->size(), 100);

        // The URLs in the job contain the port, so the server that comes back must listen on the
        // same one. Until then, connections are refused at once.
        const quint16 port = m_server->url("/").port();
        m_server.reset();
        job->answerRetry(true); // fails without time-outs now
        QTRY_COMPARE(m_offers.size(), 2);
        QVERIFY(job->getFailedActions().size() < 20);

        m_server = std::make_unique<HttpServer>(HttpServer::Http, port);
        m_server->on("/a", Answer("x"));
        job->answerRetry(true);
        QCOMPARE(run(*job), "succeeded");
    }

    void triesAllWhenItMayNotAsk()
    {
        m_server->on("/a", Answer::never());
        m_server->on("/last", Answer("x"));
        const auto job = makeJob(QList<QUrl>(20, m_server->url("/a")) << m_server->url("/last"), 3);
        job->setAskRetry(false);
        job->start();
        QVERIFY(timeOutUntil([&] { return m_server->hits("/last") == 1; }));
        job->abort();
    }

    void goesOnAsBeforeWhenOneIsAnsweredLate()
    {
        m_server->on("/a", Answer::never());
        m_server->on("/b", Answer("x"));
        // Keeps the answer back until release(). While the requests for "/a" time out, the job
        // stops sending new ones and falls from three running requests to this one. The late
        // answer shows that the server still works, so all three places are filled again.
        m_server->holdBack("/b");
        const auto job = makeJob(QList{m_server->url("/b")} + QList<QUrl>(50, m_server->url("/a")), 3);
        job->start();
        QVERIFY(timeOutUntil([&] { return job->getStatus().startsWith("Executing 1 task(s)"); }));
        m_server->release();
        QTRY_VERIFY(job->getStatus().startsWith("Executing 3 task(s)"));
        job->abort();
    }

    void doesNotAskWithoutNetwork()
    {
        const auto job = makeJob({QUrl("http:///")}); // an invalid host, which needs no network
        QVERIFY(run(*job).startsWith("failed: "));
        QVERIFY(!job->isOnline());
        QVERIFY(m_offers.isEmpty());
    }

    void doesNotAskWithoutAWindow()
    {
        NetJob::s_openRetryWindow = {};
        m_server->on("/a", Answer(404));
        QVERIFY(run(*makeJob({m_server->url("/a")})).startsWith("failed: "));
    }

    void abortClosesTheQuestion()
    {
        m_server->on("/a", Answer(404));
        const auto job = makeJob({m_server->url("/a")});
        QCOMPARE(run(*job), "");

        QSignalSpy finished(job.get(), &Task::finished);
        QVERIFY(job->abort());
        QVERIFY(job->wasAborted());
        // This answer comes too late: it must neither revive the aborted job nor signal its end
        // twice, and no second request may be sent.
        job->answerRetry(true);
        QTRY_VERIFY(!m_window);
        QVERIFY(job->wasAborted());
        QCOMPARE(finished.size(), 1);
        QCOMPARE(m_server->hits("/a"), 1);
    }

    void takesTheQuestionAlong()
    {
        m_server->on("/a", Answer(404));
        auto job = makeJob({m_server->url("/a")});
        QCOMPARE(run(*job), "");
        job.reset();
        QTRY_VERIFY(!m_window);
    }

    void abortsBeforeTheFirstRequestIsSent_data()
    {
        QTest::addColumn<bool>("isOneTaken");
        QTest::newRow("all are queued") << false;
        QTest::newRow("one is about to start") << true;
    }

    void abortsBeforeTheFirstRequestIsSent()
    {
        QFETCH(bool, isOneTaken);
        m_server->on("/a", Answer("x"));
        const auto job = makeJob(QList<QUrl>(8, m_server->url("/a")));
        QSignalSpy aborted(job.get(), &Task::aborted);
        const auto abort = [&job] { QVERIFY(job->abort()); };
        // Aborts at the first status that the job reports. The connection is single-shot, so a
        // status caused by the abort itself cannot call abort() again.
        if (isOneTaken)
            connect(job.get(), &Task::status, this, abort, Qt::SingleShotConnection);
        job->start();
        if (!isOneTaken)
            abort();

        QTRY_COMPARE(aborted.size(), 1);
        QCoreApplication::processEvents(); // nothing restarts after the abort
        QVERIFY(job->wasAborted());
        QCOMPARE(job->getFailedActions().size(), 8);
        for (const Net::NetRequest* request : job->getFailedActions())
            QCOMPARE(request->replyStatusCode(), -1);
    }

    void startsAgainAfterAbort()
    {
        m_server->on("/a", Answer::never());
        const auto job = makeJob(QList<QUrl>(3, m_server->url("/a")), 1);
        job->start();
        QTRY_COMPARE(m_server->hits("/a"), 1);
        job->abort();

        m_server->on("/a", Answer("x"));
        QCOMPARE(run(*job), "succeeded");
        // One hit from the aborted run and three from the second: a new start also takes up the
        // request that was cut off.
        QCOMPARE(m_server->hits("/a"), 4);
    }

    void startsAgainAfterAbortedQuestion()
    {
        m_server->on("/a", Answer(404));
        const auto job = makeJob({m_server->url("/a")});
        QCOMPARE(run(*job), "");
        job->abort();
        QVERIFY(run(*job).startsWith("failed: "));
    }

    void abortBeforeTheStartOnlyMovesRequests()
    {
        const auto job = makeJob({m_server->url("/a")});
        QSignalSpy finished(job.get(), &Task::finished);
        QVERIFY(job->abort());
        QCOMPARE(finished.size(), 0);
        QCOMPARE(job->getFailedActions().size(), 1);
    }

    void leavesAnAbortedRequestAlone()
    {
        m_server->on("/a", Answer::never());
        const auto job = makeJob({});
        job->setAskRetry(false);
        const auto request = Download::makeByteArray(m_server->url("/a")).first;
        job->addNetAction(request);
        job->start();
        QTRY_COMPARE(m_server->hits("/a"), 1);
        // A request that was stopped on purpose is not repeated, unlike one that failed with a
        // 500, so the count stays at one.
        request->abort();
        QCOMPARE(run(*job), "failed: Task failed");
        QCOMPARE(m_server->hits("/a"), 1);
    }

    void endsAtOnceWithoutRequests()
    {
        const auto job = makeJob({});
        QVERIFY(job->canAbort());
        QCOMPARE(job->size(), 0);
        QCOMPARE(run(*job), "succeeded");
    }
};

QTEST_GUILESS_MAIN(tst_NetJob)
#include "tst_NetJob.moc"
