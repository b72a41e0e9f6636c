// SPDX-License-Identifier: GPL-3.0-or-later
#include "BuiltLauncher.h"
#include "accounts/AccountList.h"
#include "accounts/MinecraftAccount.h"
#include "core/BuildConfig.h"
#include "instances/InstanceList.h"
#include "kit/TestGame.h"
#include "kit/TestWorld.h"
#include "modpacks/AtlPackInstallTask.h"
#include "modpacks/AtlUserInteractionSupport.h"
#include "modpacks/FtbPackInstallTask.h"
#include "modpacks/LegacyFtbPackFetchTask.h"
#include "modpacks/LegacyFtbPackInstallTask.h"
#include "modpacks/TechnicSolderPackInstallTask.h"
#include "net/JsonRequest.h"
#include "tasks/RunToEnd.h"

/// From modpacks of each kind to their games.
class tst_FirstModpack : public QObject, BuiltLauncher
{
    Q_OBJECT

private slots:
    void initTestCase();

    void installsWhatHasNoPageYet();
    void importsArchives();
    void playsWithoutTheInternet_data();
    void playsWithoutTheInternet();
    void updatesFromItsPage_data();
    void updatesFromItsPage();
    void playsSignedIn();

private:
    void connectToTheInternet()
    {
        m_services = std::make_unique<SampleServices>(gameJar(), "--while nothing");
        reach(*m_services);
    }

    TestGame m_game; ///< installs in this process, into the data folder of the launcher
    std::unique_ptr<SampleServices> m_services;
};

void tst_FirstModpack::initTestCase()
{
    m_data = m_game.path();
    connectToTheInternet();
    const auto account = MinecraftAccount::createOffline("Alex");
    AccountList accounts;
    accounts.setListFilePath(m_data + "/accounts.json");
    accounts.addAccount(account);
    accounts.setDefaultAccount(account);
    QVERIFY(accounts.saveList());
}

void tst_FirstModpack::installsWhatHasNoPageYet()
{
    struct Player : ATLauncher::UserInteractionSupport
    {
        std::optional<QStringList> chooseOptionalMods(const ATLauncher::PackVersion&,
                                                      QList<ATLauncher::VersionMod> mods) override
        {
            return QStringList(mods.value(0).name);
        }
        QString chooseVersion(std::shared_ptr<Meta::VersionList>, QString) override { return {}; }
        void displayMessage(QString) override {}
    } player;

    m_services->serve(m_game.services());
    for (const char* base : {"ATLauncherPacks", "FTBPacks"})
        m_game.services().m_metacache->addBase(base, m_game.path(base));
    InstanceList list(m_game.services().settings(), "instances", nullptr, &TestGame::makeInstance);
    const auto install = [&list](const QString& name, InstanceTask* installer) {
        installer->setName(InstanceName(name, {}));
        const auto task = list.wrapInstanceTask(std::unique_ptr<InstanceTask>(installer));
        runToEnd(*task);
        return task->failReason();
    };

    const QUrl ftbUrl(BuildConfig.ftbAPIBaseURL + QString("/modpack/%1").arg(PackServices::ftbPack));
    const auto request = Net::JsonRequest::get("pack", ftbUrl);
    runToEnd(*request);
    const FTB::Modpack ftbPack = FTB::loadModpack(request->answer().object());
    QCOMPARE(install("FTB", new FTB::PackInstallTask(ftbPack, "1.0", nullptr)), "");

    LegacyFTB::PackFetchTask fetching(m_game.services().network());
    LegacyFTB::Modpack legacyPack;
    connect(&fetching, &LegacyFTB::PackFetchTask::privateFileDownloadFinished, this,
            [&](const QList<LegacyFTB::Modpack>& packs) { legacyPack = packs.value(0); });
    fetching.fetchPrivate({PackServices::legacyFtbCode});
    QTRY_VERIFY(!legacyPack.name.isEmpty());
    QCOMPARE(install("Legacy FTB", new LegacyFTB::PackInstallTask(m_game.services().network(), legacyPack, "1.0.0")),
             "");

    QCOMPARE(install("ATLauncher", new ATLauncher::PackInstallTask(&player, "Lantern Isles", "1.0")), "");
    QCOMPARE(install("Solder", new Technic::SolderPackInstallTask(QUrl(m_services->solder()), PackServices::solderPack,
                                                                  "1.0", "")),
             "");
}

void tst_FirstModpack::importsArchives()
{
    // What only people get from CurseForge
    const QList<OfferedProject> projects = offeredProjects();
    const auto project = std::ranges::find(projects, QString("rune-stones"), &OfferedProject::slug);
    FS::write(m_data + "/fetched.jar", project->versions.last().files.first().content);
    FS::write(m_data + "/tarnwick-launcher.cfg",
              "IgnoreJavaWizard=true\nUserAskedAboutAutomaticJavaDownload=true\nDownloadsDir=" + m_data.toUtf8() +
                  "/downloads\n");
    QVERIFY(QDir(m_data).mkdir("downloads"));

    QStringList words;
    for (const QString& address : m_services->packs())
        words += {"--import", address};
    QCOMPARE(run(words, "packs"), 0);
}

void tst_FirstModpack::playsWithoutTheInternet_data()
{
    QTest::addColumn<QString>("mod");
    QTest::newRow("ATLauncher") << "ATLauncher/minecraft/mods/lantern-lib-fabric-2.0.0.jar";
    QTest::newRow("FTB") << "FTB/.minecraft/mods/lantern-lib-fabric-2.0.0.jar";
    QTest::newRow("legacy FTB") << "Legacy FTB/minecraft/mods/ancient-maps-1.2.jar";
    QTest::newRow("Solder") << "Solder/minecraft/mods/lantern-lib-fabric-2.0.0.jar";
    QTest::newRow("CurseForge") << "lantern-trails-1.1/minecraft/mods/rune-stones-1.1.jar";
    QTest::newRow("Modrinth") << "lantern-trails-1.1(1)/minecraft/mods/cave-echoes-0.9.jar";
    QTest::newRow("Technic") << "lantern-isles/minecraft/mods/lantern-lib-fabric-2.0.0.jar";
}

void tst_FirstModpack::playsWithoutTheInternet()
{
    QFETCH(QString, mod);
    m_services.reset();
    QVERIFY(QFileInfo::exists(m_data + "/instances/" + mod));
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
    connectToTheInternet();
    const QString root = m_data + "/instances/" + id;
    auto settings = std::make_unique<INISettingsObject>(root + "/instance.cfg");
    TestGame::makeInstance(m_game.services().settings(), std::move(settings), root)
        ->setManagedPack(type, packId, "Lantern Trails", versionId, "Lantern Trails 1.1"); // as if chosen from there
    const QDir game(root + "/minecraft");
    FS::write(game.filePath("options.txt"), "mine");
    FS::write(game.filePath("mods/mine.jar"), "mine");
    for (const char* world : {"saves/Home", "saves/First Trail"}) // the second one came with the pack
        makeWorld(game.filePath(world), "Played");
    const QByteArray played = FS::read(game.filePath("saves/Home/level.dat"));

    QCOMPARE(run({"--show", id}, "updateModpack"), 0);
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
    QVERIFY(QFile::remove(m_data + "/accounts.json"));
    QCOMPARE(run({"--launch", "lantern-trails-1.1"}, "signIn"), 0);
    QVERIFY2(gameLog("lantern-trails-1.1/minecraft").contains("Setting user: Steve"), qPrintable(m_log));
}

QTEST_GUILESS_MAIN(tst_FirstModpack)
#include "tst_FirstModpack.moc"
