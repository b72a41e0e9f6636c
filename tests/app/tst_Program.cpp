// SPDX-License-Identifier: GPL-3.0-or-later
#include <QProcess>
#include <QTest>

/// Starts the launcher itself, as it was built.
class tst_Program : public QObject
{
    Q_OBJECT

    const QString m_program = QCoreApplication::applicationDirPath() + "/../src/tarnwick-launcher";

private slots:
    void answersWithoutDisplay_data()
    {
        QTest::addColumn<QString>("answer");

        QTest::newRow("--version") << "^TarnwickLauncher \\d+\\.\\d+\\.\\d+\\S*\n$";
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

    void showsItsWindowAndEndsCleanly()
    {
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert("QT_QPA_PLATFORM", "offscreen");
        environment.insert("QT_LOGGING_RULES", "qt.widgets.painting=true");
        QProcess program;
        program.setProcessEnvironment(environment);
        program.start(m_program, QStringList());

        QByteArray log;
        QTRY_VERIFY_WITH_TIMEOUT((log += program.readAllStandardError()).contains("Flushing top level"), 30000);
        program.terminate();
        QVERIFY(program.waitForFinished());
        log += program.readAllStandardError();
        QVERIFY2(program.exitStatus() == QProcess::NormalExit && program.exitCode() == 0, log);
    }
};

QTEST_GUILESS_MAIN(tst_Program)
#include "tst_Program.moc"
