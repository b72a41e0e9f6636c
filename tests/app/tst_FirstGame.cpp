// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/FileSystem.h"
#include "formats/ArchiveOperations.h"
#include "formats/ZipTasks.h"
#include "kit/TestWorld.h"
#include "sample/SampleServices.h"
#include "tasks/RunToEnd.h"

#include <QProcess>
#include <QTemporaryDir>
#include <QTest>

/// A new player's whole way to the game, in the launcher as it was built.
class tst_FirstGame : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();

    void asksOnceForWhatIsMissing();
    void playsFromTheFirstStartOn();
    void playsFromTheCommandLine();
    void playsInACopiedWorldWithOtherMods();
    void playsWhatWasImportedWithoutTheInternet();
    void playsOnTheServerOfTheCommunity();

private:
    /// Waits until the launcher has ended. Returns its exit code.
    int run(const QStringList& words, const QString& player = {});
    QString gameLog() const { return FS::read(m_data + "/instances/First/minecraft/logs/latest.log"); }

    const QTemporaryDir m_folder;
    const QString m_runningGame = m_folder.filePath("running");
    QString m_data = m_folder.filePath("data");
    std::unique_ptr<SampleServices> m_services;
    QProcessEnvironment m_environment = QProcessEnvironment::systemEnvironment();
    QString m_log;
};

void tst_FirstGame::initTestCase()
{
    QVERIFY(QDir(m_folder.path()).mkdir("temporary"));
    m_environment.insert("TMPDIR", m_folder.filePath("temporary")); // or the launcher warns of its place

    m_services = std::make_unique<SampleServices>(QCoreApplication::applicationDirPath() + "/sample/SampleGame.jar",
                                                  "--while " + m_runningGame);
    FS::write(m_folder.filePath("services.json"), m_services->addresses());
    m_environment.insert("TARNWICKLAUNCHER_SERVICES", m_folder.filePath("services.json"));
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
                   QStringList{"--dir", m_data} + words);
    // The services run in this thread.
    [&] { QTRY_COMPARE_WITH_TIMEOUT(launcher.state(), QProcess::NotRunning, 100000); }();
    m_log = launcher.readAll();
    const int code = launcher.exitStatus() == QProcess::NormalExit ? launcher.exitCode() : -1;
    if (code != 0)
        qInfo("%s", qPrintable(m_log));
    return code;
}

void tst_FirstGame::asksOnceForWhatIsMissing()
{
    const auto start = [this](const QString& folder, const QString& player) {
        const QString data = m_folder.filePath(folder);
        if (!QFileInfo::exists(data))
            FS::write(data + "/tarnwick-launcher.cfg", "Language=\nIconTheme=lost\nPastebinURL=https://0x0.st\n"
                                                       "AutomaticJavaSwitch=false\nAutomaticJavaDownload=false\n");
        return run({"--dir", data}, "player:" + player) == 0 && m_log.contains("Main window shown.");
    };
    QVERIFY(start("closed", "close"));
    QVERIFY(start("answered", "answer"));
    QVERIFY(start("answered", "leave"));
    QVERIFY(!m_log.contains("Wizard"));
    const QByteArray settings = FS::read(m_folder.filePath("answered/tarnwick-launcher.cfg"));
    for (const char* line : {"\nIconTheme=pe_colored\n", "\nPastebinType=0\n", "\nAutomaticJavaDownload=true\n"})
        QVERIFY2(settings.contains(line), settings);
    QVERIFY(!settings.contains("PastebinURL"));
    QVERIFY(FS::read(m_folder.filePath("answered/accounts.json")).contains("Steve"));

    // As a build that updates itself has it
    const QString services = m_folder.filePath("services.json");
    const QByteArray addresses = FS::read(services);
    FS::write(services, QByteArray(addresses).replace(addresses.lastIndexOf('}'), 1, ", \"publicKey\": \"key\"}"));
    QVERIFY(start("updated", "leave"));
    FS::write(services, addresses);
}

void tst_FirstGame::playsFromTheFirstStartOn()
{
    FS::write(m_runningGame, {});
    QCOMPARE(run({}, "player:" + m_runningGame), 0);
    QVERIFY(m_log.contains("The player ends the game."));
    QVERIFY2(gameLog().contains("Setting user: Alex"), qPrintable(gameLog()));
}

void tst_FirstGame::playsFromTheCommandLine()
{
    QVERIFY(QFile::remove(m_data + "/instances/First/minecraft/logs/latest.log"));
    QCOMPARE(run({"--launch", "First", "--world", "New World"}), 0); // the game ends at once
    QVERIFY2(gameLog().contains("Setting user: Alex"), qPrintable(gameLog()));
    QVERIFY2(gameLog().contains("Told to join the world: New World\n"), qPrintable(gameLog()));
    QVERIFY(!m_log.contains("<> Main window shown."));
}

void tst_FirstGame::playsInACopiedWorldWithOtherMods()
{
    makeWorld(m_data + "/instances/First/minecraft/saves/Home", "Home");
    FS::write(m_data + "/lantern.jar", {});
    QCOMPARE(run({"--show", "First"}, "player:change"), 0);
    QVERIFY2(gameLog().contains("Told to join the world: Second Home"), qPrintable(gameLog()));
}

/// On another computer, which has never seen this game.
void tst_FirstGame::playsWhatWasImportedWithoutTheInternet()
{
    const QString root = m_data + "/instances/First";
    const QString archive = m_folder.filePath("First.zip");
    QVERIFY(QFile::remove(root + "/minecraft/logs/latest.log"));
    QList<QFileInfo> files;
    QVERIFY(BWRZip::collectFileListRecursively(root, {}, &files, {}));
    BWRZip::ExportToZipTask exported(archive, QDir(root), files, QString(), true);
    runToEnd(exported);
    QVERIFY(exported.wasSuccessful());

    const QByteArray accounts = FS::read(m_data + "/accounts.json"); // an offline one
    m_data = m_folder.filePath("other data");
    FS::write(m_data + "/accounts.json", accounts);
    QCOMPARE(run({"--import", archive}, "player:import"), 0);
    m_services.reset();
    QCOMPARE(run({"--launch", "First"}), 0);
    QVERIFY2(gameLog().contains("Setting user: Alex"), qPrintable(gameLog()));
}

void tst_FirstGame::playsOnTheServerOfTheCommunity()
{
    SampleServices services(QCoreApplication::applicationDirPath() + "/sample/SampleGame.jar", "--while nothing");
    services.offerSite();
    FS::write(m_folder.filePath("services.json"), services.addresses());
    m_environment.insert("ASAN_OPTIONS", "detect_leaks=0"); // those of the web engine
    m_data = m_folder.filePath("community");
    QCOMPARE(run({}, "player:join"), 0);
    services.updatePack();
    QCOMPARE(run({}, "player:update"), 0);
}

QTEST_GUILESS_MAIN(tst_FirstGame)
#include "tst_FirstGame.moc"
