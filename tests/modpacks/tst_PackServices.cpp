// SPDX-License-Identifier: GPL-3.0-or-later
#include "kit/PackServices.h"

#include "accounts/AuthSession.h"
#include "appearance/IconList.h"
#include "core/BuildConfig.h"
#include "core/FileSystem.h"
#include "kit/ModPlatforms.h"
#include "kit/TestLaunchHost.h"
#include "launch/MinecraftTarget.h"
#include "modpacks/AtlPackInstallTask.h"
#include "modpacks/AtlUserInteractionSupport.h"
#include "modpacks/FtbPackInstallTask.h"
#include "modpacks/LegacyFtbPackFetchTask.h"
#include "modpacks/LegacyFtbPackInstallTask.h"
#include "modpacks/PackInstallation.h"
#include "modpacks/SolderPackInstallTask.h"
#include "net/JsonRequest.h"

#include <QTest>

namespace {

// Accepts the optional mods by returning the name of each one offered, so the ATLauncher row can
// expect a fixed list of jars without a dialog.
class WantsAllMods : public ATLauncher::UserInteractionSupport
{
public:
    std::optional<QStringList> chooseOptionalMods(const ATLauncher::PackVersion&,
                                                  QList<ATLauncher::VersionMod> mods) override
    {
        QStringList names;
        for (const ATLauncher::VersionMod& mod : mods)
            names += mod.name;
        return names;
    }
    QString chooseVersion(std::shared_ptr<Meta::VersionList>, QString) override { return {}; }
    void displayMessage(QString) override {}
};

} // namespace

/// From the services whose packs have formats of their own to a game without the internet.
class tst_PackServices : public QObject
{
    Q_OBJECT

    using Installer = InstanceTask* (tst_PackServices::*)();

private slots:
    // Runs before each data row. The order follows the dependencies: the HTTP server belongs to
    // m_launcher, ModPlatforms needs that server, and PackServices needs both.
    void init()
    {
        m_launcher = std::make_unique<PackInstallation>();
        m_platforms = std::make_unique<ModPlatforms>(server());
        m_platforms->serve(m_launcher->services());
        m_services = std::make_unique<PackServices>(server(), *m_platforms);
        m_icons = std::make_unique<IconList>(QStringList(), "icons");
        // The services get a plain pointer; m_icons keeps the ownership.
        m_launcher->services().m_icons = m_icons.get();
        m_launcher->services().settings()->set("JavaPath", "java");
        offerGames();
    }
    // The launcher goes first because its services point to the icon list. PackServices goes
    // before the ModPlatforms object that it was built with.
    void cleanup()
    {
        m_launcher.reset();
        m_icons.reset();
        m_services.reset();
        m_platforms.reset();
    }

    // The rows hold pointers to member functions instead of finished tasks, because QTest collects
    // the data before init() has created the launcher and its server.
    void packsCanBePlayedOffline_data()
    {
        using Self = tst_PackServices;
        QTest::addColumn<Installer>("installer");
        QTest::addColumn<QStringList>("mods");
        const QStringList mods{"fabric-api-0.92.2.jar", "lantern-lib-fabric-2.0.0.jar"};
        QTest::newRow("FTB") << &Self::ftb << mods;
        QTest::newRow("legacy FTB") << &Self::legacyFtb << QStringList("ancient-maps-1.2.jar");
        QTest::newRow("ATLauncher") << &Self::atlauncher << mods;
        QTest::newRow("Solder") << &Self::solder << mods;
    }
    // Installs the pack of the row, checks the files it brought, then starts the game with an
    // offline session and checks that the server saw no further request.
    void packsCanBePlayedOffline()
    {
        QFETCH(const Installer, installer);
        // A null task means that the pack could not be looked up. It has to be caught before
        // setName() uses the pointer.
        InstanceTask* const task = (this->*installer)();
        QVERIFY(task);
        task->setName(InstanceName("Isles", {}));
        QCOMPARE(m_launcher->install(task), "");
        MinecraftInstance* const instance = m_launcher->installed("Isles");
        // QDir sorts entries by name unless told otherwise, so the expected lists in the data rows
        // must be in alphabetical order.
        QTEST(QDir(instance->gameRoot() + "/mods").entryList(QDir::Files), "mods");
        QCOMPARE(contentOf(instance->gameRoot() + "/config/isles.txt"), "isles=7\n");

        // Counted after the installation and before the launch, so that only requests made by the
        // launch can change the number.
        const auto requests = server().requests().size();
        const auto session = std::make_shared<AuthSession>();
        *session = {"", "0", "Alex", "0123", "offline", LaunchMode::Offline};
        LaunchTask* const launch = instance->createLaunchTask(session, {});
        // No user is there to continue the launch, so both signals are answered with proceed().
        // The queued connection lets the emitting function return to the event loop first.
        connect(launch, &LaunchTask::readyForLaunch, launch, &LaunchTask::proceed, Qt::QueuedConnection);
        connect(launch, &LaunchTask::requestProgress, launch, &LaunchTask::proceed, Qt::QueuedConnection);
        runToEnd(*launch);
        const QString log = gameLog(*launch).join('\n');
        // "Alex" comes from the session and reaches the game through the ${auth_player_name}
        // argument set in offerGames(). On failure the whole game log is printed.
        QVERIFY2(launch->wasSuccessful() && log.contains("argument=Alex"), qPrintable(log));
        QCOMPARE(server().requests().size(), requests);
    }

private:
    // Valid only between init() and cleanup(), since the server lives and dies with m_launcher.
    HttpServer& server() { return m_launcher->server(); }

    // Publishes the metadata of the games and loaders. Both Minecraft versions share one stub jar
    // as their main jar.
    void offerGames()
    {
        const QByteArray jar = FS::read(QCoreApplication::applicationDirPath() + "/stubgame/StubGame.jar");
        server().on("/stub.jar", Answer(jar));
        // Digest and size are calculated from the very bytes served, so the metadata stays correct
        // when the stub jar is rebuilt.
        const QString digest = QCryptographicHash::hash(jar, QCryptographicHash::Sha1).toHex();
        const QJsonObject artifact{
            {"url", server().url("/stub.jar").toString()}, {"sha1", digest}, {"size", jar.size()}};
        const QJsonObject assets{
            {"id", "1"}, {"url", server().url("/assets").toString()}, {"sha1", ""}, {"size", 2}, {"totalSize", 0}};
        for (const char* version : {"1.7.10", "1.20.1"})
            m_launcher->offer(
                "net.minecraft", version,
                {{"mainClass", "StubGame"},
                 {"minecraftArguments", "${auth_player_name}"},
                 {"mainJar", QJsonObject{{"name", "x:stub:1"}, {"downloads", QJsonObject{{"artifact", artifact}}}}},
                 {"assetIndex", assets}});
        m_launcher->offer("net.fabricmc.fabric-loader", "0.16.9", {});
        m_launcher->offer("net.minecraftforge", "10.13.4.1614", {});
    }

    // Fetches the pack description first, because the task needs the parsed pack and a version
    // name. value(0) yields a default version instead of asserting if the list is empty.
    InstanceTask* ftb()
    {
        const QUrl url(BuildConfig.ftbAPIBaseURL + "/modpack/" + QString::number(PackServices::ftbPack));
        const auto request = Net::JsonRequest::get("pack", url);
        runToEnd(*request);
        const FTB::Modpack pack = FTB::loadModpack(request->answer().object());
        return new FTB::PackInstallTask(pack, pack.versions.value(0).name, nullptr);
    }

    InstanceTask* legacyFtb()
    {
        QNetworkAccessManager* const network = m_launcher->services().network();
        LegacyFTB::PackFetchTask lists(network);
        // The spy must exist before fetchPrivate() is called, or it could miss the signal.
        QSignalSpy found(&lists, &LegacyFTB::PackFetchTask::privateFileDownloadFinished);
        lists.fetchPrivate({PackServices::legacyFtbCode});
        // wait() gives up after its timeout. The null pointer then fails the QVERIFY in the test.
        if (!found.wait())
            return nullptr;
        // Copied out of the spy, which ends with this function while the task lives on.
        const auto pack = found[0][0].value<LegacyFTB::Modpack>();
        return new LegacyFTB::PackInstallTask(network, pack, pack.currentVersion);
    }

    // The task keeps working after this function returns, so it gets the address of a member and
    // not of a local object.
    InstanceTask* atlauncher() { return new ATLauncher::PackInstallTask(&m_player, "Lantern Isles", "1.0"); }

    InstanceTask* solder()
    {
        return new Technic::SolderPackInstallTask(QUrl(m_services->solder()), PackServices::solderPack, "1.0", {});
    }

    std::unique_ptr<PackInstallation> m_launcher;
    std::unique_ptr<ModPlatforms> m_platforms;
    std::unique_ptr<PackServices> m_services;
    std::unique_ptr<IconList> m_icons;
    WantsAllMods m_player;
};

QTEST_GUILESS_MAIN(tst_PackServices)
#include "tst_PackServices.moc"
