// SPDX-License-Identifier: GPL-3.0-or-later
#include "kit/TestLaunchHost.h"
#include "launch/CommandSteps.h"
#include "launch/PlayerCommand.h"
#include "launch/ServerSteps.h"
#include "launch/TextPrint.h"

#include <QSignalSpy>
#include <QTest>
#include <QTimer>

namespace {
/// Longer than a DNS label may be, so that no query leaves this machine.
const QString unaskable(64, 'a');
} // namespace

// Runs single launch steps in a real LaunchTask on top of a test host and compares the game log,
// the fail reason and the result. init() builds a fresh host and launch for each test, which
// appends its steps and then starts the launch, mostly through runLaunch(). Commands run as real
// processes, whereas DNS answers are handed in directly or cut off. Expected log lines begin with
// the number of their message level, such as 6 for Info.
class tst_LaunchSteps : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        m_host = std::make_unique<TestLaunchHost>();
        // The launch gets a plain pointer to the host, so the host is made first and cleanup()
        // destroys it last.
        m_launch = LaunchTask::create(m_host.get());
    }

    void cleanup()
    {
        m_launch.reset();
        m_host.reset();
    }

    /// A modpack may choose the name and the folder of its instance.
    void neverReadsNamesAsCommands_data()
    {
        QTest::addColumn<QStringList>("words");
        // Pasted into a shell script, this name would close a quoted string and run touch.
        const QString name = "Sky \" $(touch x)";
        // Outside a shell script a name is filled in after splitting, so its blanks and quotes
        // stay within one word. Within the script after sh -c it remains a variable for the shell
        // to expand. Braces are added where text follows: $INST_DIR$MINE becomes ${INST_DIR}nice
        // -n5, as $INST_DIRnice would be another variable. In the bash row the first $INST_NAME is
        // the script and stays, while the second is an argument and is filled in. With sudo in
        // front, env passes the name on to the shell.
        const std::pair<const char*, QStringList> rows[] = {
            {"script.sh $INST_NAME ${INST_NAME}.txt", {"script.sh", name, name + ".txt"}},
            {R"("$INST_DIR/a b.sh" -x)", {"/My Packs/1/a b.sh", "-x"}},
            {"$INST_DIR/run $UNSET", {"/My Packs/1/run", "$UNSET"}},
            {"java ${INST_JAVA_ARGS} x", {"java", "-Xms1m", "-Dx=a b", "x"}},
            {R"(run.sh "$INST_JAVA_ARGS" x)", {"run.sh", R"(-Xms1m "-Dx=a b")", "x"}},
            {"$MINE $INST_NAME", {"nice", "-n5", name}},
            {"$INST_DIR$MINE", {"/My Packs/1nice", "-n5"}},
            {R"(sh -c "echo $INST_DIR$MINE")", {"sh", "-c", "echo ${INST_DIR}nice -n5"}},
            {R"(sh -c "$MINE echo $INST_NAME $INST_JAVA_ARGS")",
             {"sh", "-c", "nice -n5 echo $INST_NAME $INST_JAVA_ARGS"}},
            {"/bin/bash -eo pipefail -lc -- $INST_NAME $INST_NAME",
             {"/bin/bash", "-eo", "pipefail", "-lc", "--", "$INST_NAME", name}},
            {R"(sudo zsh -e -c "echo $INST_NAME")",
             {"sudo", "env", "INST_NAME=" + name, "zsh", "-e", "-c", "echo $INST_NAME"}},
            {R"(env A=$INST_NAME sh -c "exec x")", {"env", "A=" + name, "sh", "-c", "exec x"}},
            {R"(sh -c "cp """$INST_DIR/a""" b")", {"sh", "-c", R"(cp "$INST_DIR/a" b)"}},
            {"bash run.sh -c $INST_NAME", {"bash", "run.sh", "-c", name}},
            {"tool -c $INST_DIR/a.cfg", {"tool", "-c", "/My Packs/1/a.cfg"}},
            {" ", {}},
        };
        // The command doubles as the name of its row, and the test reads it back from there.
        for (const auto& [command, words] : rows)
            QTest::newRow(command) << words;
    }

    void neverReadsNamesAsCommands()
    {
        QProcessEnvironment env;
        env.insert("INST_NAME", "Sky \" $(touch x)");
        env.insert("INST_DIR", "/My Packs/1");
        // This and MINE stand for several words. Unquoted they are split, with inner quotes
        // respected: -Xms1m and -Dx=a b. Within double quotes the value remains one word.
        env.insert("INST_JAVA_ARGS", R"(-Xms1m "-Dx=a b")");
        env.insert("MINE", "nice -n5");
        QTEST(wordsOfCommand(QTest::currentDataTag(), env, &QProcess::splitCommand), "words");
    }

    void runsCommand_data()
    {
        QTest::addColumn<QString>("command");
        QTest::addColumn<QString>("reason");
        QTest::addColumn<QStringList>("log");
        const QString failed = "Pre-Launch command failed with code %1.\n\n";
        const QString good = "3 Pre-Launch command ran successfully.\n\n";
        // $PLACE is known and already replaced in the log, whereas $NOBODY is left to the shell,
        // which expands it to nothing. The "/" is printed by pwd and proves the working directory.
        QTest::newRow("good") << R"(sh -c "echo in $PLACE for $NOBODY; pwd")"
                              << ""
                              << QStringList{R"(3 Running Pre-Launch command: sh -c "echo in /a/b for $NOBODY; pwd")",
                                             "0 in /a/b for", "0 /", "3 Process exited with code 0.", good};
        // The log shows the name filled in, but the shell gets it as a variable. Otherwise the
        // inner echo would run and print "a b c".
        QTest::newRow("foreign name") << R"(sh -c "echo $INST_NAME")"
                                      << ""
                                      << QStringList{R"(3 Running Pre-Launch command: sh -c "echo a $(echo b) c")",
                                                     "0 a $(echo b) c", "3 Process exited with code 0.", good};
        QTest::newRow("exit code") << R"($SHELL_COMMAND "exit 3")" << failed.arg(3)
                                   << QStringList{R"(3 Running Pre-Launch command: sh -c "exit 3")",
                                                  "3 Process exited with code 3.", "10 " + failed.arg(3)};
        // SIGSEGV has the number 11, which takes the place of the exit code. The $$ must reach the
        // shell untouched, since it stands for the shell's own process id.
        QTest::newRow("crash") << R"(sh -c "kill -SEGV $$")" << failed.arg(11)
                               << QStringList{R"(3 Running Pre-Launch command: sh -c "kill -SEGV $$")",
                                              "3 Process crashed with exitcode 11.", "10 " + failed.arg(11)};
        // Blanks make no words, so no process starts and the step succeeds after its first line.
        // That line ends in three blanks: one separator and the two of the command.
        QTest::newRow("only blanks") << "  "
                                     << "" << QStringList{"3 Running Pre-Launch command:   "};
    }

    void runsCommand()
    {
        QFETCH(QString, command);
        QFETCH(QString, reason);
        m_host->m_command = command;
        m_host->m_environment.insert("PLACE", "/a/b");
        m_host->m_environment.insert("INST_NAME", "a $(echo b) c");
        m_host->m_environment.insert("SHELL_COMMAND", "sh -c"); // must become two words
        const auto step = makeShared<PreLaunchCommand>(m_launch.get());
        step->setWorkingDirectory("/");
        m_launch->appendStep(step);
        runLaunch();
        QCOMPARE(m_launch->failReason(), reason);
        // An empty reason in a row means that the launch has to succeed.
        QCOMPARE(m_launch->wasSuccessful(), reason.isEmpty());
        QTEST(gameLog(*m_launch), "log");
    }

    void failsWithoutProgram()
    {
        m_host->m_command = "/nowhere/program";
        m_launch->appendStep(makeShared<PostLaunchCommand>(m_launch.get()));
        runLaunch();
        // A program that never started has no exit code, so the reason names 0 although the launch
        // failed.
        QCOMPARE(m_launch->failReason(), "Post-Launch command failed with code 0.\n\n");
        const QStringList log = gameLog(*m_launch);
        QCOMPARE(log.size(), 3);
        // Just the beginning is compared, because the rest is the system's own explanation.
        QVERIFY(log[1].startsWith("10 The process failed to start: "));
    }

    void killsAbortedCommand()
    {
        m_host->m_command = "sleep 100";
        m_launch->appendStep(makeShared<PreLaunchCommand>(m_launch.get()));
        QSignalSpy finished(m_launch.get(), &Task::finished);
        m_launch->start();
        QVERIFY(m_launch->abort());
        // abort() merely begins the end of a running process. The finished signal has to arrive
        // afterwards through the event loop, where wait() catches it.
        QVERIFY(finished.wait());
        QCOMPARE(m_launch->state(), LaunchTask::State::Failed);
        QVERIFY(gameLog(*m_launch).contains("9 Process was killed by user."));
    }

    void printsLinesThenLeavesLauncher()
    {
        m_launch->appendStep(makeShared<TextPrint>(m_launch.get(), QStringList{"a", "b"}, MessageLevel::Info));
        m_launch->appendStep(makeShared<QuitAfterGameStop>(m_launch.get()));
        // The launch is started from within the event loop, because a request to quit has no
        // effect before exec() runs. If the last step did not quit, exec() would not return.
        QTimer::singleShot(0, m_launch.get(), &Task::start);
        QCOMPARE(QCoreApplication::exec(), 0);
        QCOMPARE(gameLog(*m_launch), QStringList({"6 a", "6 b"}));
        QVERIFY(m_launch->wasSuccessful());
        QVERIFY2(!m_host->m_running, "A window may keep the launcher, which can play again");
    }

    void rewritesTargetByDnsAnswer_data()
    {
        using Endpoints = QList<LookupServerAddress::Endpoint>;
        QTest::addColumn<QDnsLookup::Error>("error");
        QTest::addColumn<Endpoints>("records");
        QTest::addColumn<QString>("target");
        QTest::addColumn<QString>("log");
        // The first record wins and replaces both address and port; the second is ignored.
        QTest::newRow("record") << QDnsLookup::NoError << Endpoints{{"real.host", 25570}, {"other", 1}}
                                << "real.host:25570"
                                << "3 Resolved server address %1 to real.host with port 25570\n";
        // Without a record the name that was asked for becomes the target, with the default port
        // 25565. The same holds for the error below, so a failed lookup does not stop the game.
        QTest::newRow("no record") << QDnsLookup::NoError << Endpoints() << unaskable + ":25565"
                                   << "8 Failed to resolve server address %1: the DNS lookup "
                                      "succeeded, but no records were returned.\n";
        QTest::newRow("error") << QDnsLookup::NotFoundError << Endpoints() << unaskable + ":25565"
                               << "3 Failed to resolve server address (this is NOT an error!) "
                                  "%1: gone\n";
    }

    void rewritesTargetByDnsAnswer()
    {
        QFETCH(QDnsLookup::Error, error);
        QFETCH(QList<LookupServerAddress::Endpoint>, records);
        const auto target = std::make_shared<MinecraftTarget>();
        const auto step = addLookup(unaskable, target);
        m_launch->start();
        // No event loop runs between start() and this call, so the answer made up here comes
        // before any from the real lookup. The step then finishes within the call, and the launch
        // can be checked at once.
        step->handleDnsResult(error, "gone", records);
        QVERIFY(m_launch->wasSuccessful());
        QTEST(target->address + ':' + QString::number(target->port), "target");
        QFETCH(QString, log);
        // The %1 in the expected line is the full name of the SRV query, not just the server's
        // name.
        QCOMPARE(gameLog(*m_launch), QStringList(log.arg("_minecraft._tcp." + unaskable)));
    }

    void goesOnWhenNameCannotBeAskedFor()
    {
        const auto target = std::make_shared<MinecraftTarget>();
        addLookup(unaskable, target);
        // Unlike the test above, this one runs the event loop, so the refusal comes from the real
        // lookup.
        runLaunch();
        QVERIFY(m_launch->wasSuccessful());
        QCOMPARE(target->address, unaskable);
    }

    void goesOnWhenNobodyAnswers()
    {
        // With no time to wait, the lookup is cancelled before an answer can come. The value is
        // static and stays at zero for the tests that follow.
        LookupServerAddress::s_timeout = std::chrono::milliseconds(0);
        const auto target = std::make_shared<MinecraftTarget>();
        addLookup("nobody.invalid", target);
        runLaunch();
        QVERIFY(m_launch->wasSuccessful());
        QCOMPARE(target->address, "nobody.invalid");
        QVERIFY2(gameLog(*m_launch).value(0).contains("cancelled"), qPrintable(gameLog(*m_launch).join('\n')));
    }

    void keepsTargetWhenLookupIsAborted()
    {
        // The target starts with an address of its own, so that the test can tell whether an
        // aborted lookup overwrites it.
        const auto target = std::make_shared<MinecraftTarget>(MinecraftTarget::parse("kept:1", false));
        addLookup(unaskable, target);
        m_launch->start();
        QVERIFY(m_launch->abort());
        QCOMPARE(m_launch->failReason(), "Aborted");
        QCOMPARE(target->address, "kept");
        QVERIFY(gameLog(*m_launch).isEmpty());
    }

    void printsServersInTheirOrder()
    {
        // An empty list adds nothing to the log and must not stop the launch.
        m_launch->appendStep(makeShared<PrintServers>(m_launch.get(), QStringList()));
        const QStringList names{"bad..name", "127.0.0.1", "127.0.0.1", "::1"};
        m_launch->appendStep(makeShared<PrintServers>(m_launch.get(), names));
        runLaunch();
        QCOMPARE(gameLog(*m_launch),
                 QStringList({"3 bad..name resolves to:\n  N/A\n", "3 127.0.0.1 resolves to:\n  127.0.0.1\n",
                              "3 ::1 resolves to:\n  ::1\n"}));
    }

    void readsTarget_data()
    {
        QTest::addColumn<QString>("address");
        QTest::addColumn<int>("port");
        // A port that is missing, not a number or above 65535 falls back to 25565. Brackets are
        // removed around an IPv6 address, but an unclosed one leaves the text as it is, and so do
        // several colons without brackets. Empty brackets lose their port too, whereas ":25566"
        // keeps it.
        const std::tuple<const char*, const char*, int> rows[] = {
            {"host1:25570", "host1", 25570}, {"host1", "host1", 25565},       {"host1:", "host1", 25565},
            {"host1:abc", "host1", 25565},   {"host1:65536", "host1", 25565}, {"[::1]:25570", "::1", 25570},
            {"[::1]", "::1", 25565},         {"[::1] :25570", "::1", 25570},  {"[]:25570", "", 25565},
            {"::1", "::1", 25565},           {"[::1", "[::1", 25565},         {":25566", "", 25566},
        };
        for (const auto& [text, address, port] : rows)
            QTest::newRow(text) << QString(address) << port;
    }

    void readsTarget()
    {
        const MinecraftTarget target = MinecraftTarget::parse(QTest::currentDataTag(), false);
        QTEST(target.address, "address");
        QTEST(int(target.port), "port");
        QCOMPARE(target.world, "");

        // Read as a world, the whole text is the name, colons and brackets included, and the
        // address stays empty.
        const MinecraftTarget world = MinecraftTarget::parse(QTest::currentDataTag(), true);
        QCOMPARE(world.world, QTest::currentDataTag());
        QCOMPARE(world.address, "");
    }

private:
    void runLaunch()
    {
        // The spy has to exist before start(), because a launch whose steps need no waiting can
        // finish inside that call. The signal is then already counted, and waiting for another
        // would run into the timeout.
        QSignalSpy finished(m_launch.get(), &Task::finished);
        m_launch->start();
        QVERIFY(!finished.isEmpty() || finished.wait(30000));
    }

    shared_qobject_ptr<LookupServerAddress> addLookup(const QString& name, std::shared_ptr<MinecraftTarget> target)
    {
        const auto step = makeShared<LookupServerAddress>(m_launch.get());
        step->setLookupAddress(name);
        // The test keeps a share of the target and reads there what the step has written.
        step->setOutputAddressPtr(std::move(target));
        m_launch->appendStep(step);
        // The launch holds the step as well. It is returned so that a test can hand it a DNS
        // answer.
        return step;
    }

    // Declared before m_launch so that it also outlives the launch when the members are destroyed
    // in reverse order.
    std::unique_ptr<TestLaunchHost> m_host;
    std::unique_ptr<LaunchTask> m_launch;
};

QTEST_GUILESS_MAIN(tst_LaunchSteps)
#include "tst_LaunchSteps.moc"
