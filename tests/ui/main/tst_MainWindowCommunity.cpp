// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/MainWindow.h"

#include "MainWindowServices.h"
#include "appearance/TranslationsModel.h"
#include "core/BuildConfig.h"
#include "core/Json.h"
#include "kit/CommunitySite.h"
#include "kit/HttpServer.h"
#include "kit/MemorySecretStore.h"
#include "kit/Widgets.h"
#include "launch/MinecraftTarget.h"
#include "ui/common/VisibilityTimer.h"
#include "ui/common/VisibilityWatcher.h"
#include "ui/community/HomeStates.h"
#include "ui/community/TarnwickHome.h"
#include "ui/community/TarnwickWorkspace.h"
#include "ui/instance/InstanceWindow.h"
#include "ui/main/InstanceBrowser.h"

#include <QAction>
#include <QCryptographicHash>
#include <QLabel>
#include <QLineEdit>
#include <QMenuBar>
#include <QPushButton>
#include <QScopeGuard>
#include <QSignalSpy>
#include <QStatusBar>
#include <QTest>
#include <QTextEdit>
#include <QThreadPool>
#include <QToolBar>

using namespace std::chrono_literals;

namespace {

/// A page with a field for one setting. Rejects only the text "bad".
class FieldPage : public QLineEdit, public BasePage
{
    Q_OBJECT

public:
    // The id becomes the object name, so a test can find the page with
    // find<FieldPage>("java-settings"). The setting is read once, here: a value that is set later
    // shows up only in a page that is built anew.
    FieldPage(const QString& id, const QString& setting) : m_setting(setting)
    {
        setObjectName(id);
        setText(AppServices::instance()->settings()->get(setting).toString());
    }

    QString id() const override { return objectName(); }
    QString displayName() const override { return id(); }
    QIcon icon() const override { return {}; }
    // Returns false before anything is written, so a refused text leaves the setting at its old
    // value.
    bool apply() override
    {
        if (text() == "bad")
            return false;
        AppServices::instance()->settings()->set(m_setting, text());
        return true;
    }

private:
    const QString m_setting;
};

// Gives the main window two small settings pages in place of real ones and lets a test decide
// whether a launch succeeds.
class CommunityServices : public MainWindowServices
{
public:
    QList<BasePage*> createTarnwickSettingsPages() const override
    {
        // Tests that open the settings with an empty page id expect "java-settings" in front.
        return {new FieldPage("java-settings", "JvmArgs"), new FieldPage("accounts", "Env")};
    }
    bool launch(const LaunchRequest& request) override
    {
        // Runs before the result is chosen, so a refused launch is recorded too. The row "when the
        // launch is refused" in plays_data() expects one server for this reason.
        MainWindowServices::launch(request);
        return m_canLaunch;
    }

    bool m_canLaunch = true;
};

} // namespace

/// Tests the main window of a launcher that has a community site.
class tst_MainWindowCommunity : public QObject
{
    Q_OBJECT

    std::optional<HttpServer> m_internet;
    // Declared after m_internet, to which its network points, and before m_window, which uses the
    // services. Members are destroyed in reverse order, so whatever is used outlives its user.
    std::optional<CommunityServices> m_services;
    std::unique_ptr<MainWindow> m_window;

    // Builds a window as at a start of the launcher, with the community's home in front. A test
    // may call it again to simulate a restart: the settings stay, while the new window replaces
    // the old one. Whatever the window should find at its start, such as secrets or translations,
    // has to be set before.
    void open()
    {
        m_window = std::make_unique<MainWindow>();
        // m_window owns the window. If close() deleted it as well, the next open() or cleanup()
        // would delete it a second time.
        m_window->setAttribute(Qt::WA_DeleteOnClose, false);
        // The state is stored as Base64 text. If it is empty, restoreState() changes nothing and
        // the bars keep their defaults.
        m_window->restoreState(QByteArray::fromBase64(get("MainWindowState").toByteArray()));
        m_window->updateMainToolBar();
        m_window->showTarnwickHome();
        m_window->show();
        // The key clicks in the tests trigger shortcuts, which need an active window.
        QVERIFY(QTest::qWaitForWindowActive(m_window.get()));
    }

    // Without a name, the type alone decides, as in find<TarnwickHome>().
    template <typename T = QAction>
    T* find(const QString& name = {}) const
    {
        return findOne<T>(*m_window, name);
    }
    bool isShown(const QString& name) const { return find<QWidget>(name)->isVisible(); }
    // The names come in the order of this list, wherever the bars are placed, so tests can compare
    // the result with a fixed list.
    QStringList shownBars() const
    {
        QStringList shown;
        for (const char* name : {"menuBar", "mainToolBar", "instanceToolBar", "newsToolBar", "statusBar"}) {
            if (isShown(name))
                shown += name;
        }
        return shown;
    }
    /// The visible page of the community; empty while the instances are in front.
    QString shownPage() const
    {
        // The window can hold several workspaces, for example one for the home and one for the
        // settings. The visible one tells what the player sees.
        for (const auto* workspace : m_window->findChildren<TarnwickWorkspace*>()) {
            if (workspace->isVisible())
                return workspace->selectedPage()->id();
        }
        return {};
    }
    /// The button that leaves the settings.
    QPushButton* wayOut() const
    {
        // More than one workspace may have a button with this name, so the visible one is taken.
        // The result is null if none is visible; the tests call this while the settings are in
        // front.
        const auto buttons = m_window->findChildren<QPushButton*>("workspaceHome");
        const auto shown = std::find_if(buttons.begin(), buttons.end(), std::mem_fn(&QWidget::isVisible));
        return shown == buttons.end() ? nullptr : *shown;
    }
    QString feedback() const { return find<QLabel>("feedback")->text(); }

    // Makes "Pack" the instance of the community. The settings and the pack's file are in place
    // before the instance is added, so that it is complete when the list announces it. Works
    // before open() as well as with an open window.
    void installPack()
    {
        set("TarnwickInstanceId", "Pack");
        set("TarnwickInstanceUuid", "");
        FS::write(m_services->path("instances/Pack/bwr-pack.json"), R"({"formatVersion": 1, "components": []})");
        m_services->addInstances({"Pack"});
    }
    /// Simulates a verified pack, with the files of its installer.
    void verifyPack()
    {
        const QString game = pack()->gameRoot() + '/';
        // "mod" is the content of mods/tarnwick.jar below, so this hash fits that file. The same
        // value also serves as the hash of the pack, which has to agree between the setting and
        // packwiz.json. Once plays() writes "other" into the file, its hash no longer fits.
        const QByteArray hash = QCryptographicHash::hash("mod", QCryptographicHash::Sha256).toHex();
        set("TarnwickPackHash", QString::fromLatin1(hash));
        FS::write(game + "packwiz-installer-bootstrap.jar", "bootstrap");
        FS::write(game + "packwiz-installer.jar", "installer");
        FS::write(game + "mods/tarnwick.jar", "mod");
        // replace() fills in both places marked %1: the hash of the pack and that of the mod.
        FS::write(game + "packwiz.json", QByteArray(R"({"packFileHash": {"type": "sha256", "value": "%1"},
            "cachedSide": "client", "cachedFiles": {"mods/tarnwick.pw.toml": {"cachedLocation": "mods/tarnwick.jar",
            "optionValue": true, "linkedFileHash": {"type": "sha256", "value": "%1"}}}})")
                                             .replace("%1", hash));
    }
    /// Signs in the player "Steve", who has access. The site spells the name "steve".
    void signIn()
    {
        set("TarnwickMicrosoftDevTest", true);
        // The account is filled in by hand, so no sign-in over the network is needed. The id has
        // 32 hexadecimal digits, the form of a UUID without dashes.
        const MinecraftAccount::Ptr account = MinecraftAccount::createBlankMSA();
        AccountData& data = *account->accountData();
        data.profile.id = QString(32, 'a');
        data.profile.name = "Steve";
        data.msaClientId = m_services->getMSAClientID();
        data.accountState = AccountState::Ready;
        m_services->accounts()->addAccount(account);
        m_services->accounts()->setDefaultAccount(account);
        // Needs an open window, since the home is looked up in it. The two spellings differ in
        // case, and plays() expects that the game can be launched all the same.
        find<TarnwickHome>()->setDiscordState(true, false, profileWith("granted", "steve"), {});
    }
    /// The key of the token for Discord.
    static QString tokenKey()
    {
        // The key contains the SHA-256 of the working folder in hexadecimal digits, so launchers
        // that run in different folders have different keys. A test stores its token under this
        // key before open().
        const QByteArray folder = QCryptographicHash::hash(QDir::currentPath().toUtf8(), QCryptographicHash::Sha256);
        return folder.toHex() + "/web";
    }
    BaseInstance* pack() const { return m_services->instances()->getInstanceById("Pack"); }

    void set(const QString& id, const QVariant& value) { m_services->settings()->set(id, value); }
    QVariant get(const QString& id) { return m_services->settings()->get(id); }

private slots:
    // Runs before each test and before each row of its data, so no settings, instances or requests
    // carry over. The language is fixed because the tests compare English texts.
    void init()
    {
        m_internet.emplace();
        m_services.emplace();
        // emplace() builds the server inside the member itself, so this address stays valid until
        // the next init().
        m_services->m_network.m_internet = &*m_internet;
        set("Language", "en");
    }
    void cleanup()
    {
        // The window uses the services and has to go first. This also runs after a test that
        // failed halfway.
        m_window.reset();
        m_services.reset();
    }

    void showsTheBarsWithTheInstances()
    {
        open();
        const QStringList barsOfCommunity = {"menuBar"};
        QCOMPARE(shownPage(), "home");
        QCOMPARE(shownBars(), barsOfCommunity);
        // Actions for instances are hidden with the instances, not merely disabled. The name is
        // the message of a failure, as the loop alone would not tell which action it was.
        for (const char* name :
             {"AddInstance", "CopyInstance", "DeleteInstance", "RenameInstance", "ChangeInstGroup", "LaunchInstance"})
            QVERIFY2(!find(QString("action") + name)->isVisible(), name);

        find("actionShowInstances")->trigger();
        QCOMPARE(shownPage(), "");
        // With the instances in front, the menu bar gives way to the four other bars.
        QCOMPARE(shownBars(), QStringList({"mainToolBar", "instanceToolBar", "newsToolBar", "statusBar"}));
        QVERIFY(find("actionAddInstance")->isEnabled());
        // Switches off two of the four bars. The rest of the test checks that this choice lasts,
        // although the community hides all of these bars in between.
        find<QToolBar>("newsToolBar")->toggleViewAction()->trigger();
        find("actionToggleStatusBar")->trigger();
        const QStringList barsOfInstances = {"mainToolBar", "instanceToolBar"};
        QCOMPARE(shownBars(), barsOfInstances);

        QTest::keyClick(m_window.get(), Qt::Key_Home, Qt::AltModifier);
        QCOMPARE(shownPage(), "home");
        // Applying the settings updates the bars, which must not bring back those of the instances
        // while the community is in front.
        emit m_services->globalSettingsApplied();
        QCOMPARE(shownBars(), barsOfCommunity);
        // The choice has to survive a restart: close() saves it, and open() restores it in a new
        // window.
        m_window->close();
        open();
        QCOMPARE(shownBars(), barsOfCommunity);
        find("actionShowInstances")->trigger();
        QCOMPARE(shownBars(), barsOfInstances);
    }

    void showsAnInstanceThatThePlayerMade()
    {
        open();
        // The home is in front after open(), so an empty page proves that the window changed to
        // the instances.
        emit find<InstanceBrowser>()->instanceCreated();
        QCOMPARE(shownPage(), "");
    }

    void offersWhatIsInFrontInItsMenus()
    {
        installPack();
        m_services->addInstances({"Other"});
        BaseInstance* const other = m_services->instances()->getInstanceById("Other");
        open();
        // Selects "Other" in the list behind the community. The menus must still mean the pack
        // until the instances are in front.
        emit m_services->instances()->instanceSelectRequest("Other");
        const auto* edit = find("actionEditInstance");
        const auto* kill = find("actionKillInstance");
        QTRY_VERIFY(edit->isEnabled());
        other->setRunning(true);
        // "Other" is running and selected, but the pack in front is not running, so there is
        // nothing to kill.
        QVERIFY(!kill->isEnabled());
        pack()->setRunning(true);
        QTest::keyClick(m_window.get(), Qt::Key_K, Qt::ControlModifier);
        QCOMPARE(m_services->m_killed, QList{pack()});
        // For the pack, editing leads to a page in this window. For "Other" below, the same action
        // opens a separate window.
        find("actionEditInstance")->trigger();
        QCOMPARE(shownPage(), "mods");

        find("actionShowInstances")->trigger();
        find("actionKillInstance")->trigger();
        // The list grows with each kill: first the pack by its shortcut, then "Other" by the same
        // action, now with the instances in front.
        QCOMPARE(m_services->m_killed, (QList{pack(), other}));
        find("actionEditInstance")->trigger();
        QCOMPARE(m_services->m_instanceWindowsShown, (QList{std::pair(other, QString())}));

        find("actionShowCommunity")->trigger();
        // Without its folder, the pack is gone when the list is loaded again, and the community
        // has no instance to edit or kill.
        QDir(m_services->path("instances/Pack")).removeRecursively();
        m_services->instances()->loadList();
        QVERIFY(!edit->isEnabled());
        QVERIFY(!kill->isEnabled());
    }

    void takesThePagesOfThePackFromTheirWindow()
    {
        installPack();
        // This window is open before the main window exists. The main window takes over its pages
        // together with the unsaved text, and the separate window goes.
        auto* window = new InstanceWindow(pack());
        window->selectPage("notes");
        window->findChild<QTextEdit*>("noteEditor")->insertPlainText("kept");
        open();
        // open() asks for the home, yet the page that was open elsewhere comes to the front,
        // possibly a little later.
        QTRY_COMPARE(shownPage(), "notes");
        QVERIFY(!InstanceWindow::find("Pack"));
        QCOMPARE(find<QTextEdit>("noteEditor")->toPlainText(), "kept");
    }

    void showsThePagesOfThePack()
    {
        open();
        // There is no pack yet, so its tools lead to a hint on the home, while the news can be
        // read without a pack.
        emit find<TarnwickHome>()->instanceToolRequested("mods");
        QCOMPARE(shownPage(), "home");
        QCOMPARE(feedback(), "Install Tarnwick Beta to open its tools. Launcher settings remain available.");
        emit find<TarnwickHome>()->instanceToolRequested("news");
        QCOMPARE(shownPage(), "news");

        installPack();
        m_services->addInstances({"Other"});
        // The community shows the pages of its own pack and refuses those of any other instance.
        QVERIFY(!m_window->showTarnwickInstance(m_services->instances()->getInstanceById("Other"), {}));
        QVERIFY(m_window->showTarnwickInstance(pack(), {}));
        // An empty page id leads to the console.
        QCOMPARE(shownPage(), "console");
        QVERIFY(m_window->showTarnwickInstance(pack(), "notes"));
        find<QTextEdit>("noteEditor")->insertPlainText("kept");
        // The typed text reaches the instance in two ways: when the instance saves itself, and
        // when the window is asked to save the pages. The second text follows at the cursor, which
        // gives "kept, too".
        pack()->saveNow();
        QCOMPARE(pack()->notes(), "kept");
        find<QTextEdit>("noteEditor")->insertPlainText(", too");
        QVERIFY(m_window->savePagesOf(pack()));
        QCOMPARE(pack()->notes(), "kept, too");
    }

    /// This also works while the settings are in front, where the player may have changed the folder of the instances.
    void letsThePagesGoWithTheirInstance_data()
    {
        QTest::addColumn<bool>("inSettings");
        QTest::addColumn<QString>("page");
        QTest::newRow("on them") << false << "home";
        QTest::newRow("in the settings") << true << "java-settings";
    }
    void letsThePagesGoWithTheirInstance()
    {
        QFETCH(bool, inSettings);
        installPack();
        open();
        m_window->showTarnwickInstance(pack(), "notes");
        // Becomes null when the editor is deleted, which tells whether the pages went.
        const QPointer notes = find<QTextEdit>("noteEditor");
        notes->insertPlainText("lost");
        if (inSettings)
            m_window->showTarnwickSettings({});
        QDir(m_services->path("instances/Pack")).removeRecursively();
        m_services->instances()->loadList();
        // Checked right after the list was loaded: the pages must not outlive their instance until
        // some later event.
        QVERIFY(!notes);
        QTEST(shownPage(), "page");

        // An instance with the same id gets new pages. The empty notes prove that the old text was
        // not written after its instance had gone.
        installPack();
        QVERIFY(m_window->showTarnwickInstance(pack(), "notes"));
        QCOMPARE(find<QTextEdit>("noteEditor")->toPlainText(), "");
    }

    void plays_data()
    {
        QTest::addColumn<bool>("join");
        QTest::addColumn<QString>("obstacle");
        QTest::addColumn<QStringList>("servers"); // one for each launch
        QTest::addColumn<QString>("page");
        QTest::addColumn<QString>("told");
        const QString server = "play.tarnwick.test";
        QTest::newRow("on the server") << true << "" << QStringList(server) << "console"
                                       << "";
        // A list with one empty address means one launch without a server. The empty list in the
        // next rows means no launch at all.
        QTest::newRow("alone") << false << "" << QStringList("") << "console"
                               << "";
        QTest::newRow("with a changed mod") << true << "mod" << QStringList() << "home"
                                            << "Managed file missing or modified: mods/tarnwick.jar";
        QTest::newRow("beside a game that began meanwhile") << true << "game" << QStringList() << "home"
                                                            << "";
        QTest::newRow("when the launch is refused") << true << "launch" << QStringList(server) << "home"
                                                    << "The game could not start. Check the game logs.";
    }
    // The obstacle arises at a different moment in each row: a refused launch is prepared and a
    // mod is changed before the request, while another game begins after it.
    void plays()
    {
        QFETCH(bool, join);
        QFETCH(QString, obstacle);
        installPack();
        verifyPack();
        open();
        signIn();
        auto* home = find<TarnwickHome>();
        QTRY_VERIFY(home->canLaunchGame());

        m_services->m_canLaunch = obstacle != "launch";
        // The files were already found to be good when canLaunchGame() became true, so this change
        // is noticed only if they are verified again for the launch.
        if (obstacle == "mod")
            FS::write(pack()->gameRoot() + "/mods/tarnwick.jar", "other");
        emit home->playRequested(join);
        QVERIFY(!home->canPlayMinecraft()); // disabled until the files have been verified
        // The request has been accepted, but its files are still being verified. The launcher has
        // to ask once more, right before the launch, whether it may go on.
        if (obstacle == "game")
            m_services->m_updatesAreAllowed = false;
        // Verification runs in the thread pool. Its result reaches this thread as an event, so the
        // events are processed after the work is done.
        QThreadPool::globalInstance()->waitForDone();
        QCoreApplication::processEvents();

        QStringList servers;
        for (const LaunchRequest& launch : std::as_const(m_services->m_launches)) {
            QCOMPARE(launch.instance, pack());
            QCOMPARE(launch.account, m_services->accounts()->defaultAccount());
            // Every launch needs a target, even without a server; its address is empty then.
            servers += launch.target->address;
        }
        QTEST(servers, "servers");
        QTEST(shownPage(), "page");
        QTEST(feedback(), "told");
    }

    /// After a start without a network, the account counts as offline.
    void renewsTheSignInOnceTheNetworkIsBack()
    {
        MemorySecretStore secrets;
        // The token is stored before open(), so the window finds the player connected to the site.
        secrets.m_items.insert(tokenKey(), CommunitySite::token);
        m_services->m_secrets = &secrets;
        open();
        signIn();
        const MinecraftAccount::Ptr account = m_services->accounts()->defaultAccount();
        // signIn() left the account ready. This puts it into the state after a start without a
        // network, where its validity is assumed, not checked.
        account->accountData()->accountState = AccountState::Offline;
        account->accountData()->validity = Validity::Assumed;
        const QSignalSpy renewal(account.get(), &MinecraftAccount::activityChanged);
        // From now on the site answers for the profile, which shows the launcher that the network
        // is back.
        m_internet->on(CommunitySite::service + "profile", Answer(Json::toText(CommunitySite::profile())));
        emit find<TarnwickHome>()->discordRefreshRequested();
        QTRY_VERIFY(!renewal.isEmpty());
        // The window uses the secrets, which end with this function, before cleanup() would
        // destroy the window.
        m_window.reset();
    }

    void asksTheSiteOnlyWhileThePlayerLooks()
    {
        const CommunitySite site(*m_internet, BuildConfig.siteBaseURL);
        MemorySecretStore secrets;
        secrets.m_items.insert(tokenKey(), CommunitySite::token);
        m_services->m_secrets = &secrets;
        open();
        const QList<QByteArray> paths = {"residents", "profile", "feed"};
        const auto hits = [&](int expected) {
            return std::all_of(paths.begin(), paths.end(), [&](const QByteArray& path) {
                // One round asks for the residents and the profile once and for the feed three
                // times. After two rounds, the counts must be exactly 2, 2 and 6.
                return m_internet->hits(CommunitySite::service + path) == expected * (path == "feed" ? 3 : 1);
            });
        };
        QTRY_VERIFY(hits(1));

        const auto timers = m_window->findChildren<VisibilityTimer*>();
        // Sets the timers inside the visibility timers, so the test need not wait for their real
        // intervals.
        const auto wait = [&timers](std::chrono::milliseconds time) {
            for (const VisibilityTimer* timer : timers)
                findOne<QTimer>(*timer)->setInterval(time);
        };
        const auto* const watcher = new VisibilityWatcher(m_window.get());
        m_window->showMinimized();
        QTRY_VERIFY(!watcher->isVisible());
        // With 1 ms, a timer that kept running behind the minimized window would ask at once, and
        // hits(1) would fail.
        wait(1ms);
        for (const VisibilityTimer* timer : timers)
            QTRY_VERIFY(!findOne<QTimer>(*timer)->isActive());
        QVERIFY(hits(1));
        // The second round has to come from the return of the window. Timers with 1 ms would add
        // further rounds, and the exact count would be missed.
        wait(1h);
        m_window->showNormal();
        QTRY_VERIFY(hits(2));
        m_window.reset();
    }

    void cancelsAnInstallationBeforeItCloses()
    {
        // No request is ever answered, so the installation stays in progress until it is
        // cancelled.
        m_internet->answerBelow("/", [](const HttpRequest&) { return Answer::never(); });
        open();
        // Starts on another page, so that the check below proves that the installation brings the
        // home to the front.
        emit find<TarnwickHome>()->instanceToolRequested("news");
        emit find<TarnwickHome>()->installRequested();
        QCOMPARE(shownPage(), "home"); // this page shows the progress
        emit find<TarnwickHome>()->instanceToolRequested("mods");
        QCOMPARE(feedback(), "Pack synchronization is in progress. Wait before editing its files.");
        find("actionShowInstances")->trigger();
        // The first attempt is refused and cancels the installation. Later attempts succeed once
        // it has ended, so the last line tries repeatedly.
        QVERIFY(!m_window->close());
        QCOMPARE(shownPage(), "home"); // this page shows the reason
        QTRY_VERIFY(m_window->close());
    }

    /// When the launcher ends, it waits for nothing.
    void canGoDuringAnUpdate()
    {
        m_internet->answerBelow("/", [](const HttpRequest&) { return Answer::never(); });
        installPack();
        open();
        QVERIFY(m_window->showTarnwickInstance(pack(), "notes"));
        emit find<TarnwickHome>()->installRequested();
        QVERIFY(pack()->isBeingUpdated());
        // Destroys the window without close(), which could refuse. The update must release the
        // pack at once, as the answer it waits for never comes.
        m_window.reset();
        QVERIFY(!pack()->isBeingUpdated());
    }

    void makesTheSettingsAnew()
    {
        open();
        QSignalSpy applied(&*m_services, &AppServices::globalSettingsApplied);
        m_window->showTarnwickSettings("accounts");
        QCOMPARE(shownPage(), "accounts");
        // Changing between two pages of the settings does not leave them: the count below is 1,
        // not 2.
        m_window->showTarnwickSettings("java-settings");
        const QPointer field = find<FieldPage>("java-settings");
        field->setText("-Xss1M");
        find("actionShowCommunity")->trigger();
        QCOMPARE(shownPage(), "home");
        QCOMPARE(get("JvmArgs"), "-Xss1M");
        QCOMPARE(applied.size(), 1);
        // The old pages are deleted later, by an event. The test does not return to the event loop
        // here, so it has that event sent at once.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        QVERIFY(!field);

        set("JvmArgs", "-Xss2M");
        m_window->showTarnwickSettings({});
        QCOMPARE(find<FieldPage>("java-settings")->text(), "-Xss2M");
        wayOut()->click();
        QCOMPARE(shownPage(), "home");
        // Leaving the settings counts as applying them even if the player changed nothing.
        QCOMPARE(applied.size(), 2);
    }

    void leadsBackFromTheSettings_data()
    {
        QTest::addColumn<QString>("page");
        QTest::addColumn<QString>("button");
        // The button says "Home" if it leads to the home, and "Back" for any other place.
        QTest::newRow("to the home") << "home"
                                     << "Home";
        QTest::newRow("to the news") << "news"
                                     << "Back";
        QTest::newRow("to a page of the pack") << "notes"
                                               << "Back";
        QTest::newRow("to the instances") << ""
                                          << "Back";
    }
    void leadsBackFromTheSettings()
    {
        QFETCH(QString, page);
        installPack();
        open();
        if (page.isEmpty())
            find("actionShowInstances")->trigger();
        else
            emit find<TarnwickHome>()->instanceToolRequested(page);
        QCOMPARE(shownPage(), page);
        m_window->showTarnwickSettings("accounts");
        // A second request while the settings are in front must not make the settings themselves
        // the place to return to.
        m_window->showTarnwickSettings("java-settings");
        QCOMPARE(shownPage(), "java-settings");
        QPushButton* button = wayOut();
        QTEST(button->text(), "button");
        button->click();
        QCOMPARE(shownPage(), page);

        emit m_services->globalSettingsApplied(); // as by a dialog with a few of the settings
        // Lets work that was put off until later run, so that a late change of the page would be
        // noticed.
        QCoreApplication::processEvents();
        QCOMPARE(shownPage(), page);
    }

    /// The language is saved only when the player leaves the settings.
    void speaksTheLanguageThatIsChosenInItsSettings()
    {
        // This file translates a single word and lacks the texts checked below. The community
        // therefore has to bring its own French texts and take just the choice of language from
        // the model.
        FS::write(m_services->path("translations/fr.po"), "msgid \"Language\"\nmsgstr \"Langue\"\n");
        FS::write(m_services->path("translations/index_v2.json"),
                  R"({"file_type": "BWR-TRANSLATION-INDEX", "version": 2, "languages": {}})");
        TranslationsModel languages(m_services->path("translations"), nullptr, {});
        m_services->m_translations = &languages;
        open();
        m_window->showTarnwickSettings({});
        QCOMPARE(find<QLabel>("residentPageTitle")->text(), "Java and memory");
        languages.selectLanguage("fr");
        QTRY_COMPARE(find<QLabel>("residentPageTitle")->text(), "Java et mémoire");
        QCOMPARE(wayOut()->text(), "Accueil");
        // The home is still in French although the choice was not saved by the test itself.
        m_window->showTarnwickHome();
        QCOMPARE(find<QLabel>("residentPageTitle")->text(), "Jouer");
        // The window must go before the translations, which are local to this function.
        m_window.reset();
    }

    /// French and English are written from left to right. The settings are in the launcher's language.
    void keepsTheDirectionOfItsTexts()
    {
        QGuiApplication::setLayoutDirection(Qt::RightToLeft);
        // The direction applies to the whole application. The guard resets it even if a check
        // returns early, so later tests are not affected.
        const auto reset = qScopeGuard([] { QGuiApplication::setLayoutDirection(Qt::LayoutDirectionAuto); });
        open();
        m_window->showTarnwickSettings("accounts");
        QCOMPARE(find<FieldPage>("accounts")->layoutDirection(), Qt::RightToLeft);
        // The community sets its own direction, while pages of the settings inherit that of the
        // application.
        QCOMPARE(find<TarnwickHome>()->layoutDirection(), Qt::LeftToRight);
    }

    void staysOnAPageThatRefuses()
    {
        open();
        m_window->showTarnwickSettings({});
        find<FieldPage>("java-settings")->setText("bad");
        for (const char* way : {"actionShowCommunity", "actionShowInstances"}) {
            find(way)->trigger();
            QCOMPARE(shownPage(), "java-settings");
        }
        // Closing the window applies the page like the other ways out, so it is refused too. With
        // a good text, close() succeeds and saves it.
        QVERIFY(!m_window->close());
        find<FieldPage>("java-settings")->setText("good");
        QVERIFY(m_window->close());
        QCOMPARE(get("JvmArgs"), "good");
    }
};

// FieldPage and the test class declare Q_OBJECT in a source file, so the code that moc generates
// for them has to be included at its end.
QTEST_MAIN(tst_MainWindowCommunity)
#include "tst_MainWindowCommunity.moc"
