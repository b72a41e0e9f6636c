// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/ProgressWidget.h"

#include "kit/ScriptedTask.h"

#include <QLabel>
#include <QProgressBar>
#include <QTest>
#include <QTimer>

// Checks what ProgressWidget shows for a task that it gets through watch(), start() or exec().
// Most tests use a ScriptedTask, whose status, progress and end they trigger by hand, and look at
// the label and the bar directly afterwards.
class tst_ProgressWidget : public QObject
{
    Q_OBJECT

private slots:
    void followsOneTask()
    {
        ProgressWidget widget;
        const auto* label = widget.findChild<QLabel*>();
        const auto* bar = widget.findChild<QProgressBar*>();
        ScriptedTask first;
        widget.watch(&first);
        // Watching null does not let go of the first task, whose start still shows the widget.
        widget.watch(nullptr);
        QVERIFY(!widget.isVisible());
        first.start();
        QVERIFY(widget.isVisible());
        first.setStatus("Searching");
        first.setProgress(1, 4);
        QCOMPARE(label->text(), "Searching");
        QCOMPARE(bar->text(), "25%");

        widget.hide();
        ScriptedTask second;
        second.start();
        // The second task is running already, so watching it has to show the widget without a
        // start signal.
        widget.watch(&second);
        QVERIFY(widget.isVisible());
        // Nothing from the first task may get through any more. The label keeps its old text.
        first.setStatus("Still searching");
        first.setProgress(2, 4);
        first.emitFailed("Nobody cares");
        QCOMPARE(label->text(), "Searching");
        QCOMPARE(bar->maximum(), 0); // a busy indicator
        // A total of one step says nothing about progress, so the bar stays busy.
        second.setProgress(0, 1);
        QCOMPARE(bar->maximum(), 0);

        second.emitFailed("No network");
        QCOMPARE(label->text(), "No network");
        QVERIFY(widget.isVisible());
    }

    void hidesWhenDone()
    {
        ProgressWidget widget(nullptr, false);
        widget.setHideWhenDone(true);
        for (const auto& task : {succeedingTask(), failingTask("reason")}) {
            widget.start(task.get());
            // The task is not yet running when start() returns; it runs from the event loop.
            QVERIFY(!task->isRunning());
            QTRY_VERIFY(task->isFinished());
            QVERIFY(!widget.isVisible());
        }
    }

    void waitsForTheEnd()
    {
        ProgressWidget widget;
        QVERIFY(widget.exec(succeedingTask()));
        QVERIFY(!widget.exec(failingTask("reason")));

        const auto running = makeShared<ScriptedTask>();
        running->start();
        // Fires only once exec() has its event loop running. The task must not be started a second
        // time, so its runs stay at 1.
        QTimer::singleShot(0, running.get(), [&running] { running->emitSucceeded(); });
        QVERIFY(widget.exec(running));
        QCOMPARE(running->m_runs, 1);
    }

    void outlivesItsTask()
    {
        ProgressWidget widget;
        // The task is destroyed at the end of this statement, while the widget still watches it.
        widget.watch(std::make_unique<ScriptedTask>().get());
        QVERIFY(widget.exec(succeedingTask()));
    }

    void formatsTheProgress()
    {
        ProgressWidget widget;
        const auto* bar = widget.findChild<QProgressBar*>();
        widget.progressFormat("%v of %m");
        ScriptedTask task;
        widget.watch(&task);
        task.setProgress(3, 7);
        QCOMPARE(bar->text(), "3 of 7");
        widget.progressFormat("");
        QVERIFY(!bar->isTextVisible());
        widget.reset();
        // QProgressBar puts its value one below the minimum on a reset.
        QCOMPARE(bar->value(), -1);
    }
};

QTEST_MAIN(tst_ProgressWidget)
#include "tst_ProgressWidget.moc"
