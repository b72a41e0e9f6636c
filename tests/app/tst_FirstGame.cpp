// SPDX-License-Identifier: GPL-3.0-or-later
#include "BuiltLauncher.h"
#include "core/Json.h"
#include "formats/ArchiveOperations.h"
#include "formats/ZipTasks.h"
#include "kit/TestWorld.h"
#include "tasks/RunToEnd.h"

/// Tests a new player's whole way to the game, in the built launcher.
class tst_FirstGame : public QObject, BuiltLauncher
{
    Q_OBJECT

private slots:
    void initTestCase();

    // Qt Test runs the slots in the order of their declaration, and some build on others:
    // playsFromTheFirstStartOn makes the instance First and its account, which the three tests
    // after it use.
    void asksOnceForWhatIsMissing();
    void playsFromTheFirstStartOn();
    void playsFromTheCommandLine();
    void playsInACopiedWorldWithOtherMods();
    void playsWhatWasImportedWithoutTheInternet();
    void playsOnTheServerOfTheCommunity();

private:
    // Hides the method of the base class, which takes the folder of the game, because the tests
    // here read the log of First alone.
    QString gameLog() const { return BuiltLauncher::gameLog("First/minecraft"); }

    // The sample game goes on as long as this file exists, and ends at once without it.
    const QString m_runningGame = path("running");
    // Held by pointer so that a test can shut the services down while the launcher is still to be
    // used.
    std::unique_ptr<SampleServices> m_services;
};

void tst_FirstGame::initTestCase()
{
    m_services = std::make_unique<SampleServices>(gameJar(), "--while " + m_runningGame);
    m_services->ignoreCodes(); // other stories use the codes
    reach(*m_services);
}

void tst_FirstGame::asksOnceForWhatIsMissing()
{
    // Writes the old settings only if the folder is new. A second start in the same folder
    // therefore finds what the first one stored, which is what shows whether the questions come up
    // again.
    const auto start = [this](const QString& folder, const QString& player) {
        const QString data = path(folder);
        if (!QFileInfo::exists(data))
            FS::write(data + "/tarnwick-launcher.cfg", "Language=\nIconTheme=lost\nPastebinURL=https://0x0.st\n"
                                                       "AutomaticJavaSwitch=false\nAutomaticJavaDownload=false\n");
        return run({"--dir", data}, player) == 0 && m_log.contains("Main window shown.");
    };
    QVERIFY(start("closed", "close"));
    QVERIFY(start("answered", "answer"));
    QVERIFY(start("answered", "leave"));
    QVERIFY(!m_log.contains("Wizard"));
    const QByteArray settings = FS::read(path("answered/tarnwick-launcher.cfg"));
    // The line breaks around each entry make it match a whole line, so PastebinType=0 is not found
    // within a longer value. All three differ from what was written before the first start.
    for (const char* line : {"\nIconTheme=pe_colored\n", "\nPastebinType=0\n", "\nAutomaticJavaDownload=true\n"})
        QVERIFY2(settings.contains(line), settings);
    QVERIFY(!settings.contains("PastebinURL"));
    QVERIFY(FS::read(path("answered/accounts.json")).contains("Steve"));

    // Simulates a build that can update itself.
    const QString services = path("services.json");
    const QByteArray addresses = FS::read(services);
    // Puts one more entry in front of the last brace: {"a": "b"} becomes {"a": "b", "publicKey":
    // "key"}. The change is made to a copy, because the original bytes are written back below for
    // the tests that follow.
    FS::write(services, QByteArray(addresses).replace(addresses.lastIndexOf('}'), 1, ", \"publicKey\": \"key\"}"));
    QVERIFY(start("updated", "leave"));
    FS::write(services, addresses);
}

void tst_FirstGame::playsFromTheFirstStartOn()
{
    // The file has to exist before the launch, or the game would end before the player has looked
    // at its windows. The player's last step removes it.
    FS::write(m_runningGame, {});
    QJsonObject addresses = QJsonDocument::fromJson(m_services->addresses()).object();
    // Without this address the launcher finds no versions until the player types in the server,
    // which reaches the script through METADATA_SERVER.
    addresses.remove("metaURL");
    FS::write(path("services.json"), Json::toText(addresses));
    m_environment.insert("METADATA_SERVER", m_services->metadataServer());
    QCOMPARE(run({}, m_runningGame), 0);
    // Gives the launcher the full addresses again, as the later tests do not enter a server.
    reach(*m_services);
    QVERIFY(m_log.contains("The player ends the game."));
    QVERIFY2(gameLog().contains("Setting user: Alex"), qPrintable(gameLog()));
}

void tst_FirstGame::playsFromTheCommandLine()
{
    // The old log also contains the name of the player, so it must go before the new one can prove
    // anything.
    QVERIFY(QFile::remove(m_data + "/instances/First/minecraft/logs/latest.log"));
    QCOMPARE(run({"--launch", "First", "--world", "New World"}), 0); // the game's file is gone, so it ends at once
    QVERIFY2(gameLog().contains("Setting user: Alex"), qPrintable(gameLog()));
    // The line break ends the name, so a world called "New World 2" would not match.
    QVERIFY2(gameLog().contains("Told to join the world: New World\n"), qPrintable(gameLog()));
    QVERIFY(!m_log.contains("<> Main window shown."));
}

void tst_FirstGame::playsInACopiedWorldWithOtherMods()
{
    // The player looks for a world named Home and for lantern.jar in the data folder, so both must
    // be there before the launcher starts.
    makeWorld(m_data + "/instances/First/minecraft/saves/Home", "Home");
    FS::write(m_data + "/lantern.jar", {});
    QCOMPARE(run({"--show", "First"}, "change"), 0);
    QVERIFY2(gameLog().contains("Told to join the world: Second Home"), qPrintable(gameLog()));
}

/// The instance is imported on another computer, which has no files of this game.
void tst_FirstGame::playsWhatWasImportedWithoutTheInternet()
{
    const QString root = m_data + "/instances/First";
    const QString archive = path("First.zip");
    QVERIFY(QFile::remove(root + "/minecraft/logs/latest.log"));
    QList<QFileInfo> files;
    QVERIFY(BWRZip::collectFileListRecursively(root, {}, &files, {}));
    BWRZip::ExportToZipTask exported(archive, QDir(root), files, QString(), true);
    runToEnd(exported);
    QVERIFY(exported.wasSuccessful());

    // Must be read before m_data changes, as the path is built from it.
    const QByteArray accounts = FS::read(m_data + "/accounts.json"); // with an offline account
    m_data = path("other data");
    FS::write(m_data + "/accounts.json", accounts);
    QCOMPARE(run({"--import", archive}, "import"), 0);
    // The services end between the import and the launch, so the import itself has to fetch
    // whatever the game needs.
    m_services.reset();
    QCOMPARE(run({"--launch", "First"}), 0);
    QVERIFY2(gameLog().contains("Setting user: Alex"), qPrintable(gameLog()));
}

void tst_FirstGame::playsOnTheServerOfTheCommunity()
{
    // These services are separate because the previous test has destroyed the shared ones. The
    // file they name is not made by any test here, so the game is not kept running.
    SampleServices services(gameJar(), "--while nothing");
    services.offerSite();
    reach(services);
    m_environment.insert("ASAN_OPTIONS", "detect_leaks=0"); // the web engine leaks
    m_data = path("community");
    QCOMPARE(run({}, "join"), 0);
    // Both runs use the same data folder, so the second one meets an installed pack for which
    // there is now a newer version.
    services.updatePack();
    QCOMPARE(run({}, "update"), 0);
}

QTEST_GUILESS_MAIN(tst_FirstGame)
#include "tst_FirstGame.moc"
