// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/LaunchController.h"

#include "accounts/AccountList.h"
#include "accounts/AuthSession.h"
#include "appearance/IconList.h"
#include "core/BuildConfig.h"
#include "core/FileSystem.h"
#include "game/ExternalTools.h"
#include "instances/NullInstance.h"
#include "kit/MemorySecretStore.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/ScriptedTask.h"
#include "kit/SignInServer.h"
#include "kit/TestGame.h"
#include "kit/TestLaunchHost.h"
#include "kit/Widgets.h"
#include "ui/accounts/MSALoginDialog.h"

#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>
#include <QTest>

namespace {

// Takes LaunchController from the choice of the player to the end of the game and checks the
// session, the questions asked and the reported result. init() builds services, accounts and an
// instance around a local sign-in server; start() creates and runs a controller for that instance.
// WatchedInstance keeps the session it receives and builds a launch whose last step is
// GameStandIn, which plays until outcome() or an abort ends it. Answers have to be handed to
// m_player before the step that raises the question, since a dialog can open inside the call that
// causes it.
const QByteArray profilePath = "/minecraft/profile";

/// Plays the game: waits for the signal to start, and then until the test ends it.
class GameStandIn : public LaunchStep
{
public:
    using LaunchStep::LaunchStep;
    using Task::emitFailed;
    using Task::emitSucceeded;

    bool canAbort() const override { return true; }
    // Called when the launch may go on. The step stays unfinished afterwards, so the game counts
    // as playing until the test ends it.
    void proceed() override { m_isPlaying = true; }
    // Ends as a failure, not as an abort. asksBeforeItKills() relies on this reason reaching the
    // controller.
    bool abort() override
    {
        emitFailed("Game crashed.");
        return true;
    }

    bool m_isPlaying = false;

protected:
    // Reports that the step is ready and returns without finishing, which leaves room for the
    // profiler to delay proceed().
    void executeTask() override { emit readyForLaunch(); }
};

/// Records the session with which it is launched.
class WatchedInstance : public NullInstance
{
public:
    explicit WatchedInstance(SettingsObject* globalSettings)
        : NullInstance(globalSettings, std::make_unique<INISettingsObject>("instance.cfg"), QDir::currentPath())
    {
    }

    // May run more than once. The exchange returns false the first time and true afterwards, so
    // the settings are registered just once.
    void loadSpecificSettings() override
    {
        if (std::exchange(m_specificSettingsLoaded, true))
            return;
        m_settings->registerSetting("InstanceAccountId", "");
        m_settings->registerSetting("JvmArgs", "");
    }

    // Keeps the session for the tests, then queues three updates and the game. The target is
    // ignored. If the launch fails before this call, m_session stays null, which the tests use to
    // tell whether it got that far.
    LaunchTask* createLaunchTask(std::shared_ptr<AuthSession> session, std::shared_ptr<MinecraftTarget>) override
    {
        m_session = std::move(session);
        auto launch = LaunchTask::create(this);
        // Taken before the shared pointer is moved away below, because the steps and the caller
        // still need the task.
        LaunchTask* const task = launch.get();
        // One update comes from succeedingTask() and two from makeUpdate(), so the launch passes
        // from one shown progress to the next before it reaches the game.
        for (const Task::Ptr& update : {Task::Ptr(succeedingTask()), makeUpdate(), makeUpdate()})
            task->appendStep(makeShared<TaskStepWrapper>(task, update));
        const auto game = makeShared<GameStandIn>(task);
        // A guarded pointer: it turns null when the step is deleted with its launch, so outcome()
        // can test it.
        m_game = game.get();
        task->appendStep(game);
        setLaunchTask(std::move(launch));
        return task;
    }

    std::shared_ptr<AuthSession> m_session;
    QPointer<GameStandIn> m_game;

private:
    /// A task that ends while its progress is shown.
    static Task::Ptr makeUpdate()
    {
        // Success is queued, so the task is still running when its start returns and ends at the
        // next turn of the event loop.
        return makeShared<ScriptedTask>([](ScriptedTask& update) {
            QMetaObject::invokeMethod(&update, [&update] { update.emitSucceeded(); }, Qt::QueuedConnection);
        });
    }
};

class TestProfiler : public BaseProfiler
{
public:
    using BaseProfiler::BaseProfiler;

protected:
    // Starts nothing. The tests emit readyToLaunch() and abortLaunch() themselves to choose when
    // the profiler is ready or crashes.
    void beginProfilingImpl(LaunchTask*) override {}
};

// Passes its check as long as m_error is empty, and remembers the tool it created last so that a
// test can emit that tool's signals.
class TestProfilerFactory : public BaseProfilerFactory
{
public:
    QString name() const override { return "Prof"; }
    void registerSettings(SettingsObject*) override {}
    BaseExternalTool* createTool(BaseInstance* instance, QObject* parent) override
    {
        // The tool belongs to the given parent. The QPointer is null before it is created and
        // again after its deletion, which is what the tests wait on.
        m_profiler = new TestProfiler(nullptr, instance, parent);
        return m_profiler;
    }
    bool check(QString* error) override
    {
        *error = m_error;
        return m_error.isEmpty();
    }
    bool check(const QString&, QString* error) override { return check(error); }

    QString m_error;
    QPointer<TestProfiler> m_profiler;
};

} // namespace

class tst_LaunchController : public QObject
{
    Q_OBJECT

private slots:
    void init();
    void cleanup();

    void playsTheGame();
    void settlesHowToPlay_data();
    void settlesHowToPlay();
    void takesTheNameThatIsGiven();
    void playsOfflineWhateverTheSignIn_data();
    void playsOfflineWhateverTheSignIn();
    void playsOfflineDuringARenewal();
    void settlesWhoPlays_data();
    void settlesWhoPlays();
    void signsInAgain();
    void setsUpTheProfile_data();
    void setsUpTheProfile();
    void canBeGivenUpWhileSigningIn();
    void canBeGivenUpWhileTheKeyStoreIsLocked();
    void sharesASignInWithAnotherLaunch();
    void keepsNobodyWaitingForItsDownloads();
    void waitsForTheProfiler();
    void failsWithoutTheProfiler_data();
    void failsWithoutTheProfiler();
    void asksBeforeItKills();
    void refusesWhatCannotStart();
    void endsWhenTheInstanceVanishes();
    void endsWhenTheWindowOfAQuestionVanishes();

private:
    MinecraftAccount::Ptr addAccount(const QString& name, AccountState state = AccountState::Ready);
    // Overwrites the instance of the request with m_instance, so callers fill in just the mode,
    // the name or the account.
    void start(LaunchRequest request = {});
    /// Returns "played", "aborted" or the reason of the failure. A started game ends successfully.
    QString outcome();

    std::unique_ptr<TemporaryData> m_data;
    std::unique_ptr<TestServices> m_services;
    std::unique_ptr<SignInServer> m_server;
    std::unique_ptr<MemorySecretStore> m_secrets;
    std::unique_ptr<AccountList> m_accounts;
    std::unique_ptr<WatchedInstance> m_instance;
    std::unique_ptr<MessageBoxAnswerer> m_player;
    // Stays null except in the profiler tests, which set it before start() passes it on.
    std::shared_ptr<BaseProfilerFactory> m_profiler;
    // Parent of the dialogs, null in all tests but the one that deletes it during a question.
    QPointer<QWidget> m_window;
    std::unique_ptr<LaunchController> m_controller;
};

// The order matters: the services hold plain pointers to the secret store and the accounts, the
// server is given the services, and the instance takes its global settings from them.
void tst_LaunchController::init()
{
    m_data = std::make_unique<TemporaryData>();
    m_services = std::make_unique<TestServices>();
    SettingsObject& settings = *m_services->settings();
    // Both are off so that the launches here do not depend on an automatic choice or download of
    // Java.
    for (const char* id : {"AutomaticJavaSwitch", "AutomaticJavaDownload"})
        settings.set(id, false);
    m_secrets = std::make_unique<MemorySecretStore>();
    m_services->m_secrets = m_secrets.get();
    // Lets accounts sign in again. signsInAgain() takes this away to act as a build that cannot.
    m_services->m_capabilities = AppServices::SupportsMSA;
    m_server = std::make_unique<SignInServer>(*m_services);
    m_accounts = std::make_unique<AccountList>();
    m_services->m_accounts = m_accounts.get();
    m_instance = std::make_unique<WatchedInstance>(&settings);
    m_player = std::make_unique<MessageBoxAnswerer>();
}

// Destroys the users before what they use: the controller before the instance, the accounts before
// the server and the services. m_secrets stays until the next init() replaces it, when the
// services that pointed to it are gone.
void tst_LaunchController::cleanup()
{
    m_controller.reset();
    m_profiler.reset();
    m_player.reset();
    m_instance.reset();
    m_accounts.reset();
    m_server.reset();
    m_services.reset();
    m_data.reset();
}

/// Adds an account that signed in earlier, and makes it the default.
MinecraftAccount::Ptr tst_LaunchController::addAccount(const QString& name, AccountState state)
{
    auto account = MinecraftAccount::createBlankMSA();
    AccountData& data = *account->accountData();
    data.validity = Validity::Certain;
    data.accountState = state;
    data.msaClientId = m_services->getMSAClientID();
    data.msaToken.refreshToken = "old-secret";
    data.gameServicesToken.token = "game-secret";
    // Two days ahead, so an account in the state Ready can play with "game-secret" without a
    // renewal.
    data.gameServicesToken.expiresAt = QDateTime::currentDateTimeUtc().addDays(2);
    // An empty name leaves the account without a profile, as if the player had not chosen a name
    // yet.
    if (!name.isEmpty()) {
        // The id is derived from the name, so settlesWhoPlays() can work out the same id without
        // having the account at hand.
        data.profile.id = MinecraftAccount::uuidFromUsername(name).toString(QUuid::Id128);
        data.profile.name = name;
    }
    // What is not written to the JSON is lost here: the game token is empty afterwards, until it
    // is read from the key store. The reloaded object replaces the first one, so callers get the
    // one that is in the list.
    if (state == AccountState::Unchecked) // as after a restart of the launcher
        account = MinecraftAccount::loadFromJsonV3(account->saveToJson());
    m_accounts->addAccount(account);
    m_accounts->setDefaultAccount(account);
    return account;
}

void tst_LaunchController::start(LaunchRequest request)
{
    // Reads m_instance at this moment, so a test that deleted its instance has to create another
    // before calling start() again.
    request.instance = m_instance.get();
    // A second start() in the same test also destroys the controller of the first one.
    m_controller = std::make_unique<LaunchController>(request);
    // The profiler and the parent have to be set before the start, which may already open dialogs.
    m_controller->setProfiler(m_profiler);
    m_controller->setParentWidget(m_window);
    m_controller->start();
}

QString tst_LaunchController::outcome()
{
    // Checks the instance and the game for null each time, since either can vanish while the event
    // loop runs. The wait below ends after 20 seconds at the latest.
    const auto isPlaying = [this] { return m_instance && m_instance->m_game && m_instance->m_game->m_isPlaying; };
    (void)QTest::qWaitFor([&] { return m_controller->isFinished() || isPlaying(); }, 20'000);
    // Ends the game only if the controller still runs. The result is read right after this, so the
    // success has to reach the controller without another turn of the event loop.
    if (m_controller->isRunning() && isPlaying())
        m_instance->m_game->emitSucceeded();
    // Asked first, because an aborted launch is not successful either and would otherwise be
    // reported by its fail reason.
    if (m_controller->wasAborted())
        return "aborted";
    return m_controller->wasSuccessful() ? "played" : m_controller->failReason();
}

// Runs a small Java program through a complete TestGame, where the other tests use WatchedInstance
// and end before a process is needed.
void tst_LaunchController::playsTheGame()
{
    m_services.reset(); // `TestGame` creates its own
    TestGame game;
    const IconList icons(QStringList{}, "icons");
    game.services().m_icons = const_cast<IconList*>(&icons);
    game.services().m_accounts = m_accounts.get();
    game.set("JavaPath", "java");
    game.set("ShowConsole", true);
    // This is where the library "org.test:stub:1" is looked for: the group becomes folders,
    // followed by name and version, which gives org/test/stub/1/stub-1.jar.
    QVERIFY(QDir().mkpath("libraries/org/test/stub/1"));
    QVERIFY(QFile::copy(QCoreApplication::applicationDirPath() + "/stubgame/StubGame.jar",
                        "libraries/org/test/stub/1/stub-1.jar"));
    FS::write("assets/indexes/legacy.json", "{}"); // the index of games that name none
    const QJsonObject component{{"uid", "net.minecraft"},
                                {"name", "Minecraft"},
                                {"version", "1"},
                                {"formatVersion", 1},
                                {"mainClass", "StubGame"},
                                {"minecraftArguments", "--username ${auth_player_name}"},
                                {"libraries", QJsonArray{QJsonObject{{"name", "org.test:stub:1"}}}}};
    FS::write(game.instance().instanceRoot() + "/patches/net.minecraft.json", Json::toText(component));
    game.add("net.minecraft", component);

    m_accounts->addAccount(MinecraftAccount::createOffline("Steve"));
    m_accounts->setDefaultAccount(m_accounts->at(0));
    m_controller = std::make_unique<LaunchController>(LaunchRequest{&game.instance()});
    // Created before the start so that a signal emitted during start() is recorded too.
    QSignalSpy finished(m_controller.get(), &Task::finished);
    m_controller->start();
    // Looks at the recorded signals first, because wait() notices only new ones and would run into
    // its 30 seconds if the launch had already ended.
    QVERIFY(!finished.isEmpty() || finished.wait(30'000));
    const QStringList log = gameLog(*game.instance().getLaunchTask());
    QVERIFY2(m_controller->wasSuccessful(), qUtf8Printable(log.join('\n')));
    QCOMPARE(log.value(0),
             QString("3 %1 version: %2 (%3)\n")
                 .arg(BuildConfig.displayName, BuildConfig.printableVersionString(), BuildConfig.buildPlatform));
    QCOMPARE(log.value(1), "3 Launched instance in offline mode\n");
    QVERIFY(log.value(2).startsWith("3 Minecraft folder is:"));
    // The placeholder in minecraftArguments was replaced by the name of the offline account, and
    // the program printed the argument it received.
    QVERIFY(log.join('\n').contains("argument=Steve"));
    // A result of ShowConsole, which was switched on above.
    QCOMPARE(game.services().m_instanceWindowsShown.size(), 1);
    // The controller is a member and would outlive the game and the icons, which are locals of
    // this function. It has to go first.
    m_controller.reset();
}

// In each row an empty question means that no dialog may be needed, and "offline " in front of the
// expected name means that the session has to be an offline one.
void tst_LaunchController::settlesHowToPlay_data()
{
    QTest::addColumn<LaunchMode>("wanted");
    QTest::addColumn<AccountState>("state");
    QTest::addColumn<int>("status"); // HTTP status of the sign-in service
    QTest::addColumn<bool>("isLocked");
    QTest::addColumn<QString>("question");
    QTest::addColumn<QString>("explanation");
    QTest::addColumn<QString>("expected");
    // Completes the reason given in a row, for example "You are not connected to the Internet,
    // launching in offline mode."
    const QString explained = " launching in offline mode.\n\n";
    const QString locked = "Account refresh failed";
    QTest::newRow("signed in") << LaunchMode::Normal << AccountState::Ready << 200 << false << ""
                               << ""
                               << "Steve";
    QTest::newRow("renewed") << LaunchMode::Normal << AccountState::Unchecked << 200 << false << ""
                             << ""
                             << "Steve";
    QTest::newRow("offline, as wanted") << LaunchMode::Offline << AccountState::Ready << 200 << false << "Player name"
                                        << ""
                                        << "offline Alex";
    QTest::newRow("services are down") << LaunchMode::Normal << AccountState::Offline << 503 << false
                                       << "Auth servers offline"
                                       << "The Minecraft authentication servers are currently unavailable," + explained
                                       << "offline Alex";
    // Here the explanation also carries the error of the sign-in, placed between the general
    // sentence and the request for a name.
    QTest::newRow("no network") << LaunchMode::Normal << AccountState::Unchecked << 0 << false
                                << "No internet connection"
                                << "You are not connected to the Internet," + explained +
                                       "Failed to refresh token.\nConnection closed\n\n"
                                << "offline Alex";
    QTest::newRow("locked key store") << LaunchMode::Normal << AccountState::Unchecked << 200 << true << locked << ""
                                      << "aborted";
    // Has the same state, status and lock as the row above. The empty question alone makes the
    // player agree to open the key store.
    QTest::newRow("key store opened by the player")
        << LaunchMode::Normal << AccountState::Unchecked << 200 << true << ""
        << ""
        << "Steve";
    // An offline launch needs no token, so the locked key store must not even be noticed.
    QTest::newRow("locked key store, offline")
        << LaunchMode::Offline << AccountState::Unchecked << 200 << true << "Player name"
        << ""
        << "offline Alex";
}

void tst_LaunchController::settlesHowToPlay()
{
    QFETCH(LaunchMode, wanted);
    QFETCH(AccountState, state);
    QFETCH(int, status);
    QFETCH(bool, isLocked);
    QFETCH(QString, question);
    QFETCH(QString, explanation);
    QFETCH(QString, expected);

    addAccount("Steve", state);
    // Status 0 means a broken connection: the reply announces 100 bytes, sends one and closes.
    // Despite its 200 this has to count as a missing network.
    if (status == 0)
        m_server->on(SignInServer::tokenPath, Answer(200, "x").announcing(100).thenClose());
    else if (status != 200)
        m_server->on(SignInServer::tokenPath, Answer(status));
    m_secrets->m_unavailable = isLocked;
    // Answers the prompt of the key store, which is separate from the dialogs handled below.
    m_secrets->m_playerAgrees = question.isEmpty();
    if (question == "Account refresh failed") {
        m_player->expectDialog(question, [](QDialog& dialog) {
            const auto& box = dynamic_cast<QMessageBox&>(dialog);
            QCOMPARE(box.text(),
                     "An error occurred while refreshing 'Steve'. Do you want to reauthenticate this account?");
            QVERIFY(box.informativeText().contains("key store"));
            // Plain text would show markup in the explanation literally.
            QVERIFY(dialog.findChild<QLabel*>("qt_msgbox_informativelabel")->textFormat() != Qt::PlainText);
            findButton(dialog, "No")->click();
        });
    } else if (!question.isEmpty()) {
        m_player->expectDialog(question, [&](QDialog& dialog) {
            QCOMPARE(dialog.findChild<QLabel*>()->text(), explanation + "Choose your offline mode player name");
            auto* const field = dialog.findChild<QLineEdit*>();
            // Nothing was remembered yet, so the field suggests the name of the account.
            QCOMPARE(field->text(), "Steve");
            field->setText("Alex");
            findButton(dialog, "OK")->click();
        });
    }

    start({.mode = wanted});
    QCOMPARE(outcome(), expected == "aborted" ? "aborted" : "played");
    // The key store is opened at most once and just for a normal launch. With a lock, "Normal"
    // gives 1 and "Offline" gives 0; without a lock it is 0.
    QCOMPARE(m_secrets->m_prompts, isLocked && wanted == LaunchMode::Normal ? 1 : 0);
    if (expected == "aborted")
        return;
    const AuthSession& session = *m_instance->m_session;
    const bool isOffline = session.launchMode == LaunchMode::Offline;
    QCOMPARE((isOffline ? "offline " : "") + session.playerName, expected);
    // An offline session carries "0" in place of a token, even if the account has a valid one.
    QCOMPARE(session.accessToken, isOffline ? "0" : "game-secret");
    // Follows what was wanted and not how it ended: with the services down, a normal launch plays
    // offline but may still fetch files.
    QCOMPARE(session.fetchesMissingFiles, wanted == LaunchMode::Normal);
    // The name typed into the dialog is remembered for the next time. An online launch leaves the
    // setting empty.
    QCOMPARE(m_services->settings()->get("LastOfflinePlayerName").toString(), isOffline ? "Alex" : "");
    const QStringList log = gameLog(*m_instance->getLaunchTask());
    QCOMPARE(log.value(1), QString("3 Launched instance in %1 mode\n").arg(isOffline ? "offline" : "online"));
    // An online launch logs four such lines. An offline one logs none, also when it merely fell
    // back to offline.
    QCOMPARE(log.filter("resolves to").size(), isOffline ? 0 : 4);
}

// The name in the request settles the question, so no dialog is prepared. It is not remembered
// either, unlike a name that the player typed.
void tst_LaunchController::takesTheNameThatIsGiven()
{
    addAccount("Steve");
    start({.mode = LaunchMode::Offline, .offlineName = "Zoe"});
    QCOMPARE(outcome(), "played");
    QCOMPARE(m_instance->m_session->playerName, "Zoe");
    QCOMPARE(m_services->settings()->get("LastOfflinePlayerName").toString(), "");
}

// The states an account can be in without being ready or at work. None of them may matter to an
// offline launch.
void tst_LaunchController::playsOfflineWhateverTheSignIn_data()
{
    QTest::addColumn<AccountState>("state");
    QTest::newRow("not asked yet") << AccountState::Unchecked;
    QTest::newRow("no network") << AccountState::Offline;
    QTest::newRow("other client id") << AccountState::Disabled;
    QTest::newRow("failed") << AccountState::Errored;
    QTest::newRow("expired") << AccountState::Expired;
    QTest::newRow("gone") << AccountState::Gone;
}

void tst_LaunchController::playsOfflineWhateverTheSignIn()
{
    QFETCH(AccountState, state);
    const auto account = addAccount("Steve", AccountState::Unchecked);
    // Set on the reloaded account, so that in every row the token has not been read yet, whatever
    // the state says.
    account->accountData()->accountState = state;
    start({.mode = LaunchMode::Offline, .offlineName = "Zoe"});
    QCOMPARE(outcome(), "played");
    QVERIFY(m_server->requests().isEmpty());
    QCOMPARE(account->accountData()->gameServicesToken.token, ""); // the token was not read from the key store
}

// A renewal in the background must neither delay an offline launch nor be stopped by it, and its
// result must not get into the session.
void tst_LaunchController::playsOfflineDuringARenewal()
{
    const auto account = addAccount("Steve", AccountState::Unchecked);
    // Keeps the reply until release(), which holds the account in the state Working for as long as
    // the test needs.
    m_server->holdBack(SignInServer::tokenPath);
    m_accounts->fillQueue();
    // Makes sure that the renewal has reached the server before the launch begins.
    QTRY_COMPARE(m_server->hits(SignInServer::tokenPath), 1);
    start({.mode = LaunchMode::Offline, .offlineName = "Zoe"});
    QTRY_VERIFY(m_instance->m_game && m_instance->m_game->m_isPlaying);
    QCOMPARE(account->accountState(), AccountState::Working);
    m_server->release();
    QTRY_COMPARE(account->accountState(), AccountState::Ready);
    QCOMPARE(outcome(), "played");
    QCOMPARE(m_instance->m_session->playerName, "Zoe");
    // The renewal has delivered a token by now, but the session was settled when the launch began.
    QCOMPARE(m_instance->m_session->accessToken, "0");
}

void tst_LaunchController::settlesWhoPlays_data()
{
    using Player = std::function<void(QDialog&)>;
    QTest::addColumn<QStringList>("accounts"); // the last one is the default account
    QTest::addColumn<QString>("ofInstance");
    QTest::addColumn<QString>("question");
    QTest::addColumn<Player>("player");
    QTest::addColumn<QString>("expected");
    const QStringList both{"Alex", "Steve"};
    // The button is captured by value, because the returned function runs long after this call,
    // when the row is played.
    const auto press = [](const QString& button) {
        return Player([button](QDialog& dialog) { findButton(dialog, button)->click(); });
    };
    QTest::newRow("the default") << both << ""
                                 << "" << Player() << "Steve";
    QTest::newRow("the instance's own") << both << "Alex"
                                        << "" << Player() << "Alex";
    // The id of Zoe matches no account, so the default account plays without a question.
    QTest::newRow("one that is gone") << both << "Zoe"
                                      << "" << Player() << "Steve";
    // The empty name takes the default away again: Alex is in the list, but nobody is chosen.
    QTest::newRow("the chosen one") << QStringList{"Alex", ""} << ""
                                    << "Select an Account" << press("OK") << "Alex";
    QTest::newRow("none chosen") << QStringList{"Alex", ""} << ""
                                 << "Select an Account" << press("Cancel") << "No account selected for launch";
    QTest::newRow("there is none") << QStringList() << ""
                                   << "No Accounts" << press("No") << "No account selected for launch";
    // Agreeing to add an account is not enough. If the list is still empty afterwards, the launch
    // fails as if the player had refused.
    QTest::newRow("none was added") << QStringList() << ""
                                    << "No Accounts" << press("Yes") << "No account selected for launch";
    // Adds the account while the question is open, so the controller has to look at the list again
    // after the answer.
    const Player addSteve = [this](QDialog& dialog) {
        addAccount("Steve");
        findButton(dialog, "Yes")->click();
    };
    QTest::newRow("the first was added") << QStringList() << ""
                                         << "No Accounts" << addSteve << "Steve";
}

void tst_LaunchController::settlesWhoPlays()
{
    QFETCH(QStringList, accounts);
    QFETCH(QString, ofInstance);
    QFETCH(QString, question);
    QFETCH(std::function<void(QDialog&)>, player);
    QFETCH(QString, expected);
    // Works through the names in order, and each account added becomes the default. {"Alex",
    // "Steve"} ends with Steve, {"Alex", ""} with none.
    for (const QString& name : accounts) {
        if (name.isEmpty())
            m_accounts->setDefaultAccount({});
        else
            addAccount(name);
    }
    if (!ofInstance.isEmpty())
        m_instance->settings()->set("InstanceAccountId",
                                    MinecraftAccount::uuidFromUsername(ofInstance).toString(QUuid::Id128));
    if (!question.isEmpty()) {
        m_player->expectDialog(question, [&](QDialog& dialog) {
            QVERIFY(m_controller->abort()); // has no effect during a question
            // Only the choice of an account has this box. Ticking it makes the chosen account the
            // default, which is checked below.
            if (auto* const asDefault = dialog.findChild<QCheckBox*>("globalDefaultCheck"))
                asDefault->setChecked(true);
            player(dialog);
        });
    }
    start();
    const QString end = outcome();
    // A session exists only if somebody was found to play. Otherwise the outcome is the reason of
    // the failure.
    if (m_instance->m_session) {
        QCOMPARE(end, "played");
        QCOMPARE(m_instance->m_session->playerName, expected);
        // An account that the instance names does not change the default: Alex plays and Steve
        // stays the default. After a question, the player found becomes the default.
        QCOMPARE(m_accounts->defaultAccount()->displayName(), question.isEmpty() ? "Steve" : expected);
    } else {
        QCOMPARE(end, expected);
    }
    // The tags "none was added" and "the first was added" are the rows that answer "Yes", which
    // opens the page of the accounts.
    const bool showsAccounts = QString(QTest::currentDataTag()).endsWith("was added");
    QCOMPARE(m_services->m_settingsPagesAsked, showsAccounts ? QStringList("accounts") : QStringList());
}

/// Accounts without a profile are never treated as the same player.
void tst_LaunchController::signsInAgain()
{
    const auto other = addAccount({});
    const auto old = addAccount({}, AccountState::Disabled);
    old->accountData()->accountState = AccountState::Expired;
    old->accountData()->validity = Validity::None;
    m_player->expect("Account refresh failed", QMessageBox::Yes); // the services accept the player without a question
    start({.account = old});
    QCOMPARE(outcome(), "played");
    QCOMPARE(m_instance->m_session->playerName, "Steve");
    // The new sign-in replaces the old account at its place in the list. The other one without a
    // profile keeps index 0 and is not mistaken for it.
    QCOMPARE(m_accounts->count(), 2);
    QCOMPARE(m_accounts->at(0), other);
    QCOMPARE(m_accounts->at(1)->displayName(), "Steve");
    // The old account was the default, and its replacement takes over that role.
    QCOMPARE(m_accounts->defaultAccount(), m_accounts->at(1));

    m_services->m_capabilities = AppServices::None; // a build without a client id cannot sign in
    // Becomes the default account, so the launches below pick it without naming it.
    const auto alex = addAccount("Alex", AccountState::Disabled);
    // The first round has a matching client id and reports the expiry. The end of the round
    // changes the id to "another", so the second round gives the other reason.
    for (const char* reason : {"'Alex' has expired", "The launcher's client identification has changed"}) {
        m_player->expect("Account refresh failed", QMessageBox::Ok);
        start();
        QCOMPARE(outcome(), "aborted");
        QVERIFY2(m_player->texts().last().startsWith(reason), qPrintable(m_player->texts().last()));
        QVERIFY(m_player->texts().last().endsWith(MSALoginDialog::missingClientIdText()));
        alex->accountData()->msaClientId = "another";
    }
}

void tst_LaunchController::setsUpTheProfile_data()
{
    // Chooses both what the server replies and what the player does in the dialog.
    QTest::addColumn<QString>("answer");
    QTest::addColumn<QString>("expected");
    QTest::newRow("created") << "accept"
                             << "played";
    QTest::newRow("created elsewhere") << "not asked"
                                       << "played";
    QTest::newRow("cancelled") << "reject"
                               << "aborted";
    QTest::newRow("aborted while it is fetched") << "abort"
                                                 << "aborted";
    QTest::newRow("still missing")
        << "missing"
        << "The Minecraft profile of this account couldn't be loaded. Please try again later.";
}

void tst_LaunchController::setsUpTheProfile()
{
    QFETCH(QString, answer);
    QFETCH(QString, expected);
    addAccount({});
    // The reply for an account that has no profile yet.
    const Answer none(404);
    const Answer created(R"({"id": "0123456789abcdef0123456789abcdef", "name": "Steve"})");
    // Here the first request already finds the profile, so no dialog may appear. In the other rows
    // the first reply is 404; the second brings the profile, brings another 404 for "missing", or
    // does not come at all for "abort".
    if (answer == "not asked")
        m_server->on(profilePath, created);
    else if (answer == "abort")
        m_server->answers(profilePath, {none, Answer::never()});
    else
        m_server->answers(profilePath, {none, answer == "missing" ? none : created});
    if (answer != "not asked") {
        m_player->expectDialog("Choose Minecraft name", [&](QDialog& dialog) {
            // Prepared only now, so that the abort hits the progress of the second request, after
            // the name was chosen, and not that of the first.
            if (answer == "abort")
                m_player->expect("Please wait...", "Abort");
            dialog.done(answer == "reject" ? QDialog::Rejected : QDialog::Accepted);
        });
    }
    // The profile is still absent after the dialog was accepted, which ends in an error and not in
    // the same question again.
    if (answer == "missing")
        m_player->expect("Error!", QMessageBox::Ok);
    start();
    QCOMPARE(outcome(), expected);
    QCOMPARE(m_instance->m_session ? m_instance->m_session->playerName : QString(),
             expected == "played" ? "Steve" : "");
}

void tst_LaunchController::canBeGivenUpWhileSigningIn()
{
    const auto account = addAccount("Steve", AccountState::Unchecked);
    m_server->on(SignInServer::tokenPath, Answer::never());
    m_player->expect("Please wait...", "Abort");
    start();
    QCOMPARE(outcome(), "aborted");
    // This launch began the sign-in itself, so giving up also stops it.
    QVERIFY(!account->isActive());

    m_accounts->fillQueue(); // renews the account in the background, which continues without the launch
    m_player->expect("Please wait...", "Abort");
    start();
    QCOMPARE(outcome(), "aborted");
    // This time the queue began the sign-in and the launch merely waited for it, so it goes on.
    QVERIFY(account->isActive());
}

void tst_LaunchController::canBeGivenUpWhileTheKeyStoreIsLocked()
{
    addAccount("Steve", AccountState::Unchecked);
    m_secrets->m_unavailable = true;
    // The prompt stays open without an answer, so the launch can end only through the abort.
    m_secrets->m_playerAnswers = false;
    m_player->expect("Please wait...", "Abort");
    start();
    QCOMPARE(outcome(), "aborted");
    QCOMPARE(m_secrets->m_prompts, 1);
}

// Two launches wait for one sign-in of the same account. When one gives up, the other must still
// get its token.
void tst_LaunchController::sharesASignInWithAnotherLaunch()
{
    addAccount("Steve", AccountState::Unchecked);
    m_server->holdBack(SignInServer::tokenPath);
    // Runs while the first launch waits, and starts the second one from inside that wait.
    m_player->expectDialog("Please wait...", [this](QDialog&) {
        WatchedInstance instance(m_services->settings());
        LaunchController other({&instance});
        m_player->expect("Please wait...", "Abort");
        // Returns once its own progress dialog has been aborted, so the result can be checked at
        // once.
        other.start();
        QVERIFY(other.wasAborted());
        // The reply is let go only after the second launch has ended, which shows that its abort
        // did not cancel the request.
        m_server->release();
    });
    start();
    QCOMPARE(outcome(), "played");
    QCOMPARE(m_instance->m_session->accessToken, "game-secret");
    // A second hit would mean that the launches had signed in separately.
    QCOMPARE(m_server->hits(SignInServer::tokenPath), 1);
}

/// The installation of another instance may be waiting for an event loop that this launch would block.
void tst_LaunchController::keepsNobodyWaitingForItsDownloads()
{
    addAccount("Steve");
    start();
    // Has no script, so it runs until it is aborted.
    ScriptedTask download;
    download.start();
    m_player->expect("Please wait...", "Abort");
    emit m_instance->getLaunchTask()->requestProgress(&download);
    // The signal has to return while the download is still running. A dialog that blocked here
    // would have been answered already, and the download would be over.
    QVERIFY(download.isRunning());
    QTRY_VERIFY(download.wasAborted());
    // The dialog has to disappear together with the download it showed.
    QTRY_VERIFY(QApplication::topLevelWidgets().isEmpty());
    QCOMPARE(outcome(), "played");
}

void tst_LaunchController::waitsForTheProfiler()
{
    const auto factory = std::make_shared<TestProfilerFactory>();
    m_profiler = factory;
    addAccount("Steve");
    start();
    QTRY_VERIFY(factory->m_profiler);
    // The game step is ready, but must not proceed before the profiler is.
    QVERIFY(!m_instance->m_game->m_isPlaying);
    m_player->expect("Waiting.", "Launch");
    emit factory->m_profiler->readyToLaunch("Port 1");
    // The question is answered within the emit above, so its text and the running game can be
    // checked right after it.
    QVERIFY(m_player->texts().constLast().endsWith("running now.\n\nPort 1"));
    QVERIFY(m_instance->m_game->m_isPlaying);
    // Once the game plays, a crash of the profiler no longer changes the result.
    emit factory->m_profiler->abortLaunch("It crashed");
    QCOMPARE(outcome(), "played");
}

void tst_LaunchController::failsWithoutTheProfiler_data()
{
    QTest::addColumn<QString>("problem");
    // Whether the profiler crashes while the question "Waiting." is open, and not before it.
    QTest::addColumn<bool>("isWaiting");
    QTest::addColumn<QString>("text");
    QTest::newRow("not set up") << "No path" << false << "Profiler check for Prof failed: No path";
    QTest::newRow("does not start") << "" << false << "Couldn't start the profiler: No";
    QTest::newRow("crashes before the game") << "" << true << "Couldn't start the profiler: No";
}

void tst_LaunchController::failsWithoutTheProfiler()
{
    QFETCH(QString, problem);
    QFETCH(bool, isWaiting);
    QFETCH(QString, text);
    const auto factory = std::make_shared<TestProfilerFactory>();
    factory->m_error = problem;
    m_profiler = factory;
    addAccount("Steve");
    // A failed check and a profiler that gives up use different titles, "Error!" and "Error".
    m_player->expect(problem.isEmpty() ? "Error" : "Error!", QMessageBox::Ok);
    start();
    // If the check fails, no profiler is created and there is nothing to wait for.
    if (problem.isEmpty()) {
        QTRY_VERIFY(factory->m_profiler);
        if (isWaiting) {
            // The crash arrives from inside the question, which has to end without starting the
            // game.
            m_player->expectDialog("Waiting.", [&](QDialog&) { emit factory->m_profiler->abortLaunch("No"); });
            emit factory->m_profiler->readyToLaunch({});
        } else {
            emit factory->m_profiler->abortLaunch("No");
        }
    }
    QCOMPARE(outcome(), "Profiler startup failed!");
    QCOMPARE(m_player->texts().constLast(), text);
    // The launch task already exists at this point and has to be stopped too, or the instance
    // would count as running.
    QVERIFY(!m_instance->isRunning());
}

void tst_LaunchController::asksBeforeItKills()
{
    // Leads to the window shown at the end, since killing the game counts as a failure.
    m_services->settings()->set("ShowConsoleOnError", true);
    addAccount("Steve");
    start();
    QTRY_VERIFY(m_instance->m_game && m_instance->m_game->m_isPlaying);
    m_player->expect("Kill Minecraft?", QMessageBox::No);
    // The player refuses, so abort() reports false and the game goes on.
    QVERIFY(!m_controller->abort());
    QVERIFY(m_controller->isRunning());
    m_player->expect("Kill Minecraft?", QMessageBox::Yes);
    QVERIFY(m_controller->abort());
    // The reason comes from the game step, whose abort() fails with this text, and not from the
    // controller.
    QCOMPARE(m_controller->failReason(), "Game crashed.");
    QCOMPARE(m_services->m_instanceWindowsShown.size(), 1);
    QCOMPARE(m_services->m_instanceWindowsShown.constFirst().second, "console");
}

void tst_LaunchController::refusesWhatCannotStart()
{
    // Bypasses start(), which would fill in an instance.
    m_controller = std::make_unique<LaunchController>(LaunchRequest());
    m_controller->start();
    QCOMPARE(outcome(), "No instance specified!");
    // A memory limit among the arguments is refused. No account exists here, so this has to be
    // noticed before anybody is asked who plays.
    m_instance->settings()->set("JvmArgs", "-Xmx1G");
    m_player->expect("JVM arguments warning", QMessageBox::Ok);
    start();
    QCOMPARE(outcome(), "Invalid Java arguments specified. Please fix this first.");
}

void tst_LaunchController::endsWhenTheInstanceVanishes()
{
    addAccount("Steve");
    start();
    QTRY_VERIFY(m_instance->m_game && m_instance->m_game->m_isPlaying);
    // Deletes the instance in the middle of the game, together with the launch it holds. The
    // controller has to end by itself.
    m_instance.reset();
    QCOMPARE(outcome(), "The instance has been removed.");

    // The instance is deleted during a question.
    m_instance = std::make_unique<WatchedInstance>(m_services->settings());
    // The instance goes while the controller waits for the answer. "OK" is still pressed, so the
    // controller has to check for the instance before it uses the name.
    m_player->expectDialog("Player name", [this](QDialog& dialog) {
        m_instance.reset();
        findButton(dialog, "OK")->click();
    });
    start({.mode = LaunchMode::Offline});
    QCOMPARE(outcome(), "The instance has been removed.");
}

void tst_LaunchController::endsWhenTheWindowOfAQuestionVanishes()
{
    addAccount("Steve");
    m_window = new QWidget;
    // The dialog is a child of this window and is deleted with it while the controller waits. That
    // counts as giving up, not as a failure.
    m_player->expectDialog("Player name", [this](QDialog&) { delete m_window; });
    start({.mode = LaunchMode::Offline});
    QCOMPARE(outcome(), "aborted");
}

QTEST_MAIN(tst_LaunchController)
#include "tst_LaunchController.moc"
