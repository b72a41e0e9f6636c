// SPDX-License-Identifier: GPL-3.0-or-later
#include "tasks/SharedTask.h"

#include "kit/ScriptedTask.h"

#include <QTest>

// Starts several SharedTasks over one SharedWork and checks when the work behind them begins,
// stops and passes on its end. Each task from join() carries a factory that appends a ScriptedTask
// to m_works, so the size of that list tells how often work was begun, and work() is the newest
// piece. The cases end that work by hand and look at what the joined tasks make of it. init() must
// clear both members, as one object runs all cases.
class tst_SharedTask : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        m_sharedWork = {};
        m_works.clear();
    }

    void goesOnWhileSomebodyWaits()
    {
        const auto first = join();
        auto second = join();
        const auto third = join();
        for (const auto& task : {first, second, third})
            task->start();
        QCOMPARE(m_works.size(), 1);
        work().setStatus("working");
        QCOMPARE(third->getStatus(), "working");

        QVERIFY(first->abort());
        QVERIFY(first->wasAborted());
        second.reset();
        // Releasing the pointer only posts the deletion, so it is carried out here, before the
        // work is checked.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        QVERIFY(work().isRunning());
        work().emitSucceeded();
        QVERIFY(third->wasSuccessful() && first->wasAborted());

        // The old work has ended, so this start calls the factory again and m_works grows from 1
        // to 2.
        first->start();
        QCOMPARE(m_works.size(), 2);
        work().emitFailed("no luck");
        QCOMPARE(first->failReason(), "no luck");
    }

    void theLastOneStopsTheWork()
    {
        const auto first = join();
        const auto second = join();
        first->start();
        second->start();
        first->abort();
        second->abort();
        QVERIFY(work().wasAborted());
    }

    void waitsForWorkThatIsBeingStopped()
    {
        const auto first = join();
        first->start();
        // The work takes note of the abort but runs on until emitAborted() below.
        work().m_onAbort = [](ScriptedTask&) { return true; };
        first->abort();
        const auto second = join();
        const auto third = join();
        second->start();
        third->start();
        second->abort();
        QCOMPARE(m_works.size(), 1);

        work().emitAborted();
        // Only the end of the old work lets the waiting third begin a new one; second gave up
        // before that.
        QTRY_COMPARE(m_works.size(), 2);
        QVERIFY(work().isRunning() && third->isRunning() && second->wasAborted());
        work().emitSucceeded();
        QVERIFY(third->wasSuccessful());
    }

    void endsWhereThereIsNoWork()
    {
        SharedTask task(m_sharedWork, [] { return Task::Ptr(); });
        task.start();
        QVERIFY(task.wasAborted());
    }

    /// A listener may abort its task in response to any signal, and then join again.
    void canBeLeftAtAnyMoment()
    {
        const auto first = join();
        // join() sets a status before the work runs, so this aborts the task within start(), and
        // m_runs stays 0.
        const auto leaving = connect(first.get(), &Task::status, first.get(), &Task::abort);
        first->start();
        QVERIFY(first->wasAborted());
        QCOMPARE(work().m_runs, 0);
        disconnect(leaving);

        const auto second = join();
        // second has not heard of the success yet: it must end as aborted, while first begins the
        // third piece of work.
        connect(first.get(), &Task::succeeded, first.get(), [&] {
            second->abort();
            first->start();
        });
        first->start();
        second->start();
        const auto done = m_works.last();
        done->emitSucceeded();
        QVERIFY(second->wasAborted() && first->isRunning());
        QCOMPARE(m_works.size(), 3);
        // A late signal from the work of the former run must not end the new run.
        emit done->failed("late");
        QVERIFY(first->isRunning());

        connect(first.get(), &Task::started, first.get(), &Task::abort);
        work().emitFailed("no luck");
        first->start();
        QVERIFY(first->wasAborted());
        QCOMPARE(work().m_aborts, 0); // the shared work had already ended
    }

private:
    shared_qobject_ptr<SharedTask> join()
    {
        return makeShared<SharedTask>(m_sharedWork, [this] {
            m_works.append(makeShared<ScriptedTask>());
            work().setStatus("about to begin");
            return m_works.last();
        });
    }
    ScriptedTask& work() { return *m_works.last(); }

    SharedTask::SharedWork m_sharedWork;
    QList<shared_qobject_ptr<ScriptedTask>> m_works;
};

QTEST_GUILESS_MAIN(tst_SharedTask)
#include "tst_SharedTask.moc"
