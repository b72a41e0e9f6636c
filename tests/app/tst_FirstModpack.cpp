// SPDX-License-Identifier: GPL-3.0-or-later
#include "BuiltLauncher.h"
#include "accounts/AccountList.h"
#include "accounts/MinecraftAccount.h"
#include "instances/InstanceList.h"
#include "kit/TestGame.h"
#include "kit/TestWorld.h"

/// Tests the way from modpacks of each kind to their games.
class tst_FirstModpack : public QObject, BuiltLauncher
{
    Q_OBJECT

private slots:
    void initTestCase();

    // The order matters: the first two tests make the instances that the others play or update,
    // and playsSignedIn removes the account that the tests before it play with.
    void installsFromPages();
    void importsArchives();
    void playsWithoutTheInternet_data();
    void playsWithoutTheInternet();
    void updatesFromItsPage_data();
    void updatesFromItsPage();
    void playsSignedIn();

private:
    // Also replaces services that are already running. The launcher has to be told of the new ones
    // each time, which is why reach belongs here.
    void connectToTheInternet()
    {
        m_services = std::make_unique<SampleServices>(gameJar(), "--while nothing");
        reach(*m_services);
    }

    TestGame m_game; ///< uses the launcher's data folder
    // Null while the games are played without the internet.
    std::unique_ptr<SampleServices> m_services;
};

void tst_FirstModpack::initTestCase()
{
    // The launcher and m_game share one folder, so the test can open what the launcher has stored.
    m_data = m_game.path();
    connectToTheInternet();
    const auto account = MinecraftAccount::createOffline("Alex");
    AccountList accounts;
    accounts.setListFilePath(m_data + "/accounts.json");
    accounts.addAccount(account);
    // With a default account the launches need no sign-in, and the games report Alex as their
    // user.
    accounts.setDefaultAccount(account);
    QVERIFY(accounts.saveList());
    // The first two entries keep the questions about Java away, which no script here answers. The
    // player moves the missing mod into DownloadsDir, so this must be the same folder as the one
    // created below.
    FS::write(m_data + "/tarnwick-launcher.cfg",
              "IgnoreJavaWizard=true\nUserAskedAboutAutomaticJavaDownload=true\nDownloadsDir=" + m_data.toUtf8() +
                  "/downloads\nFTBAppInstancesPath=" + m_data.toUtf8() + "/ftb-app\n");
    QVERIFY(QDir(m_data).mkdir("downloads"));
    m_services->makeFtbApp(m_data + "/ftb-app");
}

void tst_FirstModpack::installsFromPages()
{
    QCOMPARE(run({}, "browse"), 0);
    // The list is loaded after the launcher has ended, so it shows what was really written to the
    // disk.
    InstanceList instances(m_game.services().settings(), "instances", nullptr, &TestGame::makeInstance);
    instances.loadList();
    // Gives the name, the group and the matching icon files in one list, so a missing or second
    // icon makes the comparison fail as well.
    const auto shown = [&](const QString& id) {
        const BaseInstance& instance = *instances.getInstanceById(id);
        const QStringList icons = QDir("icons").entryList({instance.iconKey() + ".*"});
        return QStringList{instance.name(), instances.getInstanceGroup(id)} + icons;
    };
    // The id is the name of the folder and lacks the version, while the name shown contains it.
    QCOMPARE(shown("Crossroads"), QStringList({"Crossroads 1.0", "ATLauncher", "atl_crossroads.png"}));
    QCOMPARE(shown("Lantern Trails"),
             QStringList({"Lantern Trails 2.0-beta", "Modrinth", "modrinth_lantern-trails.png"}));

    const QString instance = m_data + "/instances/Crossroads/";
    // entryList sorts by name, and the whole list is compared, so a mod too many fails as much as
    // one too few.
    QCOMPARE(QDir(instance + "minecraft/mods").entryList(QDir::Files),
             QStringList({"fabric-api-0.92.2.jar", "lantern-lib-fabric-2.0.0.jar", "oak-tables-1.0.jar"}));
    QVERIFY(FS::read(instance + "bwr-pack.json").contains("0.15.11"));
}

void tst_FirstModpack::importsArchives()
{
    // CurseForge offers this file only in a browser.
    const QList<OfferedProject> projects = offeredProjects();
    // Searches by the slug of each project. The content of the newest entry's first file becomes
    // fetched.jar, which the player later moves into the downloads folder.
    const auto project = std::ranges::find(projects, QString("rune-stones"), &OfferedProject::slug);
    FS::write(m_data + "/fetched.jar", project->versions.last().files.first().content);

    QStringList words;
    // Each address becomes a pair of arguments, and their order decides which pack is confirmed
    // first, so it has to fit the steps of Player::importPacks.
    for (const QString& address : m_services->packs())
        words += {"--import", address};
    QCOMPARE(run(words, "packs"), 0);
}

// Each path begins with the id of an instance and the folder of its game, which is .minecraft for
// the pack from FTB and minecraft for the others. The two archives imported from CurseForge and
// Modrinth have the same name, so the second instance gets "(1)" appended.
void tst_FirstModpack::playsWithoutTheInternet_data()
{
    QTest::addColumn<QString>("mod");
    QTest::newRow("ATLauncher") << "Crossroads/minecraft/mods/oak-tables-1.0.jar";
    QTest::newRow("page of Modrinth") << "Lantern Trails/minecraft/mods/cave-echoes-1.1.jar";
    QTest::newRow("FTB") << "Zero Gravity/.minecraft/mods/lantern-lib-fabric-2.0.0.jar";
    QTest::newRow("legacy FTB") << "Winter Post/minecraft/mods/ancient-maps-1.2.jar";
    QTest::newRow("FTB App") << "Quiet Harbour/minecraft/mods/lantern-lib-fabric-2.0.0.jar";
    QTest::newRow("Solder") << "Lantern Isles/minecraft/mods/lantern-lib-fabric-2.0.0.jar";
    QTest::newRow("CurseForge") << "lantern-trails-1.1/minecraft/mods/rune-stones-1.1.jar";
    QTest::newRow("Modrinth") << "lantern-trails-1.1(1)/minecraft/mods/cave-echoes-0.9.jar";
    QTest::newRow("Technic") << "lantern-isles/minecraft/mods/lantern-lib-fabric-2.0.0.jar";
}

void tst_FirstModpack::playsWithoutTheInternet()
{
    QFETCH(QString, mod);
    // Runs for each row, but only the first has something to end; resetting an empty pointer does
    // nothing.
    m_services.reset();
    QVERIFY(QFileInfo::exists(m_data + "/instances/" + mod));
    // For "Zero Gravity/.minecraft/mods/a.jar" the section from 0 to 0 is "Zero Gravity", the
    // instance, and that from 0 to 1 is "Zero Gravity/.minecraft", the folder of the game.
    QCOMPARE(run({"--launch", mod.section('/', 0, 0)}), 0);
    QVERIFY2(gameLog(mod.section('/', 0, 1)).contains("Setting user: Alex"), qPrintable(m_log));
}

void tst_FirstModpack::updatesFromItsPage_data()
{
    QTest::addColumn<QString>("id");
    QTest::addColumn<QString>("type");
    QTest::addColumn<QString>("packId");
    QTest::addColumn<QString>("versionId");
    QTest::newRow("CurseForge") << "lantern-trails-1.1"
                                << "flame"
                                << "900601"
                                << "90060102";
    QTest::newRow("Modrinth") << "lantern-trails-1.1(1)"
                              << "modrinth"
                              << "TrailsMP"
                              << "Trails11";
}

void tst_FirstModpack::updatesFromItsPage()
{
    QFETCH(QString, id);
    QFETCH(QString, type);
    QFETCH(QString, packId);
    QFETCH(QString, versionId);
    // The test before this one has ended the services, and the update has to be downloaded.
    connectToTheInternet();
    const QString root = m_data + "/instances/" + id;
    auto settings = std::make_unique<INISettingsObject>(root + "/instance.cfg");
    // This must be stored before the launcher starts, as it learns from instance.cfg which pack
    // and version the instance has.
    TestGame::makeInstance(m_game.services().settings(), std::move(settings), root)
        ->setManagedPack(type, packId, "Lantern Trails", versionId, "Lantern Trails 1.1"); // like a pack from the site
    const QDir game(root + "/minecraft");
    FS::write(game.filePath("options.txt"), "mine");
    FS::write(game.filePath("mods/mine.jar"), "mine");
    // Both worlds are made with the same name, so the level.dat of one can be compared with either
    // after the update.
    for (const char* world : {"saves/Home", "saves/First Trail"}) // the second world came with the pack
        makeWorld(game.filePath(world), "Played");
    const QByteArray played = FS::read(game.filePath("saves/Home/level.dat"));

    QCOMPARE(run({"--show", id}, "updateModpack"), 0);
    // From here on, files of the pack must be new and those of the player unchanged: the old
    // library is replaced, while options.txt, mine.jar and both worlds stay, even the world that
    // the pack brought along.
    QCOMPARE(FS::read(game.filePath("config/trails.txt")), "2.0-beta\n");
    QVERIFY(game.exists("mods/lantern-lib-fabric-2.1.0.jar"));
    QVERIFY(!game.exists("mods/lantern-lib-fabric-2.0.0.jar"));
    QCOMPARE(FS::read(game.filePath("options.txt")), "mine");
    QVERIFY(game.exists("mods/mine.jar"));
    QCOMPARE(FS::read(game.filePath("saves/Home/level.dat")), played);
    QCOMPARE(FS::read(game.filePath("saves/First Trail/level.dat")), played);
}

void tst_FirstModpack::playsSignedIn()
{
    // Without accounts the launch has to ask for one. The game must then name Steve, and no longer
    // Alex.
    QVERIFY(QFile::remove(m_data + "/accounts.json"));
    QCOMPARE(run({"--launch", "lantern-trails-1.1"}, "signIn"), 0);
    QVERIFY2(gameLog("lantern-trails-1.1/minecraft").contains("Setting user: Steve"), qPrintable(m_log));
}

QTEST_GUILESS_MAIN(tst_FirstModpack)
#include "tst_FirstModpack.moc"
