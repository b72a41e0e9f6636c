// SPDX-License-Identifier: GPL-3.0-or-later
#include "accounts/AuthSession.h"
#include "accounts/MinecraftAccount.h"
#include "appearance/IconList.h"
#include "core/FileSystem.h"
#include "core/Json.h"
#include "game/VanillaCreationTask.h"
#include "instances/InstanceList.h"
#include "java/JavaInstallList.h"
#include "kit/HttpServer.h"
#include "kit/MetadataTree.h"
#include "kit/TestArchive.h"
#include "kit/TestGame.h"
#include "kit/TestLaunchHost.h"
#include "launch/MinecraftTarget.h"
#include "meta/Index.h"
#include "meta/Version.h"
#include "tasks/RunToEnd.h"

#include <QCryptographicHash>
#include <QTest>

namespace {

// Gives lower-case hex digits, which serve as checksums of downloads and as file names of assets.
QString sha1(const QByteArray& content)
{
    return QCryptographicHash::hash(content, QCryptographicHash::Sha1).toHex();
}

} // namespace

/// Tests whole launches with a real Java, the launcher's own jars and a stub game.
class tst_GameLaunch : public QObject
{
    Q_OBJECT

private slots:
    void init();
    void cleanup();

    void startsWithNothingOnTheDisk();
    void startsOfflineWithWhatIsThere();
    void startsWithoutTheMetadataService();
    void startsOfflineWhenJustCreated();
    void playsWithAnOfflineAccount();
    void fetchesWhatIsMissingForAnOfflineAccount();
    void offlineLaunchNamesWhatIsMissing();
    void commandRunsBeforeAnythingIsFetched();
    void runsCommandsInTheGameFolder();
    void givesTheGameFolderItsIcon();
    void joinsWhatTheSettingsName_data();
    void joinsWhatTheSettingsName();

private:
    // Offers a complete small game on the server and points the game's settings at it.
    void serveGame();
    // The three overloads build on each other: this one picks the test's own instance, the next
    // makes a session, and the last one runs the launch.
    bool launch(LaunchMode mode) { return launch(m_game->instance(), mode); }
    bool launch(BaseInstance& instance, LaunchMode mode);
    bool launch(BaseInstance& instance, const std::shared_ptr<AuthSession>& session);
    // Holds the log of the latest launch only, as each launch replaces the lines.
    QString log() const { return m_log.join('\n'); }

    // Some tests reset this in the middle, which is how they take the network away.
    std::unique_ptr<HttpServer> m_server;
    std::unique_ptr<TestGame> m_game;
    // This list and the next are owned here, while the services get plain pointers to them.
    std::unique_ptr<IconList> m_icons;
    std::unique_ptr<JavaInstallList> m_javas;
    QStringList m_log;
};

// The server and the game must exist before serveGame(), which uses both. Reopening at the end
// makes each test start from what was saved, like a launcher that has just been started.
void tst_GameLaunch::init()
{
    m_server = std::make_unique<HttpServer>();
    m_game = std::make_unique<TestGame>("My Game");
    m_icons = std::make_unique<IconList>(QStringList{}, "icons");
    m_game->services().m_icons = m_icons.get();
    m_javas = std::make_unique<JavaInstallList>();
    m_game->services().m_javalist = m_javas.get();
    serveGame();

    m_game->components().setComponentVersion("net.minecraft", "1.0", true);
    m_game->instance().setName("My Game");
    m_game->instance().saveNow();
    m_game->reopen();
}

// The server may already be gone after an offline test; resetting an empty pointer does nothing.
void tst_GameLaunch::cleanup()
{
    m_javas.reset();
    m_game.reset();
    m_icons.reset();
    m_server.reset();
}

void tst_GameLaunch::serveGame()
{
    // Puts the content on the server and returns its description as the metadata needs it.
    // Address, checksum and size are taken from the same bytes, so they can't disagree when the
    // launcher checks a download.
    const auto offer = [this](const QByteArray& path, const QByteArray& content) {
        m_server->on(path, Answer(content));
        return QJsonObject{{"url", m_server->url(path).toString()}, {"sha1", sha1(content)}, {"size", content.size()}};
    };

    const QJsonObject natives =
        offer("/natives.jar", archiveOf({{"libgame.so", "native code"}, {"META-INF/x", "signed"}}));
    // The stub game is read from a folder next to the test program, so it has to be built before
    // this test runs.
    const QJsonObject gameJar =
        offer("/game.jar", FS::read(QCoreApplication::applicationDirPath() + "/stubgame/StubGame.jar"));

    const QByteArray sound = "a sound";
    const QString hash = sha1(sound);
    // An asset's address follows from its hash: the first two digits name the folder, so a hash
    // that begins with "ab12" is found under "/assets/ab/ab12...". The returned description isn't
    // needed, as the asset index lists only hash and size.
    offer("/assets/" + hash.left(2).toLatin1() + '/' + hash.toLatin1(), sound);
    const QJsonObject object{{"hash", hash}, {"size", sound.size()}};
    QJsonObject assets = offer("/index.json", Json::toText(QJsonObject{{"objects", QJsonObject{{"a.ogg", object}}}}));
    // The id also names the stored index, "assets/indexes/1.0.json". The total is the size of the
    // one asset, 7 bytes.
    assets.insert("id", "1.0");
    assets.insert("totalSize", sound.size());

    MetadataTree tree;
    // The placeholders in the arguments are filled from the session, and the stub game writes what
    // it received as "argument=..." lines, which the tests look for in the log. The two traits
    // declare that this version can join a world or a server at its start, which
    // joinsWhatTheSettingsName() depends on.
    tree.add("net.minecraft", "1.0",
             {{"mainClass", "StubGame"},
              {"compatibleJavaName", "jre-legacy"}, // few machines have this runtime
              {"minecraftArguments", "--username ${auth_player_name} --token ${auth_access_token}"},
              {"mainJar", QJsonObject{{"name", "com.mojang:minecraft:1.0:client"},
                                      {"downloads", QJsonObject{{"artifact", gameJar}}}}},
              {"libraries", QJsonArray{QJsonObject{
                                {"name", "org.test:natives:1"},
                                {"natives", QJsonObject{{"linux", "natives-linux"}}},
                                {"downloads", QJsonObject{{"classifiers", QJsonObject{{"natives-linux", natives}}}}}}}},
              {"+traits", QJsonArray{"feature:is_quick_play_singleplayer", "feature:is_quick_play_multiplayer"}},
              {"assetIndex", assets}});
    tree.add("net.minecraft.java", "java8");
    // Comes after both versions were added, so that the served tree contains them.
    m_game->set("MetaURLOverride", tree.serve(*m_server).toString());
    m_game->set("AutomaticJavaSwitch", true);
    m_game->set("AutomaticJavaDownload", true);
    // Sends requests for assets to the path under which the sound was offered above.
    m_game->set("ResourceURLOverride", m_server->url("/assets/").toString());
    m_game->set("JavaPath", "java");
}

bool tst_GameLaunch::launch(BaseInstance& instance, LaunchMode mode)
{
    // "the session" and "the token" are texts that appear nowhere else, so
    // startsWithNothingOnTheDisk() can search the log for them to show that secrets are kept out
    // of it.
    const auto session = std::make_shared<AuthSession>();
    *session = {"the session", "the token", "Alex", "0123", "msa", mode};
    return launch(instance, session);
}

bool tst_GameLaunch::launch(BaseInstance& instance, const std::shared_ptr<AuthSession>& session)
{
    LaunchTask* const task = instance.createLaunchTask(session, {});
    // The task pauses at these two signals until someone tells it to go on, and without an answer
    // runToEnd() would wait forever. The queued connection lets the step that sent the signal
    // return before the task proceeds.
    connect(task, &LaunchTask::readyForLaunch, task, &LaunchTask::proceed, Qt::QueuedConnection);
    connect(task, &LaunchTask::requestProgress, task, &LaunchTask::proceed, Qt::QueuedConnection);
    runToEnd(*task);
    // Taken before the result is returned, so callers can show the log of a failed launch.
    m_log = gameLog(*task);
    return task->wasSuccessful();
}

void tst_GameLaunch::startsWithNothingOnTheDisk()
{
    QVERIFY2(launch(LaunchMode::Normal), qUtf8Printable(log()));
    // The game gets the real token, but the log shows a placeholder in its place.
    QVERIFY2(log().contains("argument=Alex") && log().contains("argument=<ACCESS TOKEN>"), qUtf8Printable(log()));
    QVERIFY(!log().contains("the token") && !log().contains("the session"));
    QVERIFY(m_game->instance().lastLaunch() > 0);
    QVERIFY(!m_game->instance().isRunning());
    QVERIFY(QFileInfo(m_game->instance().gameRoot()).isDir());
    QVERIFY(!QFileInfo::exists(m_game->instance().getNativePath()));

    // A second launch requests only files that may have changed.
    const int jarRequests = m_server->hits("/game.jar");
    QVERIFY2(launch(LaunchMode::Normal), qUtf8Printable(log()));
    QCOMPARE(m_server->hits("/game.jar"), jarRequests);
}

/// The game was played once, and the launcher was restarted without a network.
void tst_GameLaunch::startsOfflineWithWhatIsThere()
{
    QVERIFY2(launch(LaunchMode::Normal), qUtf8Printable(log()));
    // From here on each request would fail, and reopening the game drops what was loaded in
    // memory. The launch has to manage with the files of the first one.
    m_server.reset();
    m_game->reopen();
    // The player's own server may be on the local network. This invalid name fails at once, without a look-up.
    m_game->instance().settings()->set("JoinServerOnLaunch", true);
    m_game->instance().settings()->set("JoinServerOnLaunchAddress", "at..home");
    QVERIFY2(launch(LaunchMode::Offline), qUtf8Printable(log()));
    QVERIFY2(log().contains("argument=Alex"), qUtf8Printable(log()));
    // The failed look-up is reported but doesn't stop the launch. The game is given the address as
    // it was typed, with Minecraft's default port added: "at..home" becomes "at..home:25565".
    QVERIFY2(log().contains("Failed to resolve server address"), qUtf8Printable(log()));
    QVERIFY2(log().contains("argument=at..home:25565"), qUtf8Printable(log()));
}

// Unlike in the offline tests, the mode is Normal and the file server still runs. Only the
// metadata address refuses connections, so the stored metadata has to do.
void tst_GameLaunch::startsWithoutTheMetadataService()
{
    QVERIFY2(launch(LaunchMode::Normal), qUtf8Printable(log()));
    m_game->set("MetaURLOverride", HttpServer::refusingUrl().toString());
    m_game->reopen();
    QVERIFY2(launch(LaunchMode::Normal), qUtf8Printable(log()));
    QVERIFY2(log().contains("argument=Alex"), qUtf8Printable(log()));
}

/// Creating an instance also downloads all files of its game.
void tst_GameLaunch::startsOfflineWhenJustCreated()
{
    // A list of its own for the folder "instances", because the instance of the fixture was not
    // made by a creation task.
    InstanceList list(m_game->services().settings(), "instances", nullptr, &TestGame::makeInstance);
    list.loadList();
    auto creation =
        std::make_unique<VanillaCreationTask>(m_game->services().metadataIndex()->get("net.minecraft", "1.0"));
    creation->setName(InstanceName("New Game", {}));
    // The wrapped task takes over the creation task and adds the finished instance to the list,
    // where "New Game" becomes its id.
    const std::unique_ptr<Task> staging = list.wrapInstanceTask(std::move(creation));
    runToEnd(*staging);
    QVERIFY2(staging->wasSuccessful(), qUtf8Printable(staging->failReason()));

    m_server.reset();
    m_game->reopen();
    // The list may take notice of the new instance later than the task ends, so this waits.
    QTRY_VERIFY(list.getInstanceById("New Game"));
    QVERIFY2(launch(*list.getInstanceById("New Game"), LaunchMode::Offline), qUtf8Printable(log()));
    QVERIFY2(log().contains("argument=Alex"), qUtf8Printable(log()));
}

void tst_GameLaunch::playsWithAnOfflineAccount()
{
    const MinecraftAccount::Ptr account = MinecraftAccount::createOffline("Steve");
    // Has to end before the connection below is made, or changes during the login would be
    // recorded as well.
    runToEnd(*account->login());
    QCOMPARE(account->accountState(), AccountState::Ready);

    QList<bool> uses; // emitted when the game starts and stops to use the account
    connect(account.get(), &MinecraftAccount::changed, this, [&] { uses.append(account->isInUse()); });
    const auto session = std::make_shared<AuthSession>();
    // Ties the launch to the account, so that the account is marked as in use while the game runs.
    // The expected record is one change to true at the start and one to false at the end.
    session->account = account;
    account->fillSession(session);
    QVERIFY2(launch(m_game->instance(), session), qUtf8Printable(log()));
    QVERIFY2(log().contains("argument=Steve"), qUtf8Printable(log()));
    QCOMPARE(uses, QList<bool>({true, false}));
}

void tst_GameLaunch::fetchesWhatIsMissingForAnOfflineAccount()
{
    // Leaves the launch with the Java from the settings, so no metadata about Java versions is
    // needed.
    m_game->set("AutomaticJavaSwitch", false);
    const auto session = std::make_shared<AuthSession>();
    *session = {"-", "0", "Alex", "0123", "offline", LaunchMode::Offline};
    // Offline mode alone does without downloads. This flag allows them for files that aren't on
    // the disk, as an offline account says nothing about the network.
    session->fetchesMissingFiles = true;
    QVERIFY2(launch(m_game->instance(), session), qUtf8Printable(log()));
    QVERIFY2(log().contains("argument=Alex"), qUtf8Printable(log()));
    QVERIFY(QFile::exists("assets/indexes/1.0.json"));

    // Once all files are there, nothing is requested.
    const auto requests = m_server->requests().size();
    m_game->reopen();
    QVERIFY2(launch(m_game->instance(), session), qUtf8Printable(log()));
    QCOMPARE(m_server->requests().size(), requests);
}

void tst_GameLaunch::offlineLaunchNamesWhatIsMissing()
{
    QVERIFY(launch(LaunchMode::Normal));
    // The path follows from the main jar's name in serveGame(), com.mojang:minecraft:1.0:client.
    // All other files stay, so the log has to name this one.
    QVERIFY(QFile::remove("libraries/com/mojang/minecraft/1.0/minecraft-1.0-client.jar"));
    m_server.reset();
    m_game->reopen();
    QVERIFY(!launch(LaunchMode::Offline));
    QVERIFY2(log().contains("minecraft-1.0-client.jar"), qUtf8Printable(log()));
}

void tst_GameLaunch::commandRunsBeforeAnythingIsFetched()
{
    SettingsObject* const settings = m_game->instance().settings();
    // Without this the instance would use the commands of the global settings and ignore its own.
    settings->set("OverrideCommands", true);
    // The program "false" does nothing but fail, and a failing command ends the launch. The checks
    // below fix the order: Java has been examined by then, but the game's jar has not been
    // requested.
    settings->set("PreLaunchCommand", "false");
    QVERIFY(!launch(LaunchMode::Normal));
    QVERIFY2(log().contains("Java is version"), qUtf8Printable(log()));
    QCOMPARE(m_server->hits("/game.jar"), 0);
    QVERIFY(m_game->instance().lastLaunchFailed());
}

void tst_GameLaunch::runsCommandsInTheGameFolder()
{
    SettingsObject* const settings = m_game->instance().settings();
    settings->set("OverrideCommands", true);
    // Both commands use relative names. The second can succeed only if the first left its file in
    // the same folder, so "after" shows that both ran there and in the right order.
    settings->set("PreLaunchCommand", "touch before");
    settings->set("PostExitCommand", "mv before after");
    QVERIFY2(launch(LaunchMode::Normal), qUtf8Printable(log()));
    QVERIFY(QFile::exists(m_game->instance().gameRoot() + "/after"));
}

/// The community's own instance is an exception, as its pack contains an icon.
void tst_GameLaunch::givesTheGameFolderItsIcon()
{
    QPixmap picture(8, 8);
    picture.fill(Qt::red);
    QVERIFY(picture.save("icons/red.png"));
    // Called directly, so the test need not wait until the list notices the new file by itself.
    m_icons->directoryChanged("icons");
    m_game->instance().setIconKey("red");
    const QDir folder = m_game->instance().gameRoot();
    // The instance has never been launched, so its game folder may not exist yet.
    QVERIFY(folder.mkpath("."));
    // The order matters: "My Game" is the id of this instance and must get no file. In the other
    // order the icon from the first pass would still be there.
    for (const QString communityId : {"My Game", "other"}) {
        m_game->set("TarnwickInstanceId", communityId);
        // The icon is put in place when the task is created, so the launch isn't run.
        m_game->instance().createLaunchTask(std::make_shared<AuthSession>(), {});
        QCOMPARE(folder.exists("icon.png"), communityId == "other");
    }
}

// Each row also has a world set, so the first one shows that a server address is still honoured
// next to it. With an empty address the world is joined, and with the switch off neither is.
void tst_GameLaunch::joinsWhatTheSettingsName_data()
{
    QTest::addColumn<bool>("join");
    QTest::addColumn<QString>("address");
    QTest::addColumn<QStringList>("arguments");

    QTest::newRow("server") << true << "127.0.0.1:1234" << QStringList{"--quickPlayMultiplayer", "127.0.0.1:1234"};
    QTest::newRow("world") << true << "" << QStringList{"--quickPlaySingleplayer", "My World"};
    QTest::newRow("off") << false << "127.0.0.1:1234" << QStringList{};
}

void tst_GameLaunch::joinsWhatTheSettingsName()
{
    QFETCH(bool, join);
    QFETCH(QString, address);
    QFETCH(QStringList, arguments);
    SettingsObject* const settings = m_game->instance().settings();
    settings->set("JoinServerOnLaunch", join);
    settings->set("JoinServerOnLaunchAddress", address);
    settings->set("JoinWorldOnLaunch", "My World");
    QVERIFY2(launch(LaunchMode::Normal), qUtf8Printable(log()));
    // The first letter is left out so that lines match with either case, "quickPlay" or
    // "QuickPlay". With joining switched off, no line of the log may mention it.
    QCOMPARE(m_log.filter("uickPlay").isEmpty(), !join);
    for (const QString& argument : std::as_const(arguments))
        QVERIFY2(log().contains("argument=" + argument), qUtf8Printable(log()));
}

// Needs a GUI application, because givesTheGameFolderItsIcon() paints a QPixmap.
QTEST_MAIN(tst_GameLaunch)
#include "tst_GameLaunch.moc"
