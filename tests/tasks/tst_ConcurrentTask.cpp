// SPDX-License-Identifier: GPL-3.0-or-later
#include "kit/ScriptedTask.h"
#include "tasks/ConcurrentTask.h"

#include <QAbstractEventDispatcher>
#include <QSignalSpy>
#include <QTest>

namespace {

using ScriptedPtr = shared_qobject_ptr<ScriptedTask>;

// The list has the order in which the subtasks were added, and shares them with the composite. A
// test can therefore end a certain subtask by its position.
QList<ScriptedPtr> addTasks(ConcurrentTask& composite, int count)
{
    QList<ScriptedPtr> tasks;
    for (int i = 0; i < count; ++i) {
        tasks.append(makeShared<ScriptedTask>());
        composite.addTask(tasks.last());
    }
    return tasks;
}

int countRunning(const QList<ScriptedPtr>& tasks)
{
    return int(std::count_if(tasks.begin(), tasks.end(), [](const ScriptedPtr& task) { return task->isRunning(); }));
}

/// Processes all queued events, and those that they queue in turn.
void settle()
{
    // One pass is not enough, because starting a subtask is itself a queued event. The loop ends
    // when a pass finds nothing to process. Tests that need deleteLater() to have taken effect
    // send those events themselves.
    while (QAbstractEventDispatcher::instance()->processEvents(QEventLoop::AllEvents)) {
    }
}

/// Reports that it waits for the disk as long as it runs.
class SyncingTask : public ScriptedTask
{
public:
    // Tied to the running state, so it turns false by itself when the subtask ends. The test still
    // has to emit diskSyncStarted() to announce the wait.
    bool isSyncingToDisk() const override { return isRunning(); }
};

// The concurrent kind has a width of 2, and the expected numbers in the data-driven tests depend
// on it. The other two kinds run one subtask at a time. An unknown kind also gives a concurrent
// task.
std::unique_ptr<ConcurrentTask> makeComposite(const QString& kind)
{
    if (kind == "sequential")
        return std::make_unique<SequentialTask>(kind);
    if (kind == "options")
        return std::make_unique<MultipleOptionsTask>(kind);
    return std::make_unique<ConcurrentTask>(kind, 2);
}

} // namespace

class tst_ConcurrentTask : public QObject
{
    Q_OBJECT

private slots:
    void runsAtMostItsWidth()
    {
        ConcurrentTask composite("width", 3);
        const auto tasks = addTasks(composite, 5);
        QSignalSpy progress(&composite, &Task::progress);

        composite.start();
        // start() only queues the work, so nothing runs before events are processed.
        QCOMPARE(countRunning(tasks), 0);
        settle();
        QCOMPARE(countRunning(tasks), 3);
        QCOMPARE(composite.getStatus(), "Executing 3 task(s) (0 out of 5 are done)");
        QCOMPARE(composite.getStepProgress().size(), 3);

        // Ends a subtask from the middle, to show that the free place goes to the next one
        // waiting, tasks[3], while tasks[4] still waits.
        tasks[1]->emitSucceeded();
        settle();
        QVERIFY(tasks[3]->isRunning());
        QCOMPARE(countRunning(tasks), 3);

        // tasks[4] starts only when tasks[0] has ended. Settling after each step makes sure that
        // every subtask is running when its turn to succeed comes.
        for (int i : {0, 2, 3, 4}) {
            tasks[i]->emitSucceeded();
            settle();
        }
        QVERIFY(composite.wasSuccessful());
        QList<QVariantList> expected;
        // Six reports are expected, from 0 of 5 to 5 of 5: one at the start and one for each ended
        // subtask, without repeats.
        for (qint64 done = 0; done <= 5; ++done)
            expected.append({done, qint64(5)});
        QCOMPARE(progress, expected);
    }

    void runsWithoutUsableWidth()
    {
        // Taken literally, a width of 0 would let no subtask start, and the composite would never
        // end.
        ConcurrentTask composite("width", 0);
        composite.addTask(succeedingTask());
        composite.start();
        settle();
        QVERIFY(composite.wasSuccessful());
    }

    void startsTheNextWhileOneWaitsForTheDisk_data()
    {
        QTest::addColumn<QString>("kind");
        QTest::addColumn<int>("running");
        // With a width of 2, `first` and one other run at the beginning. Once `first` waits for
        // the disk, its place is free for another, which makes 3. The other kinds stay at 1, since
        // whether they go on depends on how the running subtask ends.
        QTest::newRow("concurrent") << "concurrent" << 3;
        QTest::newRow("sequential") << "sequential" << 1;
        QTest::newRow("options") << "options" << 1;
    }

    void startsTheNextWhileOneWaitsForTheDisk()
    {
        QFETCH(const QString, kind);
        const auto composite = makeComposite(kind);
        const auto first = makeShared<SyncingTask>();
        composite->addTask(first);
        const auto others = addTasks(*composite, 3);
        composite->start();
        settle();
        emit first->diskSyncStarted();
        settle();
        // The 1 stands for `first`, which still runs but is not among the others.
        QTEST(1 + countRunning(others), "running");
        // A composite that is destroyed while it runs logs a warning, so it is ended first.
        composite->abort();
    }

    void endsByPolicy_data()
    {
        // "ok" succeeds, anything else fails with that reason
        QTest::addColumn<QString>("kind");
        QTest::addColumn<QStringList>("subtasks");
        QTest::addColumn<QStringList>("reason"); // its lines, sorted; empty on success
        QTest::addColumn<int>("runs");
        QTest::newRow("nothing to do") << "concurrent" << QStringList() << QStringList() << 0;
        QTest::newRow("one fails") << "concurrent" << QStringList{"a", "ok"} << QStringList{"a"} << 2;
        // An empty reason is replaced by a general text if it is the only failure. If several
        // fail, as in "two fail silently", only the heading remains.
        QTest::newRow("one fails silently") << "concurrent" << QStringList{"", "ok"} << QStringList{"Task failed"} << 2;
        // The third subtask runs even though the first has failed: here a failure does not stop
        // the rest.
        QTest::newRow("two fail") << "concurrent" << QStringList{"b", "ok", "a"}
                                  << QStringList{"Multiple subtasks failed", "a", "b"} << 3;
        // Equal reasons are listed once.
        QTest::newRow("two fail alike") << "concurrent" << QStringList{"a", "a"}
                                        << QStringList{"Multiple subtasks failed", "a"} << 2;
        QTest::newRow("two fail silently")
            << "concurrent" << QStringList{"", ""} << QStringList{"Multiple subtasks failed"} << 2;
        QTest::newRow("no steps") << "sequential" << QStringList() << QStringList() << 0;
        QTest::newRow("all steps") << "sequential" << QStringList{"ok", "ok"} << QStringList() << 2;
        // The failure ends the sequence, so the third step never runs and the count is 2.
        QTest::newRow("second step fails") << "sequential" << QStringList{"ok", "a", "ok"} << QStringList{"a"} << 2;
        // An empty list of options is a failure, unlike an empty sequence, because no attempt has
        // succeeded.
        QTest::newRow("no option") << "options" << QStringList() << QStringList{"All attempts have failed!"} << 0;
        // The first success ends the search, so the third option is not tried.
        QTest::newRow("second option") << "options" << QStringList{"a", "ok", "ok"} << QStringList() << 2;
        QTest::newRow("no good option") << "options" << QStringList{"a", "b"}
                                        << QStringList{"All attempts have failed!"} << 2;
    }

    void endsByPolicy()
    {
        QFETCH(QString, kind);
        QFETCH(QStringList, subtasks);
        QFETCH(QStringList, reason);
        const auto composite = makeComposite(kind);
        QList<ScriptedPtr> tasks;
        for (const QString& outcome : subtasks) {
            tasks.append(outcome == "ok" ? succeedingTask() : failingTask(outcome));
            composite->addTask(tasks.last());
        }
        QSignalSpy finished(composite.get(), &Task::finished);
        composite->start();
        settle();

        QCOMPARE(finished.size(), 1);
        QCOMPARE(composite->wasSuccessful(), reason.isEmpty());
        // A success has an empty reason. Skipping empty parts turns it into an empty list, as the
        // table expects, where a plain split would give one empty line.
        QStringList lines = composite->failReason().split('\n', Qt::SkipEmptyParts);
        // The order in which the reasons are listed is left open, so both sides are compared
        // sorted.
        lines.sort();
        QCOMPARE(lines, reason);
        const auto addRuns = [](int sum, const ScriptedPtr& task) { return sum + task->m_runs; };
        // Adds up runs instead of counting subtasks, so that a subtask started twice would show.
        QTEST(std::accumulate(tasks.begin(), tasks.end(), 0, addRuns), "runs");
    }

    void namesOnlyAFewOfManyReasons()
    {
        ConcurrentTask composite("full disk", 6);
        for (int i = 0; i < 1000; ++i)
            composite.addTask(failingTask(QString::number(i)));
        composite.start();
        settle();
        // Eleven line breaks make twelve lines, the last of which is only "…", although 1000
        // subtasks failed with different reasons.
        QCOMPARE(composite.failReason().count('\n'), 11);
        QVERIFY(composite.failReason().endsWith("\n…"));
    }

    void showsSingleSubtaskAsItself()
    {
        ConcurrentTask composite("single", 6);
        const auto task = addTasks(composite, 1).first();
        QSignalSpy steps(&composite, &Task::stepProgress);
        composite.start();
        settle();
        task->setStatus("Downloading");
        task->setDetails("4 MB/s");
        // Both numbers exceed the largest 32-bit int, 2,147,483,647, so a conversion to int on the
        // way would be noticed.
        task->setProgress(3'000'000'000, 5'000'000'000);
        QCOMPARE(composite.getStatus(), "Downloading");
        QCOMPARE(composite.getDetails(), "4 MB/s");
        QCOMPARE(composite.getProgress(), 3'000'000'000);
        QCOMPARE(composite.getTotalProgress(), 5'000'000'000);

        task->emitSucceeded();
        // Read without settling first: the last report of the step has to be sent while the
        // subtask ends. It keeps the progress reached, 3 of 5 billion, and is not raised to the
        // total.
        const auto last = steps.last().first().value<TaskStepProgress>();
        QCOMPARE(last.uid, task->getUid());
        QCOMPARE(last.state, TaskStepState::Succeeded);
        QCOMPARE(last.current, 3'000'000'000);
        QVERIFY(composite.getStepProgress().isEmpty());
        settle();
    }

    // The listeners use the composite as their context object. If it dropped all connections from
    // a subtask to itself when that subtask ends, it would cut these as well. Both ends have to be
    // heard: the success of the first subtask and the abort of the second.
    void leavesWhatOthersConnected()
    {
        ConcurrentTask composite("heard by others", 1);
        const auto tasks = addTasks(composite, 2);
        int ends = 0;
        for (const auto& task : tasks)
            connect(task.get(), &Task::finished, &composite, [&ends] { ++ends; });
        composite.start();
        settle();
        tasks[0]->emitSucceeded();
        settle();
        composite.abort();
        QCOMPARE(ends, 2);
    }

    void abortsWhileNothingRuns_data()
    {
        QTest::addColumn<QString>("kind");
        for (const char* kind : {"concurrent", "sequential", "options"})
            QTest::newRow(kind) << kind;
    }

    void abortsWhileNothingRuns()
    {
        QFETCH(QString, kind);
        const auto composite = makeComposite(kind);
        QSignalSpy aborted(composite.get(), &Task::aborted);
        QSignalSpy finished(composite.get(), &Task::finished);

        // Aborting an idle composite is accepted and signalled, but does not count as finished,
        // and the composite can still be started afterwards.
        QVERIFY(composite->abort()); // before start()
        QVERIFY(!composite->isFinished());
        QCOMPARE(finished.size(), 1);

        auto tasks = addTasks(*composite, 1);
        composite->start();
        // Comes before any event is processed, so the start is still queued. The subtask must not
        // run when settle() delivers it.
        QVERIFY(composite->abort());
        settle();
        QCOMPARE(tasks.first()->m_runs, 0);
        QVERIFY(composite->wasAborted());

        // abort between two subtasks
        tasks = addTasks(*composite, 4);
        composite->start();
        settle();
        // Ends what is running without settling, so the start of the next subtask is still queued
        // when abort() is called. With the concurrent kind, two of the four have run by then,
        // otherwise one.
        for (const auto& task : tasks) {
            if (task->isRunning())
                task->emitSucceeded();
        }
        const int runs = kind == "concurrent" ? 2 : 1;
        QVERIFY(composite->abort());
        settle();
        QVERIFY(composite->wasAborted());
        QCOMPARE(std::count_if(tasks.begin(), tasks.end(), [](const auto& task) { return task->m_runs > 0; }), runs);
        // One signal for each of the three calls of abort(), none of them doubled.
        QCOMPARE(aborted.size(), 3);
        QCOMPARE(finished.size(), 3);
    }

    void neverStartsSubtaskAfterAbort()
    {
        ConcurrentTask composite("late start", 1);
        const auto task = addTasks(composite, 1).first();
        task->setAbortable(false); // has no effect before the subtask has started
        // The first status names the subtask, whose own start is still queued at that time.
        connect(&composite, &Task::status, &composite, &Task::abort);
        composite.start();
        settle();
        QCOMPARE(task->m_runs, 0);
        QCOMPARE(composite.failReason(), "Aborted");
    }

    void neverStartsSubtaskOfDestroyedComposite()
    {
        auto composite = std::make_unique<ConcurrentTask>("gone", 1);
        const auto task = addTasks(*composite, 1).first();
        // Lets go of the composite and deletes it later, since deleting it at once would destroy
        // it in the middle of its own signal.
        connect(composite.get(), &Task::status, this, [&composite] { composite.release()->deleteLater(); });
        composite->start();
        // Has to be set before the composite is destroyed. The test also fails if this warning
        // does not come.
        QTest::ignoreMessage(QtWarningMsg, QRegularExpression("disposed while running!$"));
        settle();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        // Gives a start that is still queued after the deletion the chance to run, which must not
        // happen.
        settle();
        QCOMPARE(task->m_runs, 0);
    }

    void asksEverySubtaskToAbort()
    {
        ConcurrentTask composite("refusal", 3);
        const auto tasks = addTasks(composite, 3);
        for (const auto& task : tasks)
            task->setAbortable(false);
        composite.start();
        settle();
        QVERIFY(!composite.abort());
        QCOMPARE(composite.failReason(), "Failed to abort all running tasks.");
        for (const auto& task : tasks) {
            // Each has been asked exactly once, so the first refusal does not keep the composite
            // from asking the others.
            QCOMPARE(task->m_aborts, 1);
            task->emitSucceeded();
        }
        settle();
        // The refused abort has already ended the composite as failed. That the subtasks succeed
        // later does not change it.
        QVERIFY(!composite.wasSuccessful());
    }

    void endsAbortedWhateverSubtasksDoInAbort_data() { abortsWhileNothingRuns_data(); }

    // The subtasks end inside the composite's call of abort(), so it hears of their success or
    // failure while it is still aborting. With three subtasks, at least one is waiting in every
    // kind, and a success must not start it. The composite has to end once, as aborted, in all
    // nine combinations.
    void endsAbortedWhateverSubtasksDoInAbort()
    {
        QFETCH(QString, kind);
        using Ending = void (*)(ScriptedTask&);
        const Ending endings[] = {
            [](ScriptedTask& task) { task.emitAborted(); },
            [](ScriptedTask& task) { task.emitFailed("killed"); },
            [](ScriptedTask& task) { task.emitSucceeded(); },
        };
        for (const Ending ending : endings) {
            const auto composite = makeComposite(kind);
            for (const auto& task : addTasks(*composite, 3)) {
                task->m_onAbort = [ending](ScriptedTask& subtask) {
                    ending(subtask);
                    return true;
                };
            }
            QSignalSpy finished(composite.get(), &Task::finished);
            composite->start();
            settle();
            QVERIFY(composite->abort());
            settle();
            QVERIFY(composite->wasAborted());
            QCOMPARE(finished.size(), 1);
        }
    }

    void startsAgainAfterAbort()
    {
        ConcurrentTask composite("again", 1);
        const auto old = addTasks(composite, 1).first();
        old->m_onAbort = [](ScriptedTask&) { return true; }; // accepts the abort, but keeps running
        composite.start();
        settle();
        QVERIFY(composite.abort());

        const auto fresh = addTasks(composite, 1).first();
        composite.start();
        settle();
        // The width is 1 and `old` still runs, so a subtask left over from the aborted run does
        // not take up a place in the new one.
        QVERIFY(fresh->isRunning());
        // This failure belongs to the earlier run and must neither end the new one nor spoil its
        // result.
        old->emitFailed("too late");
        settle();
        QVERIFY(composite.isRunning());
        fresh->emitSucceeded();
        settle();
        QVERIFY(composite.wasSuccessful());
    }

    void remembersFailuresUntilCleared()
    {
        ConcurrentTask composite("again", 1);
        composite.addTask(failingTask("a"));
        // No subtask is added after the first round, yet the second round fails too, because the
        // failure is remembered. After clear() there is nothing left to do or to report, so the
        // third succeeds.
        for (const bool cleared : {false, false, true}) {
            if (cleared)
                composite.clear();
            composite.start();
            settle();
            QCOMPARE(composite.wasSuccessful(), cleared);
        }
    }

    void survivesClearWhileRunning()
    {
        ConcurrentTask composite("cleared", 2);
        const auto tasks = addTasks(composite, 3);
        composite.start();
        settle();
        // Two subtasks are running and one is waiting. The waiting one is dropped, while the
        // composite still has to take reports from the running ones and wait for their end.
        composite.clear();
        tasks[0]->setProgress(1, 2);
        tasks[0]->emitSucceeded();
        tasks[1]->emitSucceeded();
        settle();
        QVERIFY(composite.wasSuccessful());
        QCOMPARE(tasks[2]->m_runs, 0);
    }

    void letsGoOfEndedSubtasksWhenCleared()
    {
        ConcurrentTask composite("cleared", 1);
        // The list with the shared pointers is gone after this line, so the composite is the one
        // that keeps the subtask alive, and the QPointer shows when it is deleted.
        const QPointer<ScriptedTask> task = addTasks(composite, 1).first().get();
        composite.start();
        settle();
        task->emitSucceeded();
        settle();
        // An ended subtask is kept until clear() is called.
        QVERIFY(task);
        composite.clear();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        QVERIFY(!task);
    }
};

// No widgets are needed, but an application object is: settle() uses the event dispatcher that
// comes with it.
QTEST_GUILESS_MAIN(tst_ConcurrentTask)
#include "tst_ConcurrentTask.moc"
