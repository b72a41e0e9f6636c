// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/community/TarnwickHome.h"

#include "ui/community/TarnwickFeed.h"
#include "ui/community/TarnwickSite.h"

#include <QAction>
#include <QClipboard>
#include <QComboBox>
#include <QEvent>
#include <QGuiApplication>
#include <QPushButton>

// Connects the buttons, which it finds by object name, to signals for the host or to changes of
// the demo. `connectButtons` runs once, from the constructor and after `buildUi`, because
// `connectClick` dereferences the button without a test. The handlers look at `m_state` when a
// click arrives, so one connection serves the real service and the demo, and need not change when
// the host switches between them. `connectClick` also makes the home the event filter of the
// button, which the suppression of double clicks depends on.
template <class Action>
void TarnwickHome::connectClick(const char* button, Action action)
{
    auto* clicked = findChild<QPushButton*>(button);
    clicked->installEventFilter(this);
    connect(clicked, &QPushButton::clicked, this, action);
}

/// Ignores the second click of a double click: after the first one, the same button may cancel what it has started.
bool TarnwickHome::eventFilter(QObject*, QEvent* event)
{
    // Qt sends the second press as a double click. Without it the button is not down, so the
    // release that follows emits no `clicked`. Applies just to objects on which the home is
    // installed as a filter.
    return event->type() == QEvent::MouseButtonDblClick;
}

// Sets one field of the demo, chosen by a pointer such as `&HomeState::Demo::isLinked`, then shows
// and reports the change. The demo must exist, which callers check first.
template <class Value>
void TarnwickHome::changeDemo(Value HomeState::Demo::* member, Value value)
{
    (*m_state.demo).*member = value;
    commitLocalChange();
}

void TarnwickHome::connectButtons()
{
    connectSessionBar();
    connectSteps();

    connectClick("play", &TarnwickHome::play);
    connect(findChild<QAction*>("playSolo"), &QAction::triggered, this, [this] { choosePlayMode(false); });
    connect(findChild<QAction*>("playJoin"), &QAction::triggered, this, [this] { choosePlayMode(true); });

    // Pairs of button name and page id. They can differ: "shaders" opens "shaderpacks", and "help"
    // opens "wiki".
    const std::pair<const char*, const char*> pages[] = {{"mods", "mods"},
                                                         {"shaders", "shaderpacks"},
                                                         {"instanceSettings", "settings"},
                                                         {"news", "news"},
                                                         {"help", "wiki"}};
    for (const auto& [button, page] : pages)
        connectClick(button, [this, page = QString(page)] { emit instanceToolRequested(page); });
    connectClick("advanced", &TarnwickHome::advancedRequested);
    connectClick("settings", &TarnwickHome::settingsRequested);
    connectClick("site", [this] { emit linkRequested(TarnwickSite::url("/")); });
    // Switches between the two pages: the setup leads to "home", and the main home to "setup". The
    // standalone home has no such pages and asks for the accounts instead.
    connectClick("setupToggle", [this] {
        if (m_state.view == Standalone)
            emit accountsRequested();
        else
            emit instanceToolRequested(m_state.view == Setup ? "home" : "setup");
    });
    // One button with two uses: if the profile could not be loaded, it tries again instead of
    // opening the setup.
    connectClick("startSetup", [this] {
        if (m_state.isCommunityProfileUnavailable())
            emit discordRefreshRequested();
        else
            emit instanceToolRequested("setup");
    });
    for (TarnwickFeed* feed : findChildren<TarnwickFeed*>())
        connect(feed, &TarnwickFeed::linkRequested, this, &TarnwickHome::linkRequested);
}

void TarnwickHome::connectSessionBar()
{
    auto* scenarios = findChild<QComboBox*>("scenarios");
    connect(scenarios, &QComboBox::currentIndexChanged, this,
            [this, scenarios] { setLocalScenario(scenarios->currentData().toString()); });
    // If another scenario was chosen, the new index first triggers the handler above. The explicit
    // call is still needed, for when the index was 0 already.
    connectClick("resetPreview", [this, scenarios] {
        scenarios->setCurrentIndex(0); // otherwise choosing the same scenario again does nothing
        setLocalScenario("start");
    });
    // While a connection is being made, the same button cancels it. This is the case in which a
    // double click would undo its own first click.
    connectClick("discordSessionConnect", [this] {
        const auto& community = m_state.community;
        if (community && (community->isLinked || community->isBusy))
            emit discordDisconnectRequested();
        else
            emit discordRequested();
    });
    connectClick("discordSessionRefresh", &TarnwickHome::discordRefreshRequested);
}

void TarnwickHome::connectSteps()
{
    // State from the session wins over the demo; with neither, the website's form is the way to go
    // on.
    connectClick("discord", [this] {
        if (m_state.community)
            emit discordRequested();
        else if (m_state.demo)
            changeDemo(&HomeState::Demo::isLinked, true);
        else
            openApplicationForm();
    });
    connectClick("microsoft", &TarnwickHome::signInToMicrosoft);
    // In the demo, this leads from `None` to `Pending` and does nothing in other states. The
    // button "sponsor" sets `Granted` from any state.
    connectClick("access", [this] {
        if (!m_state.isLocalDemo())
            openApplicationForm();
        else if (m_state.demo->access == HomeState::None)
            changeDemo(&HomeState::Demo::access, HomeState::Pending);
    });
    connectClick("sponsor", [this] {
        if (m_state.isLocalDemo())
            changeDemo(&HomeState::Demo::access, HomeState::Granted);
        else
            openApplicationForm();
    });
    connectClick("codeToggle", [this] {
        if (m_state.community)
            openApplicationForm();
        else if (m_state.isAccessDone())
            toggleCode();
    });
    connectClick("readyCodeToggle", [this] {
        if (m_state.community)
            openApplicationForm();
        else
            toggleCode();
    });
    // Works only while the code is revealed, so a click cannot copy what the player does not see.
    connectClick("copyCode", [this] {
        if (!m_state.community && m_state.isAccessDone() && m_state.isCodeRevealed)
            QGuiApplication::clipboard()->setText("PLAYTEST-CODE1");
    });
    // Reuses the handler above with its conditions. `click` has no effect on a disabled button, so
    // "copyCode" must be enabled for this to work, though it may be hidden.
    connectClick("readyCodeCopy", [this] { findChild<QPushButton*>("copyCode")->click(); });
    connectClick("install", &TarnwickHome::install);
}

void TarnwickHome::signInToMicrosoft()
{
    // The order matters. A sign-in that the host offers comes first, and is ignored while the game
    // is busy instead of falling through to the demo. The general accounts page is the last
    // resort, and just for players without community state.
    if (m_state.microsoft.mode != Unavailable) {
        if (!m_state.isGameBusy)
            emit microsoftSignInRequested();
    } else if (m_state.isLocalDemo()) {
        changeDemo(&HomeState::Demo::isSignedIn, true);
    } else if (!m_state.community && m_state.canSignInToMicrosoft) {
        emit accountsRequested();
    }
}

void TarnwickHome::openApplicationForm()
{
    emit linkRequested(TarnwickSite::url("/candidature"));
}

void TarnwickHome::install()
{
    // The real installation has priority: the fake one starts only in a demo for which the host
    // has reported no pack.
    if (m_state.pack || !m_state.demo)
        emit installRequested();
    else
        startFakeInstallation();
}

void TarnwickHome::play()
{
    // Uses `state` instead of `m_state`, so that a running fake installation is taken into
    // account.
    const HomeState now = state();
    // Joining needs `canLaunchGame`, while playing alone needs just `canPlayMinecraft`. If the
    // real game cannot start, the demo may still handle the click.
    if (now.joinsOnPlay ? now.canLaunchGame() : now.canPlayMinecraft())
        emit playRequested(now.joinsOnPlay);
    else if (now.isPlayEnabledInDemo())
        emit localPlayRequested();
}

void TarnwickHome::choosePlayMode(bool join)
{
    // Comes before the signal, so the home already shows the new mode when the host reacts. The
    // refresh also restores the check mark that a click on the current mode removes.
    setJoinOnPlay(join);
    emit playModeChanged(join);
}
