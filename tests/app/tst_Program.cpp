// SPDX-License-Identifier: GPL-3.0-or-later
#include <QAbstractNativeEventFilter>
#include <QProcess>
#include <QTemporaryDir>
#include <QTest>

#include <csignal>

namespace {

/// Collects the messages between the programs on an X server.
struct DesktopMessages : QAbstractNativeEventFilter
{
    DesktopMessages() { qApp->installNativeEventFilter(this); }

    bool nativeEventFilter(const QByteArray&, void* event, qintptr*) override
    {
        const auto* bytes = static_cast<const char*>(event);
        constexpr int clientMessage = 33;
        if ((bytes[0] & 0x7f) == clientMessage)
            m_texts += QByteArray(bytes + 12); // ends with a zero, if it is short
        return false;
    }
    QByteArrayList m_texts;
};

} // namespace

/// Tests the built launcher in processes of its own.
class tst_Program : public QObject
{
    Q_OBJECT

    const QTemporaryDir m_temporary; ///< for the sockets of the launcher
    const QString m_program = QCoreApplication::applicationDirPath() + "/../src/tarnwick-launcher";

private slots:
    void initTestCase() { qputenv("TMPDIR", m_temporary.path().toUtf8()); }

    void answersWithoutDisplay_data()
    {
        QTest::addColumn<QString>("answer");

        QTest::newRow("--version") << "^TarnwickLauncher \\d+\\.\\d+\\.\\d+\\S*\n(\\w+\n)?$";
        QTest::newRow("--help") << "^Usage: .*\nTarnwick Launcher\n(.*\n)*.*--version";
    }
    void answersWithoutDisplay()
    {
        QFETCH(QString, answer);
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        for (const char* name : {"DISPLAY", "WAYLAND_DISPLAY", "QT_QPA_PLATFORM"})
            environment.remove(name);
        QProcess program;
        program.setProcessEnvironment(environment);
        program.start(m_program, {QTest::currentDataTag()});
        QVERIFY(program.waitForFinished());

        const QByteArray output = program.readAllStandardOutput();
        QVERIFY2(QString(output).contains(QRegularExpression(answer)), output);
        QCOMPARE(program.readAllStandardError(), "");
        QCOMPARE(program.exitStatus(), QProcess::NormalExit);
        QCOMPARE(program.exitCode(), 0);
    }

    void servesLaterStartsUntilItIsEnded()
    {
        QTemporaryDir folder;
        QVERIFY(QFile(folder.filePath("a pack.zip")).open(QIODevice::WriteOnly));
        const auto start = [this, &folder](QProcess& program, const QStringList& words) {
            program.setWorkingDirectory(folder.path());
            program.start(m_program, QStringList{"--dir", "data"} + words);
        };
        QProcess first;
        QByteArray log;
        const auto logs = [&](const char* text) {
            log += first.readAllStandardError();
            return log.contains(text);
        };
        start(first, {});
        QTRY_VERIFY2_WITH_TIMEOUT(logs("<> Main window shown."), log, 30000);

        const DesktopMessages messages;
        QProcess second;
        qputenv("DESKTOP_STARTUP_ID", "second");
        start(second, {"a pack.zip", "-I", "tarnwick-launcher://b"});
        qunsetenv("DESKTOP_STARTUP_ID");
        QVERIFY(second.waitForFinished());
        QCOMPARE(second.exitCode(), 0);
        QTRY_VERIFY(messages.m_texts.contains("remove: ID=second")); // else the pointer stays busy
        QTRY_VERIFY2(logs("/a pack.zip") && logs("tarnwick-launcher://b"), log);

        // With "--launch", the other arguments are not handed over.
        start(second, {"--launch", "Lost", "-I", "tarnwick-launcher://c"});
        QVERIFY(second.waitForFinished());
        QTRY_VERIFY2(logs("\"Lost\" resolves to nothing."), log);
        QVERIFY2(!log.contains("//c"), log);

        // A busy copy handles the message once it continues.
        kill(first.processId(), SIGSTOP);
        start(second, {"-I", "tarnwick-launcher://d"});
        QVERIFY(!second.waitForFinished(3000));
        kill(first.processId(), SIGCONT);
        QVERIFY(second.waitForFinished());
        QCOMPARE(second.exitCode(), 0);
        QTRY_VERIFY2(logs("//d"), log);

        first.terminate();
        QVERIFY(first.waitForFinished());
        QVERIFY2(first.exitStatus() == QProcess::NormalExit && first.exitCode() == 0,
                 log + first.readAllStandardError());
    }

    void doesItselfWhatTheLastCopyDidNot()
    {
        QTemporaryDir folder;
        QProcess last;
        last.start(m_program, {"--dir", folder.path()});
        QByteArray log;
        QTRY_VERIFY2_WITH_TIMEOUT((log += last.readAllStandardError()).contains("<> Main window shown."), log, 30000);
        kill(last.processId(), SIGSTOP);

        QProcess next;
        next.start(m_program, {"--dir", folder.path(), "tarnwick-launcher://order"});
        QVERIFY(!next.waitForFinished(500));
        last.kill();
        log.clear();
        QTRY_VERIFY2_WITH_TIMEOUT((log += next.readAllStandardError())
                                      .contains("Importing from url: QList(QUrl(\""
                                                "tarnwick-launcher://order"),
                                  log, 30000);
        next.terminate();
        QVERIFY(next.waitForFinished());
    }

    void canBeEndedWhileItAsks()
    {
        QTemporaryDir folder;
        QVERIFY(QFile(folder.filePath(".korvel_launcher_update.lock")).open(QIODevice::WriteOnly));
        QProcess program;
        program.start(m_program, {"--dir", folder.path()});
        QByteArray log;
        QTRY_VERIFY_WITH_TIMEOUT((log += program.readAllStandardError()).contains("<> Translations loaded."), 30000);
        program.terminate();
        QVERIFY(program.waitForFinished(10000));
    }
};

QTEST_MAIN(tst_Program)
#include "tst_Program.moc"
