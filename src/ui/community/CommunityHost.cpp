// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/community/CommunityHost.h"

#include "accounts/AccountList.h"
#include "core/AppServices.h"
#include "core/DesktopServices.h"
#include "core/SettingsObject.h"
#include "instances/InstanceList.h"
#include "ui/common/VisibilityTimer.h"
#include "ui/community/TarnwickHome.h"
#include "ui/community/TarnwickNewsPage.h"
#include "ui/community/TarnwickPack.h"
#include "ui/community/TarnwickResidents.h"
#include "ui/community/TarnwickSession.h"
#include "ui/community/TarnwickSitePage.h"
#include "ui/community/TarnwickWorkspace.h"

#include <QDir>
#include <QEvent>
#include <QJsonDocument>
#include <QStackedWidget>
#include <QTimer>
#include <QVBoxLayout>

using namespace std::chrono_literals;

namespace {

// Shows the residents above a workspace with the home, the news, the map and the wiki, and
// connects these pages to the launcher's services. Requests from the home lead to the session, the
// pack, the settings or the game. In the other direction, changes of accounts, instances, the
// pack, the language or the settings all run `refreshTarnwickHome`, which passes the whole state
// on again. With this setting, the home works on a stored local state, and the session is neither
// attached nor restored.
bool isLocalDemo()
{
    return AppServices::instance()->settings()->get("TarnwickLocalMode").toBool();
}

} // namespace

// `m_residents` uses `m_session`, and `m_home` and `m_workspace` use `m_pages`. Members are
// initialised in the order of their declaration in the class, so that order has to match.
CommunityHost::CommunityHost(PageMaker makeInstancePages, QWidget* parent)
    : QWidget(parent)
    , m_makeInstancePages(std::move(makeInstancePages))
    , m_session(new TarnwickSession(AppServices::instance()->network(), this))
    , m_pack(new TarnwickPack(this))
    , m_residents(new TarnwickResidents(m_session, AppServices::instance()->network(), this))
    , m_pages(new QStackedWidget(this))
    , m_home(new TarnwickHome(m_pages, TarnwickHome::MainHome))
    , m_news(new TarnwickNewsPage)
    , m_workspace(new TarnwickWorkspace(m_pages, false))
{
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(m_residents);
    layout->addWidget(m_pages, 1);

    // Sets the local state before `setUpWorkspace` asks the home whether its setup is complete.
    connectHome();
    setUpWorkspace();
    connectServices();
    // The signals only tell of later changes, so the first state is passed on directly.
    refreshTarnwickHome();
    refreshTarnwickHeader();
}

CommunityHost::~CommunityHost()
{
    // ~QWidget deletes the members. Their signals, and those of the instance, must not call this object any more.
    for (QObject* teller :
         std::initializer_list<QObject*>{m_pack, m_session, m_home, m_workspace, m_settings, m_shownInstance}) {
        // Some of these can be null, such as the settings page before it is created. Only
        // connections to this object are cut, including lambdas that have it as their context.
        if (teller)
            teller->disconnect(this);
    }
}

void CommunityHost::setUpWorkspace()
{
    m_home->setEmbedded(true);
    m_home->useWorkspaceTitle();
    m_workspace->setConnectionButton(m_home->createConnectionButton());
    m_workspace->setPages({m_home, m_news, new TarnwickSitePage(TarnwickSitePage::Map, m_session),
                           new TarnwickSitePage(TarnwickSitePage::Wiki, m_session)},
                          false);
    // Passes on the present state, as the signal connected below reports only changes.
    m_workspace->setPlayReady(m_home->isSetupComplete());
    m_pages->addWidget(m_workspace);

    connect(m_home, &TarnwickHome::setupCompletionChanged, m_workspace, &TarnwickWorkspace::setPlayReady);
    connect(m_workspace, &TarnwickWorkspace::homeRequested, this, &CommunityHost::showTarnwickHome);
    connect(m_workspace, &TarnwickWorkspace::titleChanged, this, &CommunityHost::refreshTarnwickHeader);
    connect(m_pages, &QStackedWidget::currentChanged, this, &CommunityHost::refreshTarnwickHeader);
    connect(m_news, &TarnwickNewsPage::linkRequested, this, &DesktopServices::openLink);
}

void CommunityHost::connectHome()
{
    SettingsObject* settings = AppServices::instance()->settings();
    const QByteArray localState = settings->get("TarnwickLocalState").toString().toUtf8();
    // A missing or invalid text gives an empty object, so the home then starts without a stored
    // state.
    m_home->setLocalMode(isLocalDemo(), QJsonDocument::fromJson(localState).object());
    m_home->setJoinOnPlay(settings->get("TarnwickJoinOnPlay").toBool());
    // Written on each change in the form that is read above. The lambda captures only the
    // settings, not this object.
    connect(m_home, &TarnwickHome::localStateChanged, this, [settings](const QJsonObject& state) {
        settings->set("TarnwickLocalState", QString::fromUtf8(QJsonDocument(state).toJson(QJsonDocument::Compact)));
    });
    connect(m_home, &TarnwickHome::playModeChanged, this,
            [settings](bool join) { settings->set("TarnwickJoinOnPlay", join); });
    // Local play ends with this message: unlike `playRequested`, it does not reach
    // `launchTarnwick`.
    connect(m_home, &TarnwickHome::localPlayRequested, this, [this] {
        m_home->showFeedback(text("Parcours local prêt. Le jeu et la connexion au serveur attendent l'approbation "
                                  "Mojang.",
                                  "Local flow ready. Game launch and server connection await Mojang approval."));
    });

    connect(m_home, &TarnwickHome::playRequested, this, &CommunityHost::launchTarnwick);
    connect(m_home, &TarnwickHome::installRequested, this, &CommunityHost::toggleInstallation);
    connect(m_home, &TarnwickHome::microsoftSignInRequested, this, &CommunityHost::connectTarnwickMicrosoft);
    connect(m_home, &TarnwickHome::linkRequested, this, &DesktopServices::openLink);
    connect(m_home, &TarnwickHome::settingsRequested, this, [this] { showTarnwickSettings({}); });
    connect(m_home, &TarnwickHome::accountsRequested, this, [this] { showTarnwickSettings("accounts"); });
    connect(m_home, &TarnwickHome::advancedRequested, this, [this] { showTarnwickTools("mods"); });
    connect(m_home, &TarnwickHome::instanceToolRequested, this, &CommunityHost::showTarnwickTools);

    connect(m_home, &TarnwickHome::discordRequested, this, [this] {
        showTarnwickHome(); // the home shows the code for Discord
        m_session->start();
    });
    connect(m_home, &TarnwickHome::discordDisconnectRequested, m_session, &TarnwickSession::disconnectAccount);
    connect(m_home, &TarnwickHome::discordRefreshRequested, m_session, &TarnwickSession::refresh);
    connect(m_session, &TarnwickSession::browserRequested, this, &DesktopServices::openLink);
}

void CommunityHost::connectServices()
{
    const AppServices* services = AppServices::instance();
    // Takes no arguments, so it can be connected to signals with different ones, which Qt drops.
    const auto refresh = &CommunityHost::refreshTarnwickHome;
    const AccountList* accounts = services->accounts();
    connect(accounts, &AccountList::listChanged, this, refresh);
    connect(accounts, &AccountList::listActivityChanged, this, refresh);
    connect(accounts, &AccountList::defaultAccountChanged, this, refresh);
    const InstanceList* instances = services->instances();
    connect(instances, &QAbstractItemModel::rowsInserted, this, refresh);
    connect(instances, &QAbstractItemModel::rowsRemoved, this, refresh);
    connect(m_pack, &TarnwickPack::changed, this, refresh);
    connect(services, &AppServices::updateAllowedChanged, this, refresh);
    connect(services->settings()->getSetting("Language").get(), &Setting::SettingChanged, this, refresh);
    connect(services, &AppServices::globalSettingsApplied, this, refresh);

    // Everything below needs the session. A local demo therefore has no periodic refresh and
    // restores no account.
    if (isLocalDemo())
        return;
    m_home->setDiscordSession(m_session);
    connect(m_session, &TarnwickSession::changed, this, &CommunityHost::retryMicrosoftSignIn);
    // Tied to the workspace, so there are no requests while another page covers it or the window
    // is minimised. If a refresh was due meanwhile, it follows as soon as the workspace is visible
    // again.
    auto* const refreshTimer = new VisibilityTimer(m_workspace, 1min); // reads the player's access again
    connect(refreshTimer, &VisibilityTimer::timeout, m_session, &TarnwickSession::refresh);
    refreshTimer->start();
    // Restored from the event loop, so that the window appears first: the key store can be slow.
    QTimer::singleShot(0, m_session, [session = m_session] { session->restore(QDir::currentPath()); });
}

// Passes on everything without checking what has changed, so any signal may call it, and repeated
// calls do no harm to the order of states. The language comes first, because the calls below hand
// it on.
void CommunityHost::refreshTarnwickHome()
{
    m_isFrench = isFrenchChosen();
    m_session->setFrench(m_isFrench);
    const AppServices* services = AppServices::instance();
    // Updates that are not allowed are taken as the sign of a running game, which is why
    // `updateAllowedChanged` also leads here.
    const bool isGameRunning = !services->updatesAreAllowed();
    m_home->setState(m_pack->instance(), services->capabilities().testFlag(AppServices::SupportsMSA), m_isFrench);
    updateMicrosoftState();
    m_home->setPackState(m_pack->isVerified(), m_pack->isBusy(), m_pack->version(), m_pack->status(),
                         m_pack->progress(), m_pack->availableVersion());
    // The home is also blocked while `m_isVerifying` is set, although no game runs yet. The
    // workspace below is told about the pack and the game separately.
    m_home->setGameBusy(isGameRunning || m_isVerifying);

    // Skipped until the first painting. It comes before the calls below, so that they already
    // reach the new pages.
    if (m_isPainted)
        ensureTarnwickPages();
    m_workspace->setGameBusy(m_pack->isBusy(), isGameRunning);
    m_workspace->setFrench(m_isFrench);
    if (m_settings)
        m_settings->setFrench(m_isFrench);
    m_news->setFrench(m_isFrench);
    m_residents->setFrench(m_isFrench);
}

void CommunityHost::refreshTarnwickHeader()
{
    // Another page in the stack has no such title, and the previous one stays.
    if (const auto* workspace = qobject_cast<TarnwickWorkspace*>(m_pages->currentWidget()))
        m_residents->setPageTitle(workspace->currentTitle());
}

void CommunityHost::changeEvent(QEvent* event)
{
    // A newly chosen language is stored only later, so the signal of the setting alone would come
    // too late for the texts.
    if (event->type() == QEvent::LanguageChange)
        refreshTarnwickHome();
    QWidget::changeEvent(event);
}

/// Creates the pages of the pack after the first painting, so that the window appears earlier.
void CommunityHost::paintEvent(QPaintEvent*)
{
    // `exchange` returns the old value, so only the first painting schedules this. The refresh
    // runs after the painting has ended and then finds `m_isPainted` set.
    if (!std::exchange(m_isPainted, true))
        QTimer::singleShot(0, this, &CommunityHost::refreshTarnwickHome);
}
