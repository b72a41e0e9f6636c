// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/ProgressDialog.h"
#include "ui/common/SubTaskProgressBar.h"

#include "kit/ScriptedTask.h"

#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QTest>

using State = TaskStepState;

using End = void (*)(ScriptedTask&);

// Runs a ProgressDialog over scripted tasks and looks at the widgets inside it. Since execWithTask
// does not return until the dialog is done, the checks are put into a function that run() calls
// from the event loop of the dialog. Steps are reported through the signal of the task, and the
// visible rows are then read from top to bottom. Many checks wait with QTRY, as the dialog may
// show a report with a delay. Each test and each row of data starts with a new dialog.
class tst_ProgressDialog : public QObject
{
    Q_OBJECT

    std::unique_ptr<ProgressDialog> m_dialog;

    // Finds a widget by its object name, so renaming a widget in the dialog breaks the tests. The
    // result is null if there is no such widget, and callers use it unchecked.
    template <typename T>
    T* part(const QString& name) const
    {
        return m_dialog->findChild<T*>(name);
    }

    // Leaves out hidden rows, which the dialog may keep for later steps. The rest are sorted by
    // their position, because findChildren goes by the order of the children and not by the place
    // on the screen.
    QList<SubTaskProgressBar*> shownRows() const
    {
        QList<SubTaskProgressBar*> rows = m_dialog->findChildren<SubTaskProgressBar*>();
        rows.removeIf([](const SubTaskProgressBar* row) { return !row->isVisible(); });
        std::sort(rows.begin(), rows.end(), [](auto* a, auto* b) { return a->y() < b->y(); });
        return rows;
    }

    QStringList shownSteps() const
    {
        QStringList texts;
        for (const auto* row : shownRows())
            texts += row->findChild<QLabel*>("statusLabel")->text();
        return texts;
    }

    // The uid is computed from the name, so two calls with "a" speak of the same step, while "a"
    // and "b" are different ones.
    static TaskStepProgress step(const QString& name, State state, qint64 current = 0, qint64 total = 1)
    {
        TaskStepProgress step;
        step.uid = QUuid::createUuidV5({}, name);
        step.status = name;
        step.state = state;
        step.current = current;
        step.total = total;
        return step;
    }

    /// Runs the task in the dialog, and calls `meanwhile` before the task ends.
    int run(ScriptedTask& task, const std::function<void()>& meanwhile)
    {
        const auto checkAndEnd = [&] {
            QTRY_VERIFY(task.isRunning());
            meanwhile();
            // A failed check in meanwhile leaves just that function, so the task is still ended
            // here and the dialog does not block the test. Nothing is to be done if meanwhile has
            // closed the dialog or ended the task.
            if (m_dialog->isVisible() && task.isRunning())
                task.emitSucceeded();
        };
        // Queued before the dialog starts, so that it runs inside the event loop of execWithTask.
        // The dialog is the context, which drops the call if the dialog is gone.
        QTimer::singleShot(0, m_dialog.get(), checkAndEnd);
        return m_dialog->execWithTask(&task);
    }

private slots:
    // The tests close their last window again and again, which must not make the application quit.
    void initTestCase() { QApplication::setQuitOnLastWindowClosed(false); }
    void init() { m_dialog = std::make_unique<ProgressDialog>(); }

    void tellsHowTheTaskEnded_data()
    {
        QTest::addColumn<End>("end");
        QTest::addColumn<int>("result");
        // The plus sign turns the lambda into a plain function pointer, the type that the column
        // End needs.
        QTest::newRow("succeeded") << +[](ScriptedTask& task) { task.emitSucceeded(); } << 1;
        QTest::newRow("failed") << +[](ScriptedTask& task) { task.emitFailed("reason"); } << 0;
        QTest::newRow("aborted") << +[](ScriptedTask& task) { task.emitAborted(); } << 0;
    }

    void tellsHowTheTaskEnded()
    {
        QFETCH(End, end);
        QFETCH(int, result);
        // This task ends while it is being started, before execWithTask can wait for it. The
        // dialog must be visible by then and still return the right result.
        ScriptedTask atOnce([&](ScriptedTask& task) {
            QVERIFY(m_dialog->isVisible());
            end(task);
        });
        QCOMPARE(m_dialog->execWithTask(&atOnce), result);
        QVERIFY(!m_dialog->isVisible());

        // A task that has already ended is not started again.
        QCOMPARE(ProgressDialog().execWithTask(&atOnce), result);
        QCOMPARE(atOnce.m_runs, 1);

        m_dialog = std::make_unique<ProgressDialog>();
        ScriptedTask later;
        QCOMPARE(run(later, [&] { end(later); }), result);
    }

    // Having nothing to do counts as success.
    void acceptsNoTask() { QCOMPARE(m_dialog->execWithTask(nullptr), 1); }

    void joinsARunningTask()
    {
        ScriptedTask task;
        task.start();
        task.setStatus("<b>Unpacking</b>");
        task.setDetails("3 files");
        // 3 GiB is 3221225472, more than an int can hold, so the dialog has to compute the 75%
        // with larger numbers.
        task.setProgress(3 * (qint64(1) << 30), 4 * (qint64(1) << 30)); // in bytes, as for a large archive
        run(task, [&] {
            QCOMPARE(part<QLabel>("globalStatusLabel")->text(), "<b>Unpacking</b>");
            QCOMPARE(part<QLabel>("globalStatusLabel")->textFormat(), Qt::PlainText);
            QCOMPARE(part<QLabel>("globalStatusDetailsLabel")->text(), "3 files");
            QCOMPARE(part<QProgressBar>("globalProgressBar")->text(), "75%");

            task.setDetails("4 files");
            task.setProgress(4, 0);
            QTRY_COMPARE(part<QLabel>("globalStatusDetailsLabel")->text(), "4 files");
            QCOMPARE(part<QProgressBar>("globalProgressBar")->maximum(), 0); // a busy indicator
        });
        QCOMPARE(task.m_runs, 1);
    }

    void ownsATask()
    {
        // The QPointer becomes null when the task is deleted, which shows that the task outlives
        // its run and goes with the dialog.
        QPointer<Task> task = new ScriptedTask([](ScriptedTask& task) { task.emitSucceeded(); });
        QCOMPARE(m_dialog->execWithTask(std::unique_ptr<Task>(task)), 1);
        QVERIFY(task);
        m_dialog.reset();
        QTRY_VERIFY(!task);
    }

    void showsARowForEachRunningStep()
    {
        ScriptedTask task;
        run(task, [&] {
            QVERIFY(!part<QWidget>("taskProgressScrollArea")->isVisible());
            const int height = m_dialog->height();
            // Rows stand in the order of the first report: c, a, b. The second report of a adds no
            // row, and a step that is first heard of when it has ended gets none.
            for (const auto& [name, state] : {std::pair("c", State::Waiting),
                                              {"a", State::Running},
                                              {"b", State::Running},
                                              {"never seen", State::Succeeded},
                                              {"a", State::Running}})
                emit task.stepProgress(step(name, state));
            QTRY_COMPARE(shownSteps(), QStringList({"c", "a", "b"}));
            QTRY_VERIFY(m_dialog->height() > height);

            emit task.stepProgress(step("a", State::Failed));
            QTRY_COMPARE(shownSteps(), QStringList({"c", "b"}));
            // A step that runs again returns to its former place between c and b, not to the end.
            emit task.stepProgress(step("a", State::Running));
            QTRY_COMPARE(shownSteps(), QStringList({"c", "a", "b"}));
        });
    }

    void showsHowFarAStepIs_data()
    {
        QTest::addColumn<qint64>("current");
        QTest::addColumn<qint64>("total");
        QTest::addColumn<int>("maximum");
        QTest::addColumn<int>("value");
        // The bar runs to the largest int, whatever the total: 50 of 200 gives a quarter of
        // 2147483647, which is 536870911.75 and is cut to 536870911.
        QTest::newRow("a quarter") << qint64(50) << qint64(200) << 2147483647 << 536870911;
        // The total of 10 TiB does not fit into an int. The share of 5 bytes is less than one step
        // of the bar, hence 0.
        QTest::newRow("of a large file") << qint64(5) << 10 * (qint64(1) << 40) << 2147483647 << 0;
        QTest::newRow("more than announced") << qint64(300) << qint64(200) << 2147483647 << 2147483647;
        QTest::newRow("unknown total") << qint64(50) << qint64(-1) << 0 << 0;
    }

    void showsHowFarAStepIs()
    {
        QFETCH(qint64, current);
        QFETCH(qint64, total);
        ScriptedTask task;
        run(task, [&] {
            emit task.stepProgress(step("a", State::Running, current, total));
            QTRY_COMPARE(shownRows().size(), 1);
            const auto* bar = shownRows().first()->findChild<QProgressBar*>();
            QTEST(bar->maximum(), "maximum");
            QTEST(bar->value(), "value");
        });
    }

    void usesRowsOfEndedStepsAgain()
    {
        constexpr int atOnce = 150;
        ScriptedTask task;
        run(task, [&] {
            const auto report = [&task](int first, State state) {
                for (int i = first; i < first + atOnce; ++i)
                    emit task.stepProgress(step(QString::number(i), state));
            };
            // Four rounds report 600 different steps, 150 at a time. The limit below is 251 row
            // widgets, so rows have to be used again or deleted between the rounds.
            for (int first = 0; first < 4 * atOnce; first += atOnce) {
                report(first, State::Running);
                QTRY_COMPARE(shownRows().size(), atOnce);
                QCOMPARE(shownSteps().last(), QString::number(first + atOnce - 1));
                report(first, State::Succeeded);
                QTRY_COMPARE(shownRows().size(), 0);
            }
            QVERIFY(m_dialog->findChildren<SubTaskProgressBar*>().size() <= atOnce + 101);
        });
    }

    void skipButtonAborts()
    {
        m_dialog->setSkipButton(true, "Abort");
        auto* button = part<QPushButton>("skipButton");
        ScriptedTask task;
        QCOMPARE(run(task,
                     [&] {
                         QCOMPARE(button->text(), "Abort");
                         task.setAbortButtonText("Cancel");
                         QCOMPARE(button->text(), "Cancel");

                         // While the task can't be aborted, Escape neither closes the dialog nor
                         // reaches the task.
                         task.setAbortable(false);
                         QTest::keyClick(m_dialog.get(), Qt::Key_Escape);
                         QVERIFY(m_dialog->isVisible());
                         QCOMPARE(task.m_aborts, 0);

                         task.setAbortable(true);
                         button->click();
                     }),
                 0);
        QVERIFY(task.wasAborted());
    }

    void keysAbort_data()
    {
        QTest::addColumn<QList<Qt::Key>>("keys");
        QTest::addColumn<int>("aborts");
        QTest::newRow("Escape") << QList{Qt::Key_Escape} << 1;
        QTest::newRow("Enter only") << QList{Qt::Key_Return} << 0;
        QTest::newRow("Tab and Enter") << QList{Qt::Key_Tab, Qt::Key_Return} << 1;
    }

    void keysAbort()
    {
        QFETCH(QList<Qt::Key>, keys);
        m_dialog->setSkipButton(true, "Abort");
        ScriptedTask task;
        run(task, [&] {
            // With a row on display, a single Tab must still lead to the button.
            emit task.stepProgress(step("a", State::Running));
            QTRY_COMPARE(shownRows().size(), 1);
            QVERIFY(QTest::qWaitForWindowActive(m_dialog.get()));
            // The focus is looked up anew for each key, because Tab moves it and Enter must go to
            // the widget it moved to.
            for (const Qt::Key key : keys)
                QTest::keyClick(QApplication::focusWidget() ? QApplication::focusWidget() : m_dialog.get(), key);
        });
        QTEST(task.m_aborts, "aborts");
    }

    void outlivesItsTaskAndItsWindow()
    {
        auto task = std::make_unique<ScriptedTask>();
        QTimer::singleShot(0, task.get(), [&task] { task.reset(); });
        QCOMPARE(m_dialog->execWithTask(task.get()), 0);

        auto window = std::make_unique<QWidget>();
        // The dialog is on the stack, but its parent is deleted together with the window while the
        // dialog runs. The dialog must not be deleted along with them, and has to return 0.
        ProgressDialog dialog(new QWidget(window.get()));
        QTimer::singleShot(0, window.get(), [&window] { window.reset(); });
        ScriptedTask other;
        QCOMPARE(dialog.execWithTask(&other), 0);
    }

    void closesOnlyByEscapeWhileTheTaskRuns()
    {
        ScriptedTask task;
        QCOMPARE(run(task,
                     [&] {
                         m_dialog->close();
                         QVERIFY(m_dialog->isVisible());
                         QTest::keyClick(m_dialog.get(), Qt::Key_Escape);
                     }),
                 0);
        QVERIFY(task.isRunning());
        // The task goes on after Escape, as no skip button was set here, and ends when the dialog
        // no longer exists. Its signal must not reach the deleted dialog.
        m_dialog.reset();
        task.emitSucceeded();
    }
};

QTEST_MAIN(tst_ProgressDialog)
#include "tst_ProgressDialog.moc"
