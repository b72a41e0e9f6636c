// SPDX-License-Identifier: GPL-3.0-or-later
#include "HomeStates.h"
#include "LinkedPlayer.h"
#include "kit/Widgets.h"
#include "ui/common/VisibilityTimer.h"
#include "ui/community/HomeView.h"
#include "ui/community/TarnwickHome.h"

#include <QClipboard>
#include <QComboBox>
#include <QLabel>
#include <QMenu>
#include <QProgressBar>
#include <QPushButton>
#include <QSignalSpy>
#include <QTest>
#include <QTimer>

namespace {

/// The signals that the home emits during the action, each as "signal argument".
template <class Action>
QStringList signalsOf(const TarnwickHome& home, Action action)
{
    // A spy cannot be copied or moved, so the vector holds pointers to spies.
    std::vector<std::unique_ptr<QSignalSpy>> spies;
    const QMetaObject& type = TarnwickHome::staticMetaObject;
    // Starting at methodOffset() leaves out the methods inherited from the base classes, so a
    // signal of QWidget or QObject never shows up in a result.
    for (int i = type.methodOffset(); i < type.methodCount(); ++i)
        spies.push_back(std::make_unique<QSignalSpy>(&home, type.method(i)));
    // Only what is emitted before the action returns is counted. A signal that needs the event
    // loop would be missed, because the spies are read right afterwards.
    action();
    QStringList result;
    // The result follows the order in which the class declares its signals, not the order of
    // emission. Only the first argument is kept: playRequested(bool) with false becomes
    // "playRequested false", while a signal without arguments gives an empty value and trimmed()
    // removes the space left behind.
    for (const auto& spy : spies) {
        const QString name = spy->signal().split('(').first();
        for (const QVariantList& arguments : *spy)
            result += (name + ' ' + arguments.value(0).toString()).trimmed();
    }
    return result;
}

void click(const TarnwickHome& home, const QString& button)
{
    // QPushButton::click() does nothing on a disabled button, so an empty list of signals can also
    // mean that the home has disabled it.
    findOne<QPushButton>(home, button)->click();
}

QString textOf(const TarnwickHome& home, const QString& widget)
{
    // Reading the property instead of calling text() lets one helper serve labels and buttons
    // alike. A widget without such a property gives an empty string.
    return findOne<QWidget>(home, widget)->property("text").toString();
}

// Common starting point in which each step is done. It does not touch the busy game or the play
// mode, so a caller that has changed those must set them back itself.
void tellAllIsReady(TarnwickHome& home)
{
    home.setState(true, true, false);
    home.setMicrosoftSignInState(TarnwickHome::Official, true, "Steve", {});
    home.setPackState(true, false, "1", "Pack 1", -1, {});
    home.setDiscordState(true, false, profileWith("granted"), {});
}

} // namespace

using Preparation = std::function<void(TarnwickHome&)>;
// QTest keeps the values of its columns in QVariant, which needs this type to be registered. The
// macro has to stand outside any namespace, and so does the alias.
Q_DECLARE_METATYPE(Preparation)

class tst_TarnwickHome : public QObject
{
    Q_OBJECT

private slots:
    // QTest calls this before each test and each data row, so no session or count of requests is
    // carried over to the next one.
    void init() { m_player = std::make_unique<LinkedPlayer>(); }
    void cleanup() { m_player.reset(); }

    // A row names a button, the signals that one click on it must cause, and how the home is
    // prepared. Without a preparation the home stays as it was constructed. An empty list means
    // that the click must have no effect.
    void eachButtonAsksForSomething_data()
    {
        QTest::addColumn<Preparation>("prepare");
        QTest::addColumn<QString>("button");
        QTest::addColumn<QStringList>("requests");
        // The row's name is built from the button and its requests, as in "play: playRequested
        // false". The values must be streamed in the order in which the columns were added.
        const auto row = [](
                             const char* button, const QStringList& requests,
                             const Preparation& prepare = [](auto&) {}) {
            QTest::addRow("%s: %s", button, qPrintable(requests.join(", "))) << prepare << button << requests;
        };
        const QString application = "linkRequested https://tarnwick.test/candidature";
        // These preparations differ in few flags, so that a changed result can be traced to one of
        // them. For Discord, (false, false) makes the click ask for a connection, (false, true)
        // turns the same button into one that disconnects, and (true, false) without a profile
        // makes "startSetup" ask for a refresh.
        const Preparation canSignIn = [](auto& home) { home.setState(false, true, false); };
        const Preparation live = [](auto& home) { home.setDiscordState(false, false, {}, {}); };
        const Preparation linking = [](auto& home) { home.setDiscordState(false, true, {}, {}); };
        const Preparation offline = [](auto& home) { home.setDiscordState(true, false, {}, {}); };
        // The game becomes busy after all is ready, so "microsoft", "install" and "play" are
        // silent because of the game alone: the same buttons emit a request with tellAllIsReady.
        const Preparation inGame = [](auto& home) {
            tellAllIsReady(home);
            home.setGameBusy(true);
        };

        row("discord", {application});
        row("discord", {"discordRequested"}, live);
        row("discordSessionConnect", {"discordRequested"}, live);
        row("discordSessionConnect", {"discordDisconnectRequested"}, linking);
        row("discordSessionConnect", {"discordDisconnectRequested"}, tellAllIsReady);
        row("discordSessionRefresh", {"discordRefreshRequested"}, tellAllIsReady);
        row("discordSessionRefresh", {}, linking);
        row("microsoft", {});
        row("microsoft", {"accountsRequested"}, canSignIn);
        row("microsoft", {"microsoftSignInRequested"}, tellAllIsReady);
        row("microsoft", {}, inGame);
        row("access", {application}, tellAllIsReady);
        row("codeToggle", {application}, tellAllIsReady);
        row("readyCodeToggle", {application}, tellAllIsReady);
        row("install", {"installRequested"}, tellAllIsReady);
        row("install", {}, inGame);
        row("play", {"playRequested false"}, tellAllIsReady);
        // The argument of playRequested follows the mode set by setJoinOnPlay; the row before this
        // one has the same state without it, and expects false.
        row("play", {"playRequested true"}, [](auto& home) {
            tellAllIsReady(home);
            home.setJoinOnPlay(true);
        });
        row("play", {}, inGame);
        row("startSetup", {"instanceToolRequested setup"});
        row("startSetup", {"discordRefreshRequested"}, offline);
        row("setupToggle", {"accountsRequested"});
        row("mods", {"instanceToolRequested mods"});
        row("shaders", {"instanceToolRequested shaderpacks"});
        row("instanceSettings", {"instanceToolRequested settings"});
        row("news", {"instanceToolRequested news"});
        row("help", {"instanceToolRequested wiki"});
        row("site", {"linkRequested https://tarnwick.test/"});
        row("settings", {"settingsRequested"});
        row("advanced", {"advancedRequested"});
    }

    void eachButtonAsksForSomething()
    {
        QFETCH(Preparation, prepare);
        QFETCH(QString, button);
        TarnwickHome home;
        prepare(home);
        // The spies exist only during the click, so signals caused by the preparation are not
        // counted.
        const QStringList requests = signalsOf(home, [&] { click(home, button); });
        QTEST(requests, "requests");
    }

    void theMenuChoosesWhatPlayDoes()
    {
        TarnwickHome home;
        tellAllIsReady(home);
        // The actions are found by object name and triggered directly, so the menu never has to be
        // opened.
        const auto choose = [&home](const char* action) {
            return signalsOf(home, [&] { home.findChild<QAction*>(action)->trigger(); });
        };
        QCOMPARE(choose("playJoin"), QStringList("playModeChanged true"));
        QCOMPARE(textOf(home, "play"), "Join Tarnwick");
        QCOMPARE(choose("playSolo"), QStringList("playModeChanged false"));
        QCOMPARE(choose("playSolo"), QStringList("playModeChanged false")); // although this mode is already selected
        // Triggering a checkable action can toggle it, so choosing the same mode twice must not
        // leave it unchecked.
        QVERIFY(home.findChild<QAction*>("playSolo")->isChecked());
    }

    void tellsOnceWhenAllStepsAreDone()
    {
        TarnwickHome home(nullptr, TarnwickHome::MainHome);
        // This is set before the text is remembered, so that "before" is what the home shows just
        // ahead of the steps being completed.
        home.setState(true, true, false);
        const QString before = textOf(home, "detail1");
        QStringList news;
        connect(&home, &TarnwickHome::setupCompletionChanged, this, [&](bool isComplete) {
            // Both values are printed as numbers. "1 1" means that the signal's argument and
            // isSetupComplete() already agree while the handler runs, although the widgets still
            // show the old text.
            news += QString("%1 %2").arg(isComplete).arg(home.isSetupComplete());
            QCOMPARE(textOf(home, "detail1"), before); // emitted before the widgets are updated
        });
        tellAllIsReady(home);
        // A change after completion must not announce it again, hence the list with a single
        // entry.
        home.setGameBusy(true);
        QCOMPARE(news, QStringList("1 1"));
    }

    void countsOnlyWhatCanBe()
    {
        TarnwickHome home;
        tellAllIsReady(home);
        QVERIFY(home.canPlayMinecraft());
        QVERIFY(home.communityUnlocked());
        // The flag and the name are the same as in tellAllIsReady, so the kind of sign-in alone
        // takes the right to play away.
        home.setMicrosoftSignInState(TarnwickHome::Unavailable, true, "Steve", {});
        QVERIFY(!home.canPlayMinecraft());
        home.setDiscordState(true, false, {{"access", QJsonObject{{"status", "granted"}}}}, {}); // no player is named
        QVERIFY(!home.communityUnlocked());
    }

    void showsThePackOnItsWay()
    {
        TarnwickHome home;
        const auto* bar = home.findChild<QProgressBar*>();
        home.setPackState(false, true, "1", "Looking", -1, {});
        // The home is never shown in this test, so isVisible() would be false throughout.
        // isVisibleTo() tells whether the bar would appear if its home did.
        QVERIFY(bar->isVisibleTo(&home));
        QCOMPARE(bar->maximum(), 0); // shows that the launcher is busy
        // A progress of 40 gives the bar a real range again, whereas -1 above left it with a
        // maximum of 0.
        home.setPackState(false, true, "1", "Downloading", 40, {});
        QCOMPARE(bar->text(), "40%");
        home.setPackState(true, false, "1", "Ready", -1, {});
        QVERIFY(!bar->isVisibleTo(&home));
    }

    void leavesOutWhatItsHostShows()
    {
        TarnwickHome home(nullptr, TarnwickHome::MainHome);
        // Returns the names in the order of this list, so the expected lists below must keep that
        // order too.
        const auto shown = [&home] {
            QStringList result;
            for (const char* name : {"header", "heading", "feedback", "tools", "site", "play"}) {
                if (home.findChild<QWidget*>(name)->isVisibleTo(&home))
                    result += name;
            }
            return result;
        };
        QCOMPARE(shown(), QStringList({"header", "heading", "tools", "site", "play"}));
        // The host now provides the title and the tools. Together the two calls must hide
        // "header", "heading", "tools" and "site", but leave "play".
        home.setEmbedded(true);
        home.useWorkspaceTitle();
        home.showFeedback("Welcome");
        QCOMPARE(shown(), QStringList({"feedback", "play"}));
        // An empty text takes the feedback away again instead of leaving a blank label.
        home.showFeedback({});
        QCOMPARE(shown(), QStringList("play"));
    }

    void drawsEverythingThatIsShown()
    {
        for (const auto view : {TarnwickHome::Standalone, TarnwickHome::MainHome, TarnwickHome::Setup}) {
            TarnwickHome home(nullptr, view);
            // Looks for QObject rather than QWidget, so that an item which is an action and not a
            // widget is found as well.
            for (const auto& [name, item] : HomeView(readyToPlay(), false).items)
                QVERIFY2(home.findChild<QObject*>(name), qPrintable(name));
            // The same home goes through both states in this order, so the second pass also checks
            // the change from the untouched state to the ready one.
            for (const Preparation& prepare : {Preparation([](auto&) {}), Preparation(tellAllIsReady)}) {
                prepare(home);
                // The pattern takes names of at least one character without an underscore. That
                // leaves out unnamed widgets and inner ones of Qt such as
                // "qt_scrollarea_viewport", whose texts are not the home's concern.
                for (const QWidget* widget : home.findChildren<QWidget*>(QRegularExpression("^[^_]+$"))) {
                    const bool hasText = widget->metaObject()->indexOfProperty("text") >= 0;
                    const bool isEmpty = hasText && widget->property("text").toString().isEmpty();
                    // The widget "wordmark" is the one exception that may be shown without a text.
                    const bool isShown = widget->isVisibleTo(&home) && widget->objectName() != "wordmark";
                    QVERIFY2(!isEmpty || !isShown, qPrintable(widget->objectName()));
                }
            }
        }
    }

    void followsThePlayersLink()
    {
        TarnwickHome home(nullptr, TarnwickHome::MainHome);
        home.setDiscordSession(&m_player->m_session);
        QVERIFY(!home.communityUnlocked());
        m_player->signIn();
        // The sign-in is answered through the event loop, so the test has to wait here and for the
        // feeds below.
        QTRY_VERIFY(home.communityUnlocked());
        QVERIFY(home.findChild<QWidget*>("communityHome")->isVisibleTo(&home));
        for (const char* feed : {"bulletin&lang=fr", "article&lang=fr&sort=recent", "notice&lang=fr"})
            QTRY_VERIFY(m_player->m_site.hits(LinkedPlayer::path("feed?kind=") + feed) > 0);

        // The third argument switches the language. Going to English and straight back to French
        // must not be lost because a load is still running: one French request came from the first
        // load, and the second hit counted below proves the new one.
        home.setState(false, true, false);
        home.setState(false, true, true); // while the English posts are being loaded
        QTRY_COMPARE(m_player->m_site.hits(LinkedPlayer::path("feed?kind=notice&lang=fr")), 2);
    }

    void readingTheProfileAgainLocksNothing()
    {
        TarnwickHome home;
        // The ready state is set by hand before the session is attached, since the session only
        // covers the Discord side of what a launch needs.
        tellAllIsReady(home);
        home.setJoinOnPlay(true);
        home.setDiscordSession(&m_player->m_session);
        m_player->signIn();
        QTRY_VERIFY(home.canLaunchGame());
        // The checks that follow do not wait, so that no answer can arrive in between and they see
        // the home while the session is still busy.
        m_player->m_session.refresh(); // called every minute
        QVERIFY(m_player->m_session.busy());
        QVERIFY(home.canLaunchGame());
        QVERIFY(home.findChild<QPushButton*>("discordSessionRefresh")->isEnabled());
    }

    void theConnectionButtonPressesTheNextOne()
    {
        TarnwickHome home(nullptr, TarnwickHome::MainHome);
        home.setState(true, true, false);
        // The button leaves the home's tree of children and is deleted on its own below, so a
        // QPointer is used, which becomes null at that point.
        QPointer<QPushButton> button = home.createConnectionButton();
        QWidget window; // the button belongs to another window
        button->setParent(&window);
        const auto requests = [&] { return signalsOf(home, [&] { button->click(); }); };
        home.setDiscordState(false, false, {}, {});
        // Sends a click, then a double click with its release, as an impatient player would. The
        // two together must cause a single request.
        const auto clickTwice = [&] {
            QTest::mouseClick(button, Qt::LeftButton);
            QTest::mouseDClick(button, Qt::LeftButton);
            QTest::mouseRelease(button, Qt::LeftButton);
        };
        QCOMPARE(signalsOf(home, clickTwice), QStringList("discordRequested"));
        home.setDiscordState(false, true, {}, {});
        QCOMPARE(requests(), QStringList("discordDisconnectRequested"));
        home.setDiscordState(true, false, profileWith("granted"), {});
        // Discord is linked now, so the button moves on to the next step that is not done, which
        // is Microsoft.
        home.setMicrosoftSignInState(TarnwickHome::Official, false, {}, {});
        QCOMPARE(requests(), QStringList("microsoftSignInRequested"));
        home.setGameBusy(true);
        QVERIFY(!button->isEnabled());
        QVERIFY(!button->menu());

        tellAllIsReady(home);
        // tellAllIsReady leaves the game busy, so this is needed before the button gets its menu.
        home.setGameBusy(false);
        QVERIFY(button->menu());
        QStringList offers;
        // actions() returns a copy of the list, so triggering an action cannot disturb the loop.
        // Each visible entry is recorded with the request it causes.
        for (QAction* action : button->actions()) {
            if (action->isVisible() && !action->isSeparator())
                offers += action->text() + ": " + signalsOf(home, [&] { action->trigger(); }).join(' ');
        }
        QCOMPARE(offers,
                 QStringList({"Refresh my access: discordRefreshRequested",
                              "Open my Tarnwick profile: linkRequested https://tarnwick.test/candidature",
                              "Change Microsoft account: microsoftSignInRequested",
                              "Disconnect Discord: discordDisconnectRequested", "Update the pack: installRequested"}));

        window.show();
        auto* textTimer = button->findChild<QTimer*>();
        // The real interval is checked first and then set to 0, so that the test need not wait
        // four seconds for the next text.
        QCOMPARE(textTimer->interval(), 4000);
        QCOMPARE(button->text(), "All set?");
        textTimer->setInterval(0);
        QTRY_COMPARE(button->text(), "You're connected!");

        home.setMicrosoftSignInState(TarnwickHome::Official, false, {}, {});
        QVERIFY(!home.canPlayMinecraft());
        // The home must notice that its button is gone, because the calls below update it again.
        delete button;
        tellAllIsReady(home);
        home.setDiscordState(false, false, {}, {});
        QVERIFY(home.canPlayMinecraft()); // without the button, linking Discord is not required
    }

    void showsTheTimeToWhoLooks()
    {
        TarnwickHome home(nullptr, TarnwickHome::MainHome);
        auto* const time = findOne<QLabel>(home, "subtitle");
        // The inner timer is shortened before the home is shown, so the first tick comes at once.
        findOne<QTimer>(*findOne<VisibilityTimer>(home))->setInterval(0);
        home.show();
        // Clearing the label after show() makes sure that the text found below was written by a
        // later tick, not on showing.
        time->clear();
        QTRY_VERIFY(!time->text().isEmpty());
    }

    void theDemoLeadsThroughAllSteps()
    {
        TarnwickHome home;
        home.setState(false, false, false);
        home.setLocalMode(true, {});
        QJsonObject state;
        // Keeps the latest state that the home hands out, which is all that the second home below
        // is given to go on.
        connect(&home, &TarnwickHome::localStateChanged, this, [&](const auto& changed) { state = changed; });
        click(home, "discord");
        click(home, "microsoft");
        click(home, "access");
        QCOMPARE(state["access"], 1);
        // The first click has brought "access" to 1; a second one must not advance it or emit
        // anything.
        QCOMPARE(signalsOf(home, [&] { click(home, "access"); }), QStringList());
        click(home, "sponsor");
        QCOMPARE(home.activeStep(), 5);
        // The step can also go back: the sponsor led to step 5, and choosing the code returns to
        // step 4.
        click(home, "codeToggle");
        QCOMPARE(home.activeStep(), 4);
        click(home, "copyCode");
        QCOMPARE(QGuiApplication::clipboard()->text(), "PLAYTEST-CODE1");

        auto* installation = home.findChild<QTimer*>("installation");
        // The demo's installation advances with this timer. Its normal pace is checked, then
        // removed, before the installation starts.
        QCOMPARE(installation->interval(), 150);
        installation->setInterval(0);
        click(home, "install");
        QVERIFY(home.findChild<QProgressBar*>()->isVisibleTo(&home));
        QTRY_VERIFY(home.isSetupComplete());
        QVERIFY(!installation->isActive());
        // In local mode the button emits localPlayRequested and not playRequested, so no real game
        // is asked for.
        QCOMPARE(signalsOf(home, [&] { click(home, "play"); }), QStringList("localPlayRequested"));

        TarnwickHome next; // as after a restart
        next.setLocalMode(true, state);
        QVERIFY(next.communityUnlocked());
    }

    void theDemoTakesOnlyStatesThatCanBe()
    {
        const QJsonObject done{{"version", 1}, {"discord", true}, {"microsoft", true}, {"access", 3}};
        // The state is taken by value, so each case differs from "done" in exactly one key.
        const auto stepAt = [](QJsonObject state, const QString& key, const QJsonValue& value) {
            state[key] = value;
            TarnwickHome home;
            home.setLocalMode(true, state);
            return home.activeStep();
        };
        // This case shows that "done" itself is accepted up to the last step; the others then fall
        // back because of their one change.
        QCOMPARE(stepAt(done, "installed", false), 5);
        // An unknown version discards the whole state, so the demo begins at step 1 in spite of
        // the other keys.
        QCOMPARE(stepAt(done, "version", 2), 1);
        QCOMPARE(stepAt(done, "microsoft", false), 2);
        // A value out of range only undoes its own step: Discord and Microsoft still count, which
        // leaves step 3.
        QCOMPARE(stepAt(done, "access", 6), 3);
    }

    void scenariosJumpToAPoint()
    {
        TarnwickHome home;
        home.setState(false, false, false);
        home.setLocalMode(true, {});
        auto* scenarios = home.findChild<QComboBox*>("scenarios");
        const auto choose = [&](const char* name) {
            // Entries are found by their data and not by the text shown. The result is the number
            // of signals that the choice caused.
            return signalsOf(home, [&] { scenarios->setCurrentIndex(scenarios->findData(name)); }).size();
        };
        QCOMPARE(choose("ready"), 2); // one signal says that all steps are complete
        QVERIFY(home.isSetupComplete());
        choose("accepted"); // does not change the installation
        QVERIFY(home.isSetupComplete());
        // After the reset nothing is installed, so the same scenario that kept the setup complete
        // above now leaves it incomplete.
        click(home, "resetPreview");
        QCOMPARE(home.activeStep(), 1);
        choose("accepted");
        QVERIFY(!home.isSetupComplete());
        QCOMPARE(choose(""), 0);
    }

private:
    std::unique_ptr<LinkedPlayer> m_player;
};

QTEST_MAIN(tst_TarnwickHome)
#include "tst_TarnwickHome.moc"
