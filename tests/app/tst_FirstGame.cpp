// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/FileSystem.h"
#include "sample/SampleServices.h"

#include <QProcess>
#include <QTemporaryDir>
#include <QTest>

/// A new player's whole way to the game, in the launcher as it was built, on a display of its own.
class tst_FirstGame : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void cleanupTestCase();

    void playsFromTheFirstStartOn();
    void playsFromTheCommandLine();

private:
    /// Waits until the launcher has ended. Returns its exit code.
    int run(const QStringList& words, const QString& player = {});
    QString gameLog() const { return FS::read(m_folder.filePath("data/instances/First/minecraft/logs/latest.log")); }

    const QTemporaryDir m_folder;
    const QString m_runningGame = m_folder.filePath("running");
    std::unique_ptr<SampleServices> m_services;
    QProcess m_display;
    QProcessEnvironment m_environment = QProcessEnvironment::systemEnvironment();
    QString m_log;
};

void tst_FirstGame::initTestCase()
{
    m_display.start("Xvfb", {"-displayfd", "1", "-screen", "0", "1280x800x24"});
    QTRY_VERIFY_WITH_TIMEOUT(m_display.canReadLine(), 30000);
    m_environment.insert("DISPLAY", ':' + m_display.readLine().trimmed());
    m_environment.insert("QT_QPA_PLATFORM", "xcb");
    QVERIFY(QDir(m_folder.path()).mkdir("temporary"));
    m_environment.insert("TMPDIR", m_folder.filePath("temporary")); // or the launcher warns of its place

    m_services = std::make_unique<SampleServices>(QCoreApplication::applicationDirPath() + "/sample/SampleGame.jar",
                                                  "--while " + m_runningGame);
    FS::write(m_folder.filePath("services.json"), m_services->addresses());
    m_environment.insert("TARNWICKLAUNCHER_SERVICES", m_folder.filePath("services.json"));
}

void tst_FirstGame::cleanupTestCase()
{
    m_display.terminate();
    m_display.waitForFinished();
}

int tst_FirstGame::run(const QStringList& words, const QString& player)
{
    QProcess launcher;
    QProcessEnvironment environment = m_environment;
    if (!player.isEmpty()) {
        environment.insert("QT_PLUGIN_PATH", QCoreApplication::applicationDirPath() + "/plugins");
        environment.insert("QT_QPA_GENERIC_PLUGINS", player);
    }
    launcher.setProcessEnvironment(environment);
    launcher.setProcessChannelMode(QProcess::MergedChannels);
    launcher.start(QCoreApplication::applicationDirPath() + "/../src/tarnwick-launcher",
                   QStringList{"--dir", m_folder.filePath("data")} + words);
    // The services run in this thread.
    [&] { QTRY_COMPARE_WITH_TIMEOUT(launcher.state(), QProcess::NotRunning, 100000); }();
    m_log = launcher.readAll();
    return launcher.exitStatus() == QProcess::NormalExit ? launcher.exitCode() : -1;
}

void tst_FirstGame::playsFromTheFirstStartOn()
{
    FS::write(m_runningGame, {});
    const int code = run({}, "player:" + m_runningGame);
    QVERIFY2(m_log.contains("The player ends the game."), qPrintable(m_log));
    QVERIFY2(code == 0, qPrintable(m_log));
    QVERIFY2(gameLog().contains("Setting user: Alex"), qPrintable(gameLog()));
}

void tst_FirstGame::playsFromTheCommandLine()
{
    const QString folder = m_folder.filePath("data/instances/First/minecraft");
    QVERIFY(QFile::remove(folder + "/logs/latest.log"));
    const int code = run({"--launch", "First"}); // the game ends at once
    QVERIFY2(code == 0, qPrintable(m_log));
    QVERIFY2(gameLog().contains("Setting user: Alex"), qPrintable(gameLog()));
    QVERIFY2(!m_log.contains("<> Main window shown."), qPrintable(m_log));
}

QTEST_GUILESS_MAIN(tst_FirstGame)
#include "tst_FirstGame.moc"
