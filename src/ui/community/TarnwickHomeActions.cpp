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

template <class Action>
void TarnwickHome::onClick(const char* button, Action action)
{
    auto* clicked = findChild<QPushButton*>(button);
    clicked->installEventFilter(this);
    connect(clicked, &QPushButton::clicked, this, action);
}

/// Ignores the second click of a double click: after the first one, the same button may cancel what it has started.
bool TarnwickHome::eventFilter(QObject*, QEvent* event)
{
    return event->type() == QEvent::MouseButtonDblClick;
}

template <class Value>
void TarnwickHome::changeDemo(Value HomeState::Demo::* member, Value value)
{
    (*m_state.demo).*member = value;
    commitLocalChange();
}

void TarnwickHome::connectButtons()
{
    connectDemoBar();
    connectSteps();

    onClick("play", &TarnwickHome::play);
    connect(findChild<QAction*>("playSolo"), &QAction::triggered, this, [this] { choosePlayMode(false); });
    connect(findChild<QAction*>("playJoin"), &QAction::triggered, this, [this] { choosePlayMode(true); });

    const std::pair<const char*, const char*> pages[] = {{"mods", "mods"},
                                                         {"shaders", "shaderpacks"},
                                                         {"instanceSettings", "settings"},
                                                         {"news", "news"},
                                                         {"help", "wiki"}};
    for (const auto& [button, page] : pages)
        onClick(button, [this, page = QString(page)] { emit instanceToolRequested(page); });
    onClick("advanced", &TarnwickHome::advancedRequested);
    onClick("settings", &TarnwickHome::settingsRequested);
    onClick("site", [this] { emit linkRequested(TarnwickSite::url("/")); });
    onClick("setupToggle", [this] {
        if (m_state.view == Standalone)
            emit accountsRequested();
        else
            emit instanceToolRequested(m_state.view == Setup ? "home" : "setup");
    });
    onClick("startSetup", [this] {
        if (m_state.lacksProfile())
            emit discordRefreshRequested();
        else
            emit instanceToolRequested("setup");
    });
    for (TarnwickFeed* feed : findChildren<TarnwickFeed*>())
        connect(feed, &TarnwickFeed::linkRequested, this, &TarnwickHome::linkRequested);
}

void TarnwickHome::connectDemoBar()
{
    auto* scenarios = findChild<QComboBox*>("scenarios");
    connect(scenarios, &QComboBox::currentIndexChanged, this,
            [this, scenarios] { setLocalScenario(scenarios->currentData().toString()); });
    onClick("resetPreview", [this, scenarios] {
        scenarios->setCurrentIndex(0); // otherwise choosing the same scenario again does nothing
        setLocalScenario("start");
    });
    onClick("discordSessionConnect", [this] {
        const auto& community = m_state.community;
        if (community && (community->isLinked || community->isBusy))
            emit discordDisconnectRequested();
        else
            emit discordRequested();
    });
    onClick("discordSessionRefresh", &TarnwickHome::discordRefreshRequested);
}

void TarnwickHome::connectSteps()
{
    onClick("discord", [this] {
        if (m_state.community)
            emit discordRequested();
        else if (m_state.demo)
            changeDemo(&HomeState::Demo::isLinked, true);
        else
            openApplicationPage();
    });
    onClick("microsoft", &TarnwickHome::signInToMicrosoft);
    onClick("access", [this] {
        if (!m_state.isDemo())
            openApplicationPage();
        else if (m_state.demo->access == HomeState::None)
            changeDemo(&HomeState::Demo::access, HomeState::Pending);
    });
    onClick("sponsor", [this] {
        if (m_state.isDemo())
            changeDemo(&HomeState::Demo::access, HomeState::Granted);
        else
            openApplicationPage();
    });
    onClick("codeToggle", [this] {
        if (m_state.community)
            openApplicationPage();
        else if (m_state.isAccessDone())
            toggleCode();
    });
    onClick("readyCodeToggle", [this] {
        if (m_state.community)
            openApplicationPage();
        else
            toggleCode();
    });
    onClick("copyCode", [this] {
        if (!m_state.community && m_state.isAccessDone() && m_state.isCodeRevealed)
            QGuiApplication::clipboard()->setText("PLAYTEST-CODE1");
    });
    onClick("readyCodeCopy", [this] { findChild<QPushButton*>("copyCode")->click(); });
    onClick("install", &TarnwickHome::install);
}

void TarnwickHome::signInToMicrosoft()
{
    if (m_state.microsoft.mode != Unavailable) {
        if (!m_state.isGameBusy)
            emit microsoftSignInRequested();
    } else if (m_state.isDemo()) {
        changeDemo(&HomeState::Demo::isSignedIn, true);
    } else if (!m_state.community && m_state.canSignInToMicrosoft) {
        emit accountsRequested();
    }
}

void TarnwickHome::openApplicationPage()
{
    emit linkRequested(TarnwickSite::url("/candidature"));
}

void TarnwickHome::install()
{
    if (m_state.pack || !m_state.demo)
        emit installRequested();
    else
        startLocalInstallation();
}

void TarnwickHome::play()
{
    const HomeState now = state();
    if (now.joinsOnPlay ? now.canLaunchGame() : now.canPlayMinecraft())
        emit playRequested(now.joinsOnPlay);
    else if (now.canPlayDemo())
        emit localPlayRequested();
}

void TarnwickHome::choosePlayMode(bool join)
{
    setJoinOnPlay(join);
    emit playModeChanged(join);
}
