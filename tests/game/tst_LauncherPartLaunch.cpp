// SPDX-License-Identifier: GPL-3.0-or-later
#include "game/LauncherPartLaunch.h"

#include "accounts/AuthSession.h"
#include "core/BuildConfig.h"
#include "core/FileSystem.h"
#include "core/Platform.h"
#include "kit/LogCapture.h"
#include "kit/TestGame.h"
#include "kit/TestLaunchHost.h"
#include "tasks/RunToEnd.h"

#include <QApplication>
#include <QJsonArray>
#include <QSignalSpy>
#include <QTest>
#include <QWidget>

#include <signal.h>

namespace {

/// Writes a stand-in for Java, which records how it was started and the launch script, and then runs `rest`.
void writeRecordingJava(const QByteArray& rest = "exit 0")
{
    // The files are named after $0, so they land beside the script although it runs in the game's
    // folder. Each input line is recorded before it is examined, so the deciding command is the
    // last one noted. "abort" exits with 1 and skips `rest`, while "launch" leaves the loop and
    // lets `rest` play the game.
    FS::write("java", "#!/bin/sh\n"
                      "pwd >$0.folder\n"
                      "env >$0.environment\n"
                      "printf '%s\\n' \"$@\" >$0.arguments\n"
                      "while IFS= read -r line; do\n"
                      "    printf '%s\\n' \"$line\" >>$0.input\n"
                      "    case $line in abort) exit 1 ;; launch) break ;; esac\n"
                      "done\n" +
                          rest + '\n');
    // The system needs the execute bit to start the script, and the shell needs to read it.
    QFile::setPermissions("java", QFile::ReadOwner | QFile::ExeOwner);
}

// Returns the recorded lines. Dropping the final line break avoids an extra empty entry, so
// "a\nb\n" gives "a" and "b". The file must already exist and hold at least one line.
QStringList noted(const QString& what)
{
    return QString::fromUtf8(FS::read("java." + what)).chopped(1).split('\n');
}

} // namespace

// Runs a launch with a single LauncherPartLaunch step against a shell script in place of Java. A
// test adds a game, writes the script and passes a callback that decides what happens once the
// launch is ready. Afterwards it compares the files the script left, the game log and the failure
// reason.
class tst_LauncherPartLaunch : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase()
    {
        // Some tests hide their only window, which must not make Qt quit the application in the
        // middle of a launch.
        QApplication::setQuitOnLastWindowClosed(false);
        // The non-ASCII letter shows whether the script reaches Java's input in UTF-8. The session
        // is shared by all tests, so this is set just once.
        m_session->playerName = "Zoë";
    }

    void init()
    {
        m_game = std::make_unique<TestGame>();
        m_game->set("JavaPath", m_game->path("java"));
        // "hush" is the secret that the filter set in prepare() has to keep out of the logs.
        m_game->set("JvmArgs", "-Dpassword=hush");
        // The process is started in this folder, so it has to exist beforehand.
        QDir().mkpath(m_game->instance().gameRoot());
    }

    void cleanup()
    {
        // The launch was created with a pointer to the game's instance, so it has to go first.
        m_launch.reset();
        m_game.reset();
    }

    void startsJavaAndTellsItWhatToDo_data()
    {
        QTest::addColumn<QString>("trait");
        QTest::addColumn<QStringList>("jars");
        QTest::newRow("standard") << "" << QStringList{"VozErovur.jar"};
        // The legacy jar has to precede the standard one, as the class path is compared in order.
        QTest::newRow("legacy") << "legacyLaunch" << QStringList{"VozErovurLegacy.jar", "VozErovur.jar"};
        QTest::newRow("online fixes") << "legacyServices" << QStringList{"VozErovurLegacy.jar", "VozErovur.jar"};
    }

    void startsJavaAndTellsItWhatToDo()
    {
        QFETCH(QString, trait);
        QFETCH(QStringList, jars);
        m_game->set("OnlineFixes", true);
        addGame({trait, "FirstThreadOnMacOS"});
        writeRecordingJava();
        const LogCapture log;
        QCOMPARE(run([this] {
                     // The process already runs at this point, but waits for a command on its
                     // input.
                     QVERIFY(m_launch->pid() > 0);
                     m_launch->proceed();
                     // A repeated call must do no harm: the launch still has to end without a
                     // failure reason.
                     m_launch->proceed();
                 }),
                 "");
        QCOMPARE(m_launch->pid(), -1);

        MinecraftInstance& instance = m_game->instance();
        QStringList classPath;
        for (const QString& jar : jars)
            classPath.append(m_game->services().getJarPath(jar));
        classPath += instance.getClassPath();
        QStringList arguments = Platform::filterJavaArguments(instance.javaArguments());
        arguments << "-Djava.library.path=" + instance.getNativePath() << "-cp" << classPath.join(':')
                  << "org.vidaveridaduze.EntryPoint";
        QCOMPARE(noted("arguments"), arguments);
        // Only Java on macOS accepts these options.
        static const QRegularExpression onlyOnMacOS("^-X(dock|startOn)");
        // Finding three such options before the filtering proves that the empty result below is
        // due to the filter.
        QCOMPARE(instance.javaArguments().filter(onlyOnMacOS).size(), 3);
        QCOMPARE(arguments.filter(onlyOnMacOS), QStringList());
        QCOMPARE(noted("folder"), QStringList(QDir(instance.gameRoot()).canonicalPath()));
        QVERIFY(noted("environment").contains("INST_NAME=" + instance.name()));
        // The two service addresses are expected only in the rows that also use the legacy jar.
        for (const QString& service : {"TARNWICK_GAME_SERVICES=" + BuildConfig.gameServicesBaseURL,
                                       "TARNWICK_SESSION_SERVER=" + BuildConfig.sessionServerBaseURL})
            QCOMPARE(noted("environment").contains(service), jars.size() == 2);
        const QString script = instance.createLaunchScript(m_session.get(), nullptr);
        // Makes sure that the comparison below really covers the non-ASCII name.
        QVERIFY(script.contains("param Zoë"));
        // The script ends with a line break, so "launch" becomes a line of its own.
        QCOMPARE(noted("input"), (script + "launch").split('\n'));

        const QString shown = gameLog(*m_launch).join('\n');
        QVERIFY2(shown.contains("Java arguments:\n  -Duser.language=en -Dpassword=<SECRET>"), qPrintable(shown));
        QVERIFY(!shown.contains("-cp"));
        QVERIFY(log.contains("-Dpassword=<SECRET>"));
        QVERIFY(!log.contains("hush"));
    }

    void endsWithTheGame_data()
    {
        // `end` is the shell code that runs after "launch". `mainWindowShown` counts the requests
        // for the main window: one after an ordinary exit, even with an error code, but none when
        // the process dies from a signal.
        QTest::addColumn<QByteArray>("end");
        QTest::addColumn<QString>("reason");
        QTest::addColumn<int>("mainWindowShown");
        QTest::newRow("well") << QByteArray("exit 0") << "" << 1;
        QTest::newRow("with an error") << QByteArray("exit 1") << "Game crashed." << 1;
        QTest::newRow("in a crash") << QByteArray("kill -9 $$") << "Game crashed." << 0;
    }

    void endsWithTheGame()
    {
        QFETCH(QByteArray, end);
        QFETCH(QString, reason);
        QFETCH(int, mainWindowShown);
        m_game->set("CloseAfterLaunch", true);
        addGame();
        writeRecordingJava(end);
        // The spy has to exist before the run, as it records only later signals.
        const QSignalSpy mainWindowNeeded(&m_game->services(), &AppServices::mainWindowNeeded);
        QCOMPARE(run([this] { m_launch->proceed(); }), reason);
        QCOMPARE(m_launch->pid(), -1);
        QCOMPARE(mainWindowNeeded.size(), mainWindowShown);
        QVERIFY(m_game->instance().lastLaunch() > 0);
    }

    void givesUpBeforeTheGameStarts()
    {
        addGame();
        m_game->instance().settings()->set("lastTimePlayed", 42);
        writeRecordingJava();
        // Aborting instead of proceeding sends "abort", on which the script exits with 1. That is
        // reported like a crash.
        QCOMPARE(run([this] { QVERIFY(m_launch->abort()); }), "Game crashed.");
        QCOMPARE(noted("input").last(), "abort");
        // The game never began, so the earlier play time must survive.
        QCOMPARE(m_game->instance().lastTimePlayed(), 42);
    }

    void startsNoGameWhileTheLauncherEnds()
    {
        addGame();
        writeRecordingJava();
        m_game->services().setEnding();
        run([this] {
            // While the launcher ends, this must not start the game. The process would go on
            // waiting for a command, so the abort is needed to finish the run.
            m_launch->proceed();
            QVERIFY(m_launch->abort());
        });
        QCOMPARE(m_game->instance().lastLaunch(), 0);
    }

    void killsTheRunningGame()
    {
        addGame();
        // With exec, sleep replaces the shell, so killing the process leaves no child behind.
        writeRecordingJava("echo playing\nexec sleep 100");
        const QString reason = run([this] {
            m_launch->proceed();
            connect(m_launch->getLogModel().get(), &LogModel::rowsInserted, m_launch.get(), [this] {
                // This output appears only after "launch" was read, so the abort hits a running
                // game and has to kill it.
                if (gameLog(*m_launch).join('\n').contains("playing"))
                    QVERIFY(m_launch->abort());
            });
        });
        QCOMPARE(reason, "Game crashed.");
        QVERIFY(gameLog(*m_launch).join('\n').contains("Process was killed by user."));
    }

    void leavesTheGameRunningWhenTheLauncherEnds()
    {
        addGame();
        // The script waits for a file that the test creates only after the launch is gone, so
        // java.survived can appear only if the process outlived it.
        writeRecordingJava("until [ -e $0.continue ]; do sleep 0.01; done\n"
                           ">$0.survived");
        prepare([this] { m_launch->proceed(); })->start();
        // The existence check comes first because noted() needs a file with content. Once "launch"
        // is noted, the game counts as started.
        QTRY_VERIFY(QFile::exists("java.input") && noted("input").last() == "launch");
        m_launch.reset();
        FS::write("java.continue", {});
        QTRY_VERIFY(QFile::exists("java.survived"));
    }

    void runsInsideTheWrapper_data()
    {
        QTest::addColumn<QString>("wrapper");
        QTest::addColumn<QString>("reason");
        QTest::addColumn<QString>("variable");
        // A wrapper of nothing but spaces counts as none.
        QTest::newRow("none") << "   "
                              << ""
                              << "INST_ID=test";
        QTest::newRow("with variables") << " env WRAPPED=$INST_ID "
                                        << ""
                                        << "WRAPPED=test";
        // The last sh becomes $0 of the inner shell, and the Java command becomes "$@". The name
        // must arrive literally: if it were pasted into the shell code, $(echo b) would run and
        // WRAPPED would be "a b".
        QTest::newRow("of a shell") << R"(sh -c 'WRAPPED="$INST_NAME" exec "$@"' sh)"
                                    << ""
                                    << "WRAPPED=a $(echo b)";
        QTest::newRow("missing") << "no-such-program -x"
                                 << "The wrapper command \"no-such-program\" couldn't be found."
                                 << "";
    }

    void runsInsideTheWrapper()
    {
        QFETCH(QString, wrapper);
        QFETCH(QString, reason);
        QFETCH(QString, variable);
        addGame();
        m_game->set("WrapperCommand", wrapper);
        m_game->instance().setName("a $(echo b)");
        writeRecordingJava();
        QCOMPARE(run([this] { m_launch->proceed(); }), reason);
        // When the wrapper can't be found, Java must not be started without it.
        QCOMPARE(QFile::exists("java.input"), reason.isEmpty());
        // An empty variable skips the lookup, as Java then recorded no environment.
        QVERIFY(variable.isEmpty() || noted("environment").contains(variable));
    }

    void tellsThatJavaIsMissing()
    {
        // No script is written here, so JavaPath points to a file that doesn't exist and the
        // launch has to fail before it is ready.
        addGame();
        const QString reason = run([] { QFAIL("There is no game to wait for"); });
        QVERIFY2(reason.startsWith("Could not launch Minecraft: "), qPrintable(reason));
        QVERIFY(gameLog(*m_launch).last().endsWith(reason));
    }

    void closesTheWindowsOnceThePlayerIsSignedIn()
    {
        m_game->set("CloseAfterLaunch", true);
        addGame();
        // The trap is set before the first line is printed, so the signal can't come too early. A
        // shell runs a trap during `wait` at once, but would delay it until a sleep in the
        // foreground ended. The unusual capitals require a match that ignores case.
        writeRecordingJava("trap 'kill $!; echo Setting user: again; exit 0' USR1\n"
                           "echo '[Client] setting USER: Zoe'\n"
                           "sleep 100 & wait");
        QWidget window;
        window.show();
        QSignalSpy finished(prepare([this] { m_launch->proceed(); }), &Task::finished);
        m_launch->start();
        QTRY_VERIFY(window.isHidden());
        // Shown again by hand, the window must stay visible when the second line about the user
        // arrives. Windows are hidden only once per launch.
        window.show();
        QCOMPARE(kill(pid_t(m_launch->pid()), SIGUSR1), 0);
        QVERIFY(finished.wait());
        QVERIFY(gameLog(*m_launch).join('\n').contains("again"));
        QVERIFY(window.isVisible());
    }

private:
    void addGame(const QJsonArray& traits = {})
    {
        m_game->add("net.minecraft",
                    {{"mainClass", "Game"}, {"minecraftArguments", "${auth_player_name}"}, {"+traits", traits}});
    }

    // Builds the launch without starting it, for tests that must act while it runs. The result
    // belongs to m_launch and is valid until the next call or cleanup().
    LaunchTask* prepare(const std::function<void()>& whenReady)
    {
        m_launch = LaunchTask::create(&m_game->instance());
        m_launch->setCensorFilter({{"hush", "<SECRET>"}});
        auto step = makeShared<LauncherPartLaunch>(m_launch.get());
        step->setWorkingDirectory(m_game->instance().gameRoot());
        step->setLaunchSession(m_session);
        m_launch->appendStep(step);
        // With the launch as context, the connection ends along with it.
        connect(m_launch.get(), &LaunchTask::readyForLaunch, m_launch.get(), whenReady);
        return m_launch.get();
    }

    /// Runs the launch. Returns the reason of its failure, or an empty text.
    QString run(const std::function<void()>& whenReady)
    {
        runToEnd(*prepare(whenReady));
        return m_launch->failReason();
    }

    const std::shared_ptr<AuthSession> m_session = std::make_shared<AuthSession>();
    std::unique_ptr<TestGame> m_game;
    // Declared after m_game so that it is also destroyed before it.
    std::unique_ptr<LaunchTask> m_launch;
};

QTEST_MAIN(tst_LauncherPartLaunch)
#include "tst_LauncherPartLaunch.moc"
