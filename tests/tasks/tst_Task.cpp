// SPDX-License-Identifier: GPL-3.0-or-later
#include "tasks/RunToEnd.h"

#include "kit/LogCapture.h"
#include "kit/ScriptedTask.h"

#include <QSignalSpy>
#include <QTest>
#include <QTimer>

namespace {

/// The names of the life-cycle signals in the order of their emission.
QStringList* recordSignals(Task& task)
{
    // The list lives until the task emits destroyed, so the result must not be used once the task
    // is gone.
    auto* names = new QStringList;
    QObject::connect(&task, &Task::started, &task, [names] { names->append("started"); });
    QObject::connect(&task, &Task::succeeded, &task, [names] { names->append("succeeded"); });
    QObject::connect(&task, &Task::failed, &task, [names](const QString& why) { names->append("failed " + why); });
    QObject::connect(&task, &Task::aborted, &task, [names] { names->append("aborted"); });
    QObject::connect(&task, &Task::finished, &task, [names] { names->append("finished"); });
    QObject::connect(&task, &QObject::destroyed, [names] { delete names; });
    return names;
}

void expectLog(QtMsgType type, const char* pattern)
{
    // QTest fails the case if the message never comes, so this both expects and silences it. It
    // must be called before the message is logged.
    QTest::ignoreMessage(type, QRegularExpression(pattern));
}

} // namespace

// Drives tasks through start, end and abort and compares the signals, state and log that result. A
// plain ScriptedTask stays running until its case ends it, so the state between two calls can be
// checked without an event loop. Cases about deletion carry out deferred deletes by hand for the
// same reason.
class tst_Task : public QObject
{
    Q_OBJECT

private slots:
    void endsOncePerRunAndStartsAgain()
    {
        ScriptedTask task;
        task.setObjectName("Probe");
        const QStringList& names = *recordSignals(task);

        expectLog(QtDebugMsg, "^Task \"Task\\(Probe ID: [-0-9a-f]{36}\\)\" starting for the first time$");
        task.start();
        expectLog(QtWarningMsg, "while it was already running!");
        task.start();
        QCOMPARE(task.m_runs, 1);

        expectLog(QtCriticalMsg, "failed: \"no luck\"$");
        task.emitFailed("no luck");
        // The run is over, so these three calls are logged but emit nothing and leave the fail
        // reason alone.
        expectLog(QtCriticalMsg, "failed while not running!!!!: \"again\"$");
        task.emitFailed("again");
        expectLog(QtCriticalMsg, "succeeded while not running!!!!$");
        task.emitSucceeded();
        expectLog(QtCriticalMsg, "aborted while not running!!!!$");
        task.emitAborted();
        QCOMPARE(task.failReason(), "no luck");
        QCOMPARE(names, QStringList({"started", "failed no luck", "finished"}));

        expectLog(QtDebugMsg, "restarting for after failing at first$");
        task.start();
        QVERIFY(task.abort());
        expectLog(QtDebugMsg, "restarting for after being aborted by user$");
        task.start();
        task.emitSucceeded();
        // The first three entries belong to the failed run. The reason of the aborted run outlives
        // the successful one after it.
        QCOMPARE(names.mid(3), QStringList({"started", "aborted", "finished", "started", "succeeded", "finished"}));
        QCOMPARE(task.failReason(), "Aborted");
        QVERIFY(task.wasSuccessful());
    }

    void quietTaskLogsOnlyMistakes()
    {
        struct QuietTask : Task
        {
            QuietTask() : Task(false) {}
            void executeTask() override
            {
                emitSucceeded();
                // Comes after the end of the run; this mistake is logged although the constructor
                // was given false.
                emitSucceeded();
            }
        };
        LogCapture log;
        QuietTask task;
        task.start();
        QCOMPARE(log.lines().size(), 1);
        QVERIFY(log.contains("succeeded while not running!!!!"));
    }

    void keepsWarnings()
    {
        ScriptedTask task;
        QSignalSpy logged(&task, &Task::warningLogged);
        // A plain string must match the whole message, so the quotes belong to it.
        QTest::ignoreMessage(QtWarningMsg, "\"old format\"");
        task.logWarning("old format");
        QCOMPARE(task.warnings(), QStringList("old format"));
        QCOMPARE(logged.size(), 1);
    }

    void abortsOnlyWhatMayBeAborted()
    {
        ScriptedTask task;
        task.setAbortable(false);
        task.start();
        QVERIFY(!task.abort());
        QVERIFY(task.isRunning());
        task.emitSucceeded();

        task.setAbortable(true);
        // Aborting a task that has ended returns true but keeps its result.
        QVERIFY(task.abort());
        QVERIFY(task.wasSuccessful());
    }

    void doesNoWorkWhenAbortedByReceiverOfStarted()
    {
        ScriptedTask task;
        // The slot runs inside start(), before the work would begin.
        connect(&task, &Task::started, &task, &Task::abort);
        task.start();
        QCOMPARE(task.m_runs, 0);
        QVERIFY(task.isFinished());
    }

    void reportsOnlyChanges()
    {
        // Both numbers exceed 2147483647, the largest 32-bit int, so a narrower type on the way
        // would spoil them.
        const qint64 threeGigabytes = 3'000'000'000;
        ScriptedTask task;
        QSignalSpy progress(&task, &Task::progress);
        QSignalSpy status(&task, &Task::status);
        // The second pass sets the same values and must not emit again.
        for (int i = 0; i < 2; ++i) {
            task.setProgress(threeGigabytes, 2 * threeGigabytes);
            task.setStatus("Downloading");
        }
        QCOMPARE(progress, QList<QVariantList>({{threeGigabytes, 2 * threeGigabytes}}));
        QCOMPARE(task.getProgress(), threeGigabytes);
        QCOMPARE(status.size(), 1);
    }

    void mirrorsAnotherTaskButNotItsEnd()
    {
        ScriptedTask inner;
        inner.setStatus("before");
        ScriptedTask outer;
        outer.start();
        // The current status is taken over at once; later changes follow while inner runs.
        outer.propagateFromOther(&inner);
        QCOMPARE(outer.getStatus(), "before");

        inner.start();
        inner.setDetails("after");
        inner.setProgress(1, 2);
        inner.emitSucceeded();
        QCOMPARE(outer.getDetails(), "after");
        QCOMPARE(outer.getTotalProgress(), 2);
        QVERIFY(outer.isRunning());
        outer.emitSucceeded();
    }

    void showsHowItsStepEnded()
    {
        ScriptedTask step;
        ScriptedTask outer;
        outer.propagateAsStep(&step);
        QList<TaskStepState> states;
        connect(&outer, &Task::stepProgress, this, [&](const TaskStepProgress& shown) { states += shown.state; });
        step.start();
        step.emitSucceeded();
        step.start();
        step.emitFailed("no luck");
        step.start();
        step.emitAborted();
        // Three runs give three entries, so the start of a run adds none, and an aborted step is
        // shown as failed.
        QCOMPARE(states, QList({TaskStepState::Succeeded, TaskStepState::Failed, TaskStepState::Failed}));
    }

    void isWaitedFor()
    {
        // The timer fires in the event loop, so the task is still running when start() returns and
        // runToEnd() has to wait.
        ScriptedTask late(
            [](ScriptedTask& task) { QTimer::singleShot(0, &task, [&task] { task.emitFailed("late"); }); });
        runToEnd(late);
        QCOMPARE(late.failReason(), "late");
        runToEnd(*succeedingTask()); // ends before runToEnd() can wait
    }

    void mayBeReleasedInsideItsOwnSignal()
    {
        Task::Ptr task = succeedingTask();
        const QPointer<Task> watched = task.get();
        // This drops the only owner during the signal. The deletion is merely posted, so the task
        // is still there when start() returns and goes with the deferred deletes.
        connect(task.get(), &Task::succeeded, this, [&task] { task.reset(); });
        task->start();
        QVERIFY(!task);
        QVERIFY(watched);
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        QVERIFY(!watched);
    }

    void mayBeGoneBeforeItsOwnSignalReturns()
    {
        auto task = makeShared<ScriptedTask>();
        // Deletes the task inside the handler, so emitFailed() and start() must not touch its
        // members after the signal.
        const auto releaseTask = [&task] {
            task.reset();
            QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete); // as in a message box
        };
        connect(task.get(), &Task::failed, this, releaseTask);
        task->start();
        task->emitFailed("no luck");
        QVERIFY(!task);

        task = makeShared<ScriptedTask>();
        connect(task.get(), &Task::started, this, releaseTask);
        task->start();
        QVERIFY(!task);
    }
};

QTEST_GUILESS_MAIN(tst_Task)
#include "tst_Task.moc"
