// SPDX-License-Identifier: GPL-3.0-or-later
#include "kit/ScriptedTask.h"
#include "kit/TestLaunchHost.h"

#include <QSignalSpy>
#include <QTest>

namespace {

using State = LaunchTask::State;

/// Records the calls of the launch. Ends by itself if it has an outcome.
class ScriptedStep : public LaunchStep
{
public:
    // With EndsByHand, executeTask() returns without an outcome, so the step stays open until the
    // test ends it through one of the emit functions made public below.
    enum Outcome { Succeeds, Fails, EndsByHand };

    // The event list is kept by reference, so the steps of a test write into one list and their
    // order relative to each other can be compared. The list must outlive the step.
    ScriptedStep(LaunchTask* parent, const QString& name, QStringList& events, Outcome outcome)
        : LaunchStep(parent), m_name(name), m_events(events), m_outcome(outcome)
    {
    }

    using Task::emitAborted;
    using Task::emitFailed;
    using Task::emitSucceeded;

    bool canAbort() const override { return true; }
    // A handler decides the answer that the launch gets, and it may also end the step from inside
    // the call. Without a handler the base class answers.
    bool abort() override { return m_onAbort ? m_onAbort() : LaunchStep::abort(); }
    void proceed() override { m_events.append("proceed " + m_name); }
    void finalize() override { m_events.append("finalize " + m_name); }

    std::function<bool()> m_onAbort;

protected:
    void executeTask() override
    {
        // The start is recorded before the outcome is emitted, because the emit call may already
        // run the next step. The other way round, "start b" would come before "start a".
        m_events.append("start " + m_name);
        if (m_outcome == Succeeds)
            emitSucceeded();
        else if (m_outcome == Fails)
            emitFailed("no " + m_name);
    }

private:
    const QString m_name;
    QStringList& m_events;
    const Outcome m_outcome;
};

} // namespace

// The tests drive a launch by direct calls and look at its state right after them, without running
// the event loop. What the steps went through is compared as a list of texts in m_events, while
// m_host shows what the launch told its surroundings.
class tst_LaunchTask : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        m_host = std::make_unique<TestLaunchHost>();
        // The launch gets a plain pointer to the host, so the host has to exist first and stay
        // until the launch is gone.
        m_launch = LaunchTask::create(m_host.get());
        // One test object serves all test functions, so events of the test before would otherwise
        // show up in this one.
        m_events.clear();
    }

    void cleanup()
    {
        // The reverse order of init(): the launch goes while its host and the event list, to which
        // its steps refer, still exist.
        m_launch.reset();
        m_host.reset();
    }

    void runsStepsAndFinalizesThemBackwards()
    {
        addStep("b", ScriptedStep::Succeeds);
        // Step b was appended first, and prepending puts a before it. The expected order a, b
        // therefore proves that prependStep() does not add at the end.
        m_launch->prependStep(makeShared<ScriptedStep>(m_launch.get(), "a", m_events, ScriptedStep::Succeeds));
        connect(m_launch.get(), &Task::succeeded, this, [this] { m_events.append("succeeded"); });
        QVERIFY(m_host->m_running);
        // Set to the opposite of the expected value, so that the check below shows that a success
        // resets the flag rather than leaving it alone.
        m_host->m_lastLaunchFailed = true;

        m_launch->start();
        // Finalizing begins only after the last step has ended and runs from the last step to the
        // first. The launch reports its success after that, so a listener finds the steps already
        // finalized.
        QCOMPARE(m_events, QStringList({"start a", "start b", "finalize b", "finalize a", "succeeded"}));
        QCOMPARE(m_launch->state(), State::Finished);
        QVERIFY(!m_host->m_running);
        QVERIFY(!m_host->m_lastLaunchFailed);
    }

    void stopsAtFailedStep()
    {
        addStep("a", ScriptedStep::Succeeds);
        addStep("b", ScriptedStep::Fails);
        addStep("c", ScriptedStep::Succeeds);
        m_launch->start();
        // Step c leaves no trace at all: a step that was not started is not finalized either. The
        // failed step b is, since it had begun.
        QCOMPARE(m_events, QStringList({"start a", "start b", "finalize b", "finalize a"}));
        QCOMPARE(m_launch->failReason(), "no b");
        QCOMPARE(gameLog(*m_launch), QStringList("10 The launch failed: no b"));
        QCOMPARE(m_launch->state(), State::Failed);
        QVERIFY(!m_host->m_running);
        QVERIFY(m_host->m_lastLaunchFailed);
        // Aborting a launch that is already over counts as accepted, yet it must not replace the
        // failure with another state.
        QVERIFY(m_launch->abort());
        QCOMPARE(m_launch->state(), State::Failed);
    }

    // With nothing to wait for, the launch is over before start() returns, and the host is told
    // that nothing runs any more.
    void succeedsWithoutSteps()
    {
        m_launch->start();
        QCOMPARE(m_launch->state(), State::Finished);
        QVERIFY(m_launch->wasSuccessful());
        QVERIFY(!m_host->m_running);
    }

    void proceedsOnlyWhileWaiting()
    {
        const auto step = addStep("a", ScriptedStep::EndsByHand);
        QSignalSpy ready(m_launch.get(), &LaunchTask::readyForLaunch);
        m_launch->start();
        // The step has not paused yet, so this call has no effect. If it were passed on or
        // remembered, the list below would hold "proceed a" twice or too early.
        m_launch->proceed();
        emit step->readyForLaunch();
        QCOMPARE(ready.size(), 1);
        QCOMPARE(m_launch->state(), State::Waiting);
        m_launch->proceed();
        QCOMPARE(m_events, QStringList({"start a", "proceed a"}));
        step->emitSucceeded();
        QCOMPARE(m_launch->state(), State::Finished);
        // A late request from a step that has ended must not take the finished launch back to
        // waiting.
        emit step->progressReportingRequest();
        QCOMPARE(m_launch->state(), State::Finished);
    }

    void runsNothingWhenAbortedBeforeItsStart()
    {
        addStep("a", ScriptedStep::Succeeds);
        QVERIFY(m_launch->canAbort());
        QVERIFY(m_launch->abort());
        QVERIFY(!m_host->m_running);
        // The spy is created after the abort, so the one signal that it counts comes from start().
        // A launch aborted early thus still reports its end to whoever starts it, but runs no
        // step.
        QSignalSpy aborted(m_launch.get(), &Task::aborted);
        m_launch->start();
        QCOMPARE(aborted.size(), 1);
        QCOMPARE(m_launch->state(), State::Aborted);
        QVERIFY(m_events.isEmpty());
    }

    void endsAfterAcceptedAbort_data()
    {
        QTest::addColumn<QString>("reaction");
        // Ways in which a step can behave after it has been asked to abort. The launch has to
        // reach the same end in each case.
        for (const char* reaction : {"ends in abort", "ends later", "succeeds all the same", "pauses once more"})
            QTest::newRow(reaction) << reaction;
    }

    void endsAfterAcceptedAbort()
    {
        QFETCH(QString, reaction);
        const auto step = addStep("a", ScriptedStep::EndsByHand);
        addStep("b", ScriptedStep::Succeeds);
        // Without a handler the base class ends the step within abort(). For the other reactions
        // the handler accepts the abort but leaves the step open, so the test decides what comes
        // next.
        if (reaction != "ends in abort")
            step->m_onAbort = [] { return true; };
        QSignalSpy ready(m_launch.get(), &LaunchTask::readyForLaunch);

        m_launch->start();
        QVERIFY(m_launch->abort());
        if (reaction == "ends later") {
            // Between the accepted abort and the end of the step, the launch is already Aborted
            // but not yet over. It turns to Failed once the step has ended.
            QCOMPARE(m_launch->state(), State::Aborted);
            step->emitAborted();
        } else if (reaction == "succeeds all the same") {
            // The success comes too late to count: the launch still fails with "Aborted", and b
            // must not start.
            step->emitSucceeded();
        } else if (reaction == "pauses once more") {
            // Removing the handler lets a further abort() reach the base class, which ends the
            // step. The test itself ends nothing here, so the launch has to react to the pause, or
            // it would stay open for good.
            step->m_onAbort = {};
            emit step->readyForLaunch();
        }
        QCOMPARE(m_launch->state(), State::Failed);
        QCOMPARE(m_launch->failReason(), "Aborted");
        QCOMPARE(m_events, QStringList({"start a", "finalize a"}));
        // A pause after the abort must not be announced, or a listener would be asked to let an
        // aborted launch proceed.
        QCOMPARE(ready.size(), 0);
        QVERIFY(m_host->m_lastLaunchFailed);
    }

    void goesOnWhenStepRefusesAbort()
    {
        const auto step = addStep("a", ScriptedStep::EndsByHand);
        // A refusal changes nothing: abort() returns false, the launch stays in Running, and the
        // step can still bring it to a normal success.
        step->m_onAbort = [] { return false; };
        m_launch->start();
        QVERIFY(!m_launch->abort());
        QCOMPARE(m_launch->state(), State::Running);
        step->emitSucceeded();
        QVERIFY(m_launch->wasSuccessful());
    }

    void isOverWhenStepFailsInsteadOfAborting()
    {
        const auto step = addStep("a", ScriptedStep::EndsByHand);
        // The step ends inside the call that asks it to abort, and then refuses. The launch must
        // cope with being over when the call returns, and keep the reason "stuck" instead of
        // "Aborted". The capture is by reference because a copy of the shared pointer, stored in
        // the step's own member, would keep the step alive for ever.
        step->m_onAbort = [&step] {
            step->emitFailed("stuck");
            return false;
        };
        m_launch->start();
        QVERIFY(!m_launch->abort());
        QCOMPARE(m_launch->failReason(), "stuck");
        QCOMPARE(m_launch->state(), State::Failed);
    }

    void takesItsStepsAlong()
    {
        // The shared pointer from addStep() is a temporary that is gone after this line, so only
        // the launch keeps the step. The QPointer becomes null as soon as the step is deleted.
        const QPointer<LaunchStep> step = addStep("a", ScriptedStep::EndsByHand).get();
        m_launch->start();
        m_launch.reset();
        // No event loop has run since the reset, so a deletion that is merely scheduled for later
        // would not pass.
        QVERIFY(!step); // else its process could end while the event loop runs
    }

    void beginsWrappedTaskWhenItIsShown()
    {
        const auto task = makeShared<ScriptedTask>();
        m_launch->appendStep(makeShared<TaskStepWrapper>(m_launch.get(), task));
        QSignalSpy requests(m_launch.get(), &LaunchTask::requestProgress);
        m_launch->start();
        QCOMPARE(requests.size(), 1);
        // Starting the launch only asks for the progress to be shown. The wrapped task must not
        // run before proceed() answers that request.
        QCOMPARE(task->m_runs, 0);

        m_launch->proceed();
        task->setStatus("Downloading");
        // The signal carries a pointer to a task, not a copy of its status. A view that got it
        // before the task began therefore sees later changes as well.
        QCOMPARE(requests.first().first().value<Task*>()->getStatus(), "Downloading");
        task->logWarning("No sounds");
        task->emitFailed("404");
        // The wrapper puts its own words before the task's reason and two line breaks after it.
        // The same text becomes the fail reason and the last row of the log.
        QCOMPARE(m_launch->failReason(), "Instance update failed because: 404\n\n");
        QCOMPARE(gameLog(*m_launch), QStringList({"8 No sounds", "10 Instance update failed because: 404\n\n"}));
    }

    void abortsWrappedTask()
    {
        // Before proceed() the wrapped task has not begun, so the launch ends without calling its
        // abort(). After proceed() the abort is passed on exactly once.
        for (const bool shown : {false, true}) {
            const auto launch = LaunchTask::create(m_host.get());
            const auto task = makeShared<ScriptedTask>();
            launch->appendStep(makeShared<TaskStepWrapper>(launch.get(), task));
            launch->start();
            if (shown)
                launch->proceed();
            QVERIFY(launch->abort());
            QCOMPARE(launch->state(), State::Failed);
            QCOMPARE(task->m_aborts, shown ? 1 : 0);
        }
    }

    void sortsLinesIntoGameLog_data()
    {
        QTest::addColumn<QStringList>("lines"); // each as "level text"
        QTest::addColumn<QStringList>("rows");
        // Calling arg() with two texts fills %1 and %2 in a single pass. The %4 in the thread name
        // and percent signs in the message therefore stay as they are, and the rows show that the
        // launch does not treat them as placeholders either.
        const QString event = "1 <log4j:Event logger=\"a.B\" timestamp=\"%1\" level=\"WARN\" thread=\"T%4\">"
                              "<log4j:Message><![CDATA[%2]]></log4j:Message></log4j:Event>";
        // Noon in local time, so the rows can expect 12:00:00 in any time zone.
        const auto noon = QString::number(QDateTime(QDate(2020, 1, 1), QTime(12, 0)).toMSecsSinceEpoch());

        QTest::newRow("level in front") << QStringList{"1 !![WARN]!Low disk space"} << QStringList{"8 Low disk space"};
        // A line that comes in with level 3 keeps its level and its prefix, whereas the same kind
        // of prefix at level 1 is removed and sets the level.
        QTest::newRow("our own line") << QStringList{"3 !![WARN]!x"} << QStringList{"3 !![WARN]!x"};
        // The second line names no level and takes over the 9 of the line before it.
        QTest::newRow("stack trace") << QStringList{"1 [SEVERE] boom", "1 \tat a.B"}
                                     << QStringList{"9 [SEVERE] boom", "9 \tat a.B"};
        QTest::newRow("event") << QStringList{QString(event).arg(noon, "50% %1")}
                               << QStringList{"8 [12:00:00] [T%4/WARN] [a.B]: 50% %1"};
        // The end tag has 14 characters, so the first line is an event that is still open. The
        // line from the other stream must neither end up inside it nor wait for it, and so it
        // comes out first.
        QTest::newRow("streams apart") << QStringList{QString(event).arg(noon, "up").chopped(14), "2 plain",
                                                      "1 </log4j:Event>"}
                                       << QStringList{"0 plain", "8 [12:00:00] [T%4/WARN] [a.B]: up"};
        // An event that can't be read gives an error row followed by its raw text. That text is
        // censored too, though it did not pass as a normal line.
        QTest::newRow("bad event") << QStringList{"1 <log4j:Event logger=\"s3cret\"></log4j:Event>"}
                                   << QStringList{"9 [Log4j Parse Error] Failed to parse log4j log event: "
                                                  "log4j:Event Missing required attribute: timestamp",
                                                  "1 <log4j:Event logger=\"<TOKEN>\"></log4j:Event>"};
        QTest::newRow("secrets") << QStringList{"1 a s3cret, a s3cret", "3 s3cret", QString(event).arg(noon, "s3cret")}
                                 << QStringList{"0 a <TOKEN>, a <TOKEN>", "3 <TOKEN>",
                                                "8 [12:00:00] [T%4/WARN] [a.B]: <TOKEN>"};
    }

    void sortsLinesIntoGameLog()
    {
        QFETCH(QStringList, lines);
        m_launch->setCensorFilter({{"", "<NOTHING>"}, {"s3cret", "<TOKEN>"}});
        for (const QString& line : lines) {
            // The first word is the level and the rest is the line, with its own blanks kept: "1
            // \tat a.B" gives level 1 and "\tat a.B".
            const auto level = static_cast<MessageLevel::Enum>(line.section(' ', 0, 0).toInt());
            m_launch->onLogLines({line.section(' ', 1)}, level);
        }
        QTEST(gameLog(*m_launch), "rows");
    }

    void showsEventThatGameLeftOpen()
    {
        m_launch->setCensorFilter({{"s3cret", "<TOKEN>"}});
        const auto step = addStep("a", ScriptedStep::EndsByHand);
        m_launch->start();
        emit step->logLines({"<log4j:Event logger=\"s3cret\"", "# A fatal error"}, MessageLevel::StdOut);
        // The event is not complete, so its lines are held back, including the last one, which may
        // tell why the game died.
        QVERIFY(gameLog(*m_launch).isEmpty());
        // The end of the step gives out what is still held: one row with the line break inside, at
        // the level of its stream, and censored.
        step->emitSucceeded();
        QCOMPARE(gameLog(*m_launch), QStringList("1 <log4j:Event logger=\"<TOKEN>\"\n# A fatal error"));
    }

    void limitsGameLogByTheInstance()
    {
        // The launch already exists at this point, so it has to read the limit later than in
        // create().
        m_host->settings()->set("ConsoleMaxLines", 2);
        for (const char* line : {"a", "b", "c"})
            m_launch->onLogLine(line);
        // The limit includes the notice: "a" stays, the notice takes the place of "b", and "c" is
        // dropped.
        QCOMPARE(gameLog(*m_launch).size(), 2);
        QVERIFY(gameLog(*m_launch).last().startsWith("10 Stopped watching the game log because the log length "
                                                     "surpassed 2 lines.\nYou may"));

        m_host->settings()->set("ConsoleMaxLines", "many");
        // The expected warning has to be announced before the call that causes it. The test also
        // fails if the warning does not come.
        QTest::ignoreMessage(QtWarningMsg, "ConsoleMaxLines has nonsensical value, defaulting to 1000");
        QCOMPARE(getConsoleMaxLines(m_host->settings()), 1000);
    }

    void expandsVariables_data()
    {
        QTest::addColumn<QString>("expanded");
        // Left is the text, right the result with HOME as "/u". A name without braces reaches as
        // far as it can: "$HOMEx" asks for HOMEx, which is not set, and so stays unchanged. Names
        // may contain letters beyond ASCII, and in braces even a blank. A value that is put in is
        // not expanded again, so "$NESTED" ends as "$HOME".
        const std::pair<const char*, const char*> rows[] = {
            {"$HOME/x", "/u/x"},
            {"${HOME}x", "/ux"},
            {"$HOMEx", "$HOMEx"},
            {"$UNSET$HOME", "$UNSET/u"},
            {"${HOME", "${HOME"},
            {"${HOME $HOME", "${HOME $HOME"},
            {"cost: 5$", "cost: 5$"},
            {"$$HOME", "$$HOME"},
            {"$-$HOME", "$-/u"},
            {"${}${UNSET}", "${}${UNSET}"},
            {"$NESTED", "$HOME"},
            {"$Größe.", "5."},
            {"$EMPTY", "$EMPTY"},
            {"${A B}", "spaced"},
            {"", ""},
        };
        for (const auto& [text, expanded] : rows)
            QTest::newRow(text) << QString(expanded);
    }

    void expandsVariables()
    {
        QProcessEnvironment env;
        env.insert("HOME", "/u");
        env.insert("NESTED", "$HOME");
        env.insert("EMPTY", "");
        env.insert("Größe", "5");
        env.insert("A B", "spaced");
        // The row's name doubles as the input, so the data table needs no column for it.
        QTEST(expandVariables(QTest::currentDataTag(), env), "expanded");
    }

private:
    // Returns the step as well, so that a test can end it or set its abort handler while the
    // launch owns it too.
    shared_qobject_ptr<ScriptedStep> addStep(const QString& name, ScriptedStep::Outcome outcome)
    {
        const auto step = makeShared<ScriptedStep>(m_launch.get(), name, m_events, outcome);
        m_launch->appendStep(step);
        return step;
    }

    std::unique_ptr<TestLaunchHost> m_host;
    std::unique_ptr<LaunchTask> m_launch;
    // The steps refer to this list. As the last member it would be destroyed before m_launch,
    // which is why cleanup() resets the launch explicitly.
    QStringList m_events;
};

QTEST_GUILESS_MAIN(tst_LaunchTask)
#include "tst_LaunchTask.moc"
