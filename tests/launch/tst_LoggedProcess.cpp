// SPDX-License-Identifier: GPL-3.0-or-later
#include "launch/LoggedProcess.h"

#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>

using State = LoggedProcess::State;

namespace {

/// Runs a shell script and keeps the lines that it logs, each after the number of its level.
struct Script
{
    explicit Script(const QString& text)
    {
        // Connected before the start, so that no output is missed. The handler refers to this
        // object, which therefore must not be moved.
        QObject::connect(&process, &LoggedProcess::log, &process, [this](const QStringList& lines, MessageLevel level) {
            for (const QString& line : lines)
                log << QStringLiteral("%1 %2").arg(int(MessageLevel::Enum(level))).arg(line);
            // Counts signals and not lines, so a signal without any complete line counts as well.
            batches++;
        });
        process.start("/bin/sh", {"-c", text});
    }

    bool ends() { return process.waitForFinished(); }

    /// Answers the script's next `read`, once its output so far has arrived.
    void proceedAfterBatch(int batch)
    {
        // Runs the event loop until the output is here. Only then does the script go on, which
        // fixes where its output is cut into pieces.
        QTRY_VERIFY(batches >= batch);
        process.write("\n");
    }

    LoggedProcess process;
    QStringList log;
    int batches = 0;
};

} // namespace

class tst_LoggedProcess : public QObject
{
    Q_OBJECT

private slots:
    void joinsWhatArrivesInPieces()
    {
        // The "b" has no line break yet and must wait, without mixing with the error line of the
        // other stream. The third piece ends within a character: \303 and \251 together are one
        // "é" in UTF-8. Each stream therefore has to keep both its open line and its open
        // character, which gives "bc é".
        Script script(
            "printf 'a\\nb'; read x; printf 'error\\n' >&2; read x; printf 'c \\303'; read x; printf '\\251\\n'");
        // The third piece completes no line, yet a third signal is needed to go on. The process
        // must send one even then.
        for (int batch = 1; batch <= 3; batch++)
            script.proceedAfterBatch(batch);
        QVERIFY(script.ends());
        QCOMPARE(script.log, QStringList({"1 a", "2 error", "1 bc \u00e9", "3 Process exited with code 0."}));
    }

    void keepsTheLastWords()
    {
        // A carriage return before a line break belongs to the line's end, while a single one is
        // dropped, hence "50%60%". "out" and "err" have no line break and are given out when the
        // process ends.
        Script script("printf 'x\\r\\n50%%\\r60%%\\n\\nout'; printf 'err' >&2; exit 3");
        QVERIFY(script.ends());
        // Checked before sorting: the exit message has to come after all output, including the
        // unfinished lines.
        QCOMPARE(script.log.last(), "3 Process exited with code 3.");
        script.log.sort(); // the streams arrive in any order
        QCOMPARE(script.log, QStringList({"1 ", "1 50%60%", "1 out", "1 x", "2 err", "3 Process exited with code 3."}));
        QCOMPARE(script.process.state(), State::Finished);
        QCOMPARE(script.process.exitCode(), 3);
    }

    void tellsACrashFromAKill()
    {
        // The shell sends the signal to itself, as $$ is its own process number. The 11 in the
        // message is the number of that signal.
        Script crashing("kill -SEGV $$");
        QVERIFY(crashing.ends());
        QCOMPARE(crashing.log, QStringList("3 Process crashed with exitcode 11."));
        QCOMPARE(crashing.process.state(), State::Crashed);

        // Through exec the shell becomes the sleeping program, so there is just one process to
        // kill. This end is by a signal too, but since kill() asked for it, it counts as an abort
        // and not as a crash.
        Script killed("exec sleep 100");
        QVERIFY(killed.process.waitForStarted());
        killed.process.kill();
        QVERIFY(killed.ends());
        QCOMPARE(killed.log, QStringList("9 Process was killed by user."));
        QCOMPARE(killed.process.state(), State::Aborted);
    }

    void reportsItsStates()
    {
        LoggedProcess process;
        QList<State> states;
        QStringList log;
        connect(&process, &LoggedProcess::stateChanged, this, [&](State state) { states << state; });
        connect(&process, &LoggedProcess::log, this, [&](const QStringList& lines) { log << lines; });

        process.start("/nowhere/program", {});
        // The failure may be reported only after start() has returned, so the test waits for it.
        QTRY_COMPARE(process.state(), State::FailedToStart);
        QCOMPARE(log, QStringList("The process failed to start: " + process.errorString()));

        QTest::ignoreMessage(QtWarningMsg, "Wrong state change for process from state 2 to 1");
        // The same object is used again after the failure. The state list must show a complete
        // second run, from Starting to Finished.
        process.start("/bin/true", {});
        QVERIFY(process.waitForFinished());
        QCOMPARE(states, QList<State>({State::Starting, State::FailedToStart, State::Starting, State::Running,
                                       State::Finished}));
    }

    /// Also ends the processes that the child has started.
    void takesItsChildAlongUnlessDetachable()
    {
        // The process that the script starts continues when its standard input is closed.
        QTemporaryDir folder;
        const auto start = [&](const QString& file, bool detachable, bool kill) {
            LoggedProcess process;
            process.setWorkingDirectory(folder.path());
            process.setDetachable(detachable);
            // The inner process ignores the terminate signal, reports with an empty line that it
            // is ready, and then reads until its input closes. Only then does it write the file,
            // so the file proves that it outlived the LoggedProcess. Descriptor 3 passes on the
            // script's input, because a shell gives background commands an empty one.
            process.start("/bin/sh", {"-c", "exec 3<&0; (trap '' TERM; echo; cat <&3; echo > " + file + ") & wait"});
            // Waits for that empty line, so that the inner process already ignores the signal when
            // the end comes.
            QVERIFY(process.waitForReadyRead());
            // Destroys the object while its process still runs, which is the case that
            // setDetachable() decides.
            if (!kill)
                return;
            process.kill();
            QVERIFY(process.waitForFinished());
        };
        QTest::ignoreMessage(QtWarningMsg, QRegularExpression("^QProcess: Destroyed while process"));
        // Being detachable does not protect from kill(): the inner process has to end as well.
        start("killed", true, true);
        start("left", false, false);
        start("detached", true, false);
        // The detached process is started last. Once its file exists, the other two have had even
        // more time to write theirs, so their absence means that they were ended.
        QTRY_VERIFY(QFile::exists(folder.filePath("detached")));
        QCOMPARE(QDir(folder.path()).entryList(QDir::Files), QStringList("detached"));
    }
};

QTEST_GUILESS_MAIN(tst_LoggedProcess)
#include "tst_LoggedProcess.moc"
