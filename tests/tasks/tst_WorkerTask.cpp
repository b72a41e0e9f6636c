// SPDX-License-Identifier: GPL-3.0-or-later
#include "kit/LogCapture.h"
#include "tasks/RunToEnd.h"
#include "tasks/WorkerTask.h"

#include <QSemaphore>
#include <QSignalSpy>
#include <QTest>

// Checks how a function run in a thread pool hands its result, progress and end to the task in the
// test's thread. Semaphores hold the function at a known point, so that an abort or a deletion
// meets it in the intended state. News from the other thread arrives through the event loop, which
// is why ends are awaited with QTRY macros or runToEnd().
class tst_WorkerTask : public QObject
{
    Q_OBJECT

private slots:
    void handsOverWhatTheFunctionReturns()
    {
        WorkerTask<QThread*> task([] { return QThread::currentThread(); });
        for (int run = 0; run < 2; run++) {
            runToEnd(task);
            QVERIFY(task.wasSuccessful());
            QVERIFY(task.result() != QThread::currentThread());
        }
    }

    void endsAtOnceWhenAborted()
    {
        QThreadPool threads;
        // With one thread, the function of second stays in the queue while that of first waits at
        // the gate.
        threads.setMaxThreadCount(1);
        QSemaphore gate;
        std::atomic_int begun = 0;
        const auto work = [&] {
            begun++;
            gate.acquire();
            return 1;
        };
        WorkerTask<int> first(work, &threads);
        WorkerTask<int> second(work, &threads);
        first.start();
        second.start();
        QTRY_COMPARE(begun, 1);

        QSignalSpy ends(&first, &Task::finished);
        first.abort();
        second.abort();
        QVERIFY(first.wasAborted() && second.wasAborted());
        second.start(); // this second run must not get results of its first
        // One permit is for the function of first, which is still blocked though its task has
        // ended, the other for the new run of second.
        gate.release(2);
        QTRY_VERIFY(second.wasSuccessful());
        QCOMPARE(begun, 2); // the run that was aborted in the queue never began
        // The late return of its function does not end first again.
        QCOMPARE(ends.count(), 1);
    }

    void waitsForAFunctionThatCleansUp_data()
    {
        QTest::addColumn<bool>("asksAgain");
        QTest::newRow("it stops") << true;
        QTest::newRow("it was done already") << false;
    }

    void waitsForAFunctionThatCleansUp()
    {
        QFETCH(const bool, asksAgain);
        QSemaphore begun;
        QSemaphore gate;
        // A function that takes IsAborted is waited for: the task stays running after abort() and
        // ends as aborted only if the function asked.
        WorkerTask<bool> task([&, asksAgain](const IsAborted& isAborted) {
            begun.release();
            gate.acquire();
            return asksAgain && isAborted();
        });
        task.start();
        // Makes sure that the abort finds the function running, not queued.
        begun.acquire();
        task.abort();
        QVERIFY(task.isRunning());
        gate.release();
        QTRY_VERIFY(task.isFinished());
        QCOMPARE(task.wasAborted(), asksAgain);
    }

    void showsHowFarTheFunctionIs()
    {
        QSemaphore gate;
        WorkerTask<int> task([&gate](const IsAborted&, const ReportProgress& report) {
            report("Reading", 1, 2);
            gate.acquire();
            // Sends 1001 reports. The first, 0 of 1000, comes with the change of status and is
            // shown, as is the last; some between them are merged.
            for (int file = 0; file <= 1000; file++)
                report("Writing", file, 1000);
            return 1;
        });
        QSignalSpy status(&task, &Task::status);
        QSignalSpy progress(&task, &Task::progress);
        task.start();
        QTRY_COMPARE(progress, QList<QVariantList>{QVariantList({1, 2})});
        gate.release();
        QTRY_VERIFY(task.wasSuccessful());
        QCOMPARE(status, QList<QVariantList>({{"Reading"}, {"Writing"}}));
        QCOMPARE(progress[1], QVariantList({0, 1000}));
        QCOMPARE(progress.last(), QVariantList({1000, 1000}));
        QVERIFY(progress.size() < 1000); // updates in quick succession are merged
    }

    void canBeLetGoOf()
    {
        LogCapture log;
        QThreadPool threads;
        QSemaphore gate;
        int ends = 0;
        auto atWork = std::make_unique<WorkerTask<int>>(
            [&gate] {
                gate.acquire();
                return 1;
            },
            &threads);
        Task::Ptr done(new WorkerTask<int>([] { return 1; }, &threads));
        for (Task* task : {static_cast<Task*>(atWork.get()), done.get()})
            connect(task, &Task::finished, this, [&ends] { ++ends; });
        atWork->start();
        // The function is still blocked and goes on without its task, so it may use only what
        // outlives it, here gate.
        atWork.reset();
        gate.release();
        done->start();
        threads.waitForDone(); // the signal about the end is still queued
        // The task must be let go before the queued signal is handled; otherwise ends would become
        // 1.
        done.reset();
        QCoreApplication::processEvents();
        QCOMPARE(ends, 0);
        QVERIFY(!log.contains("disposed while running"));
    }
};

QTEST_GUILESS_MAIN(tst_WorkerTask)
#include "tst_WorkerTask.moc"
