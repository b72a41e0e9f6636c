// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/community/TarnwickSitePage.h"

#include "core/BuildConfig.h"
#include "core/DesktopServices.h"
#include "ui/common/HasOpenGL.h"
#include "ui/common/LabelLinks.h"
#include "ui/common/VisibilityWatcher.h"
#include "ui/community/TarnwickAppearance.h"
#include "ui/community/TarnwickSession.h"
#include "ui/community/TarnwickSite.h"

#include <QDir>
#include <QGuiApplication>
#include <QJsonDocument>
#include <QJsonObject>
#include <QLabel>
#include <QLibrary>
#include <QMessageBox>
#include <QNetworkReply>
#include <QPushButton>
#include <QQuickItem>
#include <QQuickView>
#include <QRegularExpression>
#include <QVBoxLayout>

#include <fcntl.h>
#include <unistd.h>

using namespace std::chrono_literals;

namespace {

struct SiteState
{
    Bilingual::Wording status;
    bool showsView;
};

/// In the order of `TarnwickSitePage::State`.
constexpr SiteState siteStates[] = {
    {{"Connectez Discord pour afficher la carte en direct.", "Connect Discord to view the live map."}, false},
    {{"Chargement…", "Loading…"}, true},
    {{"", ""}, true},
    {{"La page n’a pas pu se charger. Réessayez avec Actualiser.", "The page could not load. Try Refresh."}, false},
};

constexpr char entryPath[] = "/launcher/map";
constexpr char mapPath[] = "/carte/";

/// Exchanges the ticket (%2) for a session on the site (%1), and opens the map. Checks the address first, as the view
/// may show another page by now, which must not get the ticket.
constexpr char ticketExchangeScript[] = R"js((() => {
    if (location.origin !== "%1" || location.pathname !== "/launcher/map")
        return;
    fetch("/api/launcher/v1/map/session", {
        method: "POST",
        headers: {"Content-Type": "application/json"},
        credentials: "same-origin",
        redirect: "error",
        body: JSON.stringify({ticket: "%2"})
    }).then(answer => {
        if (!answer.ok)
            throw answer.status;
        location.replace("/carte/");
    }).catch(() => {
        document.body.textContent = document.body.dataset.loadError ?? "";
    });
})())js";

bool isWebViewPrepared = false;

/// Whether the next web view has to delete the cookies first. All views share the cookies, even with earlier runs, so
/// they may belong to another Discord account.
bool areCookiesOld = true;

/// Whether the web engine can start. It would end the whole program without OpenGL, and with its sandbox also for root.
bool canStartWebEngine()
{
    return isWebViewPrepared && (geteuid() != 0 || qgetenv("QTWEBENGINE_DISABLE_SANDBOX") == "1") && hasOpenGL();
}

/// Keeps the web engine's sockets from programs that the launcher starts. The engine's processes would otherwise run
/// until the last of these programs has ended.
void closeSocketsOnExec()
{
    for (const QFileInfo& entry : QDir("/proc/self/fd").entryInfoList(QDir::System)) {
        const int file = entry.fileName().toInt();
        if (file > STDERR_FILENO && entry.symLinkTarget().contains("/socket:["))
            ::fcntl(file, F_SETFD, FD_CLOEXEC);
    }
}

/// Loads the web view, and has it show light pages even if the desktop prefers dark colours. The web engine starts with
/// the first view, and then reads its flags from the environment. The player's own flags are last, and take precedence.
void loadWebView(QQuickView& view)
{
    constexpr char flagsName[] = "QTWEBENGINE_CHROMIUM_FLAGS";
    const QByteArray flags = qgetenv(flagsName);
    qputenv(flagsName, "--blink-settings=preferredColorScheme=1 " + flags);
    view.setSource(QUrl("qrc:/tarnwick/TarnwickWebView.qml"));
    if (flags.isNull()) // restored, as programs that the launcher starts inherit the environment
        qunsetenv(flagsName);
    else
        qputenv(flagsName, flags);
    closeSocketsOnExec();
}

} // namespace

TarnwickSitePage::TarnwickSitePage(Section section, TarnwickSession* session, QWidget* parent)
    : QWidget(parent)
    , m_section(section)
    , m_session(session)
    , m_visibility(new VisibilityWatcher(this))
    , m_layout(new QVBoxLayout(this))
    , m_backButton(new QPushButton)
    , m_connectButton(new QPushButton)
    , m_refreshButton(new QPushButton)
    , m_status(new QLabel)
{
    auto* buttons = new QHBoxLayout;
    for (QPushButton* button : {m_backButton, m_connectButton, m_refreshButton})
        buttons->addWidget(button);
    buttons->addStretch();
    m_status->setWordWrap(true);
    enableLinks(m_status);
    m_layout->setContentsMargins(0, 0, 0, 0);
    m_layout->addLayout(buttons);
    m_layout->addWidget(m_status);
    m_layout->addStretch();

    connect(m_backButton, &QPushButton::clicked, this, [this] { evaluate("history.back()"); });
    connect(m_connectButton, &QPushButton::clicked, session, &TarnwickSession::start);
    connect(m_refreshButton, &QPushButton::clicked, this, &TarnwickSitePage::refresh);
    connect(session, &TarnwickSession::credentialsChanged, this, &TarnwickSitePage::onCredentialsChanged);
    connect(session, &TarnwickSession::changed, this, [this] { setState(m_state); });
    connect(m_visibility, &VisibilityWatcher::changed, this, [this](bool isVisible) {
        if (isVisible)
            recreateView();
        updateViewVisibility();
    });
    m_unloadTimer.setObjectName("unloadTimer");
    m_unloadTimer.setSingleShot(true);
    m_unloadTimer.setInterval(5min);
    connect(&m_unloadTimer, &QTimer::timeout, this, &TarnwickSitePage::requestUnload);
    m_answerTimer.setObjectName("answerTimer");
    m_answerTimer.setSingleShot(true);
    m_answerTimer.setInterval(5s);
    connect(&m_answerTimer, &QTimer::timeout, this, [this] {
        deleteView();
        reload();
    });
    setFrench(true);
}

void TarnwickSitePage::loadWebViewLibrary()
{
    QCoreApplication::setAttribute(Qt::AA_ShareOpenGLContexts);
    QQuickWindow::setGraphicsApi(QSGRendererInterface::OpenGL);
    // The library starts the web engine together with the application object. Loaded here, as linking it would start
    // the engine in every program.
    QLibrary library("Qt6WebView", 6);
    isWebViewPrepared = library.load();
    if (!isWebViewPrepared)
        qWarning() << "There is no web view:" << library.errorString();
}

void TarnwickSitePage::setFrench(bool french)
{
    const bool changes = french != m_isFrench;
    m_isFrench = french;
    m_backButton->setText(text("Retour", "Back"));
    m_connectButton->setText(text("Connecter Discord", "Connect Discord"));
    m_refreshButton->setText(text("Actualiser", "Refresh"));
    setState(m_state);
    if (changes && isOpen)
        reload(); // in the new language
}

void TarnwickSitePage::setState(State state)
{
    const SiteState& row = siteStates[int(state)];
    m_state = state;
    const bool isLinking = state == State::Unlinked && m_session->busy();
    m_status->setText(isLinking ? discordConnectionStatus() : text(row.status));
    m_status->setTextInteractionFlags(isLinking ? Qt::TextBrowserInteraction : Qt::NoTextInteraction);
    m_status->setVisible(!m_status->text().isEmpty());
    updateViewVisibility();
}

/// Shows or hides the web view. Also hides the page inside while the player cannot see it, which pauses the page.
void TarnwickSitePage::updateViewVisibility()
{
    if (!m_view)
        return;
    m_container->setVisible(siteStates[int(m_state)].showsView);
    m_view->rootObject()->setVisible(m_visibility->isVisible());
    if (m_visibility->isVisible())
        m_unloadTimer.stop();
    else if (!m_unloadTimer.isActive())
        m_unloadTimer.start();
}

/// Asks the page whether its view may be deleted, as the player has not seen it for some minutes.
void TarnwickSitePage::requestUnload()
{
    m_unloadTimer.start(); // for the next attempt, if the page hangs or has unsaved text
    QMetaObject::invokeMethod(m_view->rootObject(), "requestClose");
}

/// Deletes the web view to free its memory.
void TarnwickSitePage::unloadView()
{
    if (!m_view || m_visibility->isVisible()) // in use again
        return;
    if (m_state == State::Loaded)
        m_url = m_view->rootObject()->property("url").toUrl();
    deleteView();
}

void TarnwickSitePage::deleteView()
{
    m_unloadTimer.stop();
    m_answerTimer.stop();
    m_view = nullptr;
    delete std::exchange(m_container, nullptr);
}

void TarnwickSitePage::recreateView()
{
    if (!m_view && m_state == State::Loading)
        reload();
    if (m_view || m_state != State::Loaded)
        return;
    const QUrl place = std::exchange(m_url, {});
    m_isRestoring = createBrowser();
    if (!m_isRestoring) {
        pageFailed();
        return;
    }
    setState(State::Loading);
    navigate(place);
}

/// The progress of connecting Discord, as rich text.
QString TarnwickSitePage::discordConnectionStatus() const
{
    const QString status = "<p>" + m_session->status().toHtmlEscaped() + "</p>";
    const QUrl page = m_session->confirmationPage();
    if (page.isEmpty())
        return status;
    return status + "<p>" + TarnwickAppearance::resolveStyleSheet(TarnwickAppearance::linkTo(page)) + "</p>";
}

void TarnwickSitePage::openedImpl()
{
    if (m_state != State::Loading && m_state != State::Loaded)
        reload();
}

void TarnwickSitePage::onCredentialsChanged()
{
    if (m_view)
        deleteCookies();
    if (m_section == Wiki)
        return;
    if (!m_view)
        areCookiesOld = true;
    if (isOpen || m_view)
        reload();
    else
        m_state = State::Failed; // until the page is opened again
}

/// Signs the player out of the site.
void TarnwickSitePage::deleteCookies()
{
    QMetaObject::invokeMethod(m_view->rootObject(), "deleteAllCookies");
}

/// Loads the section again, in a new view if the page does not answer, as its script hangs.
void TarnwickSitePage::refresh()
{
    if (evaluate({}))
        m_answerTimer.start();
    for (QMessageBox* question : findChildren<QMessageBox*>())
        question->reject(); // the page waits for the answer
    reload();
}

void TarnwickSitePage::reload()
{
    if (QNetworkReply* ticket = m_ticket) {
        m_ticket.clear(); // cleared first, as `abort` emits `finished`
        ticket->abort();
    }
    const bool canShow = m_section == Wiki || m_session->linked();
    m_backButton->setVisible(m_section == Wiki);
    m_connectButton->setVisible(!canShow);
    m_refreshButton->setVisible(canShow);

    if (!canShow) {
        navigate(QUrl("about:blank"));
        setState(State::Unlinked);
    } else if (m_view || createBrowser()) {
        setState(State::Loading);
        navigate(TarnwickSite::url(QString("/launcher/%1?lang=%2").arg(id(), m_isFrench ? "fr" : "en")));
    } else {
        pageFailed();
    }
}

bool TarnwickSitePage::createBrowser()
{
    if (!canStartWebEngine()) {
        qWarning() << "Starting no web view: the program was not prepared for it, runs as root, or has no OpenGL.";
        return false;
    }
    auto view = std::make_unique<QQuickView>();
    view->setResizeMode(QQuickView::SizeRootObjectToView);
    loadWebView(*view);
    const QQuickItem* webView = view->rootObject();
    if (!webView) {
        qWarning() << "There is no web view:" << view->errors();
        return false;
    }
    connect(webView, SIGNAL(pageReady(QUrl, bool)), this, SLOT(pageReady(QUrl, bool)));
    connect(webView, SIGNAL(pageFailed()), this, SLOT(pageFailed()));
    connect(webView, SIGNAL(windowRequested(QUrl)), this, SLOT(openInBrowser(QUrl)));
    connect(webView, SIGNAL(downloadRequested(QUrl)), this, SLOT(openInBrowser(QUrl)));
    connect(webView, SIGNAL(keyboardLeft(bool)), this, SLOT(moveFocusFromView(bool)));
    connect(webView, SIGNAL(menuRequested(QObject*)), this, SLOT(showMenu(QObject*)));
    connect(webView, SIGNAL(dialogRequested(QObject*)), this, SLOT(showDialog(QObject*)));
    connect(webView, SIGNAL(evaluated()), &m_answerTimer, SLOT(stop()));
    connect(webView, SIGNAL(closeAccepted()), this, SLOT(unloadView()), Qt::QueuedConnection); // deletes the sender
    m_view = view.release();
    m_container = createWindowContainer(m_view, this);
    m_container->setFocusPolicy(Qt::TabFocus);
    m_container->installEventFilter(this);
    m_view->installEventFilter(this);
    m_layout->insertWidget(2, m_container, 1);
    if (std::exchange(areCookiesOld, false))
        deleteCookies();
    return true;
}

/// Passes the keyboard events of the container on to the page. On Wayland, only the main window gets the keyboard,
/// never the view inside.
bool TarnwickSitePage::eventFilter(QObject* watched, QEvent* event)
{
    if (!m_view || QGuiApplication::focusWindow() == m_view)
        return false;
    if (watched == m_view) {
        if (event->type() == QEvent::MouseButtonPress || event->type() == QEvent::TouchBegin)
            m_container->setFocus(Qt::MouseFocusReason);
        return false;
    }
    const QQuickItem* engine = m_view->contentItem()->scopedFocusItem();
    QQuickItem* page = engine ? engine->scopedFocusItem() : nullptr;
    if (!page)
        return false;
    switch (event->type()) {
    case QEvent::FocusIn:
        // After a tab key, Qt 6.8 would focus the first item of the view, which moves the focus out of the view again.
        if (static_cast<QFocusEvent*>(event)->reason() != Qt::OtherFocusReason) {
            QFocusEvent plain(QEvent::FocusIn, Qt::OtherFocusReason);
            return QCoreApplication::sendEvent(m_container, &plain);
        }
        [[fallthrough]];
    case QEvent::FocusOut:
        QCoreApplication::sendEvent(page, event);
        return false;
    case QEvent::KeyPress:
    case QEvent::KeyRelease:
    case QEvent::ShortcutOverride:
    case QEvent::InputMethod:
    case QEvent::InputMethodQuery:
        return QCoreApplication::sendEvent(page, event);
    default:
        return false;
    }
}

void TarnwickSitePage::navigate(const QUrl& url)
{
    if (!m_view)
        return;
    QQuickItem* webView = m_view->rootObject();
    // False while the view shows another page or is loading.
    const bool isThere = url == m_url && webView->property("url") == url && !webView->property("loading").toBool();
    m_url = url;
    if (isThere)
        evaluate("location.reload()");
    else
        webView->setProperty("url", url);
}

bool TarnwickSitePage::evaluate(const QString& script)
{
    return m_view && QMetaObject::invokeMethod(m_view->rootObject(), "evaluate", Q_ARG(QVariant, script));
}

void TarnwickSitePage::pageFailed()
{
    m_answerTimer.stop();
    m_url.clear(); // a page that failed to load cannot reload itself
    setState(State::Failed);
    if (std::exchange(m_isRestoring, false)) // the session on the site may have expired
        reload();
}

void TarnwickSitePage::pageReady(const QUrl& url, bool hasErrorStatus)
{
    m_answerTimer.stop();
    // The page may have a new process.
    closeSocketsOnExec();
    const bool isOurs = TarnwickSite::isOurs(url); // false after a link to another site
    if (m_state == State::Unlinked) {
        if (isOurs) // the map was just opening when the player disconnected
            navigate(QUrl("about:blank"));
        return;
    }
    if (hasErrorStatus && m_isRestoring && m_section == Map) {
        pageFailed(); // opens the map with a new session
        return;
    }
    m_isRestoring = false;
    if (isOurs)
        m_url = url;
    const QString path = isOurs ? url.path(QUrl::FullyDecoded) : QString();
    if (m_section == Wiki || hasErrorStatus || path.startsWith(mapPath))
        setState(State::Loaded);
    else if (path == entryPath && !m_ticket)
        requestTicket();
}

void TarnwickSitePage::openInBrowser(const QUrl& link)
{
    DesktopServices::openLink(link);
}

/// Moves the focus from the web view to the next or previous widget.
void TarnwickSitePage::moveFocusFromView(bool forward)
{
    activateWindow();
    m_refreshButton->setFocus(Qt::BacktabFocusReason);
    if (!forward)
        return;
    m_container->setFocusPolicy(Qt::NoFocus); // makes Tab skip the view
    focusNextPrevChild(true);
    m_container->setFocusPolicy(Qt::TabFocus);
}

void TarnwickSitePage::requestTicket()
{
    m_ticket = m_session->mapTicket();
    if (QNetworkReply* reply = m_ticket)
        connect(reply, &QNetworkReply::finished, this, [this, reply] { handleTicket(reply); });
}

void TarnwickSitePage::handleTicket(QNetworkReply* reply)
{
    reply->deleteLater();
    if (reply != m_ticket)
        return;
    m_ticket.clear();

    static const QRegularExpression shape(QRegularExpression::anchoredPattern("[0-9a-f]{64}"));
    const QString ticket = QJsonDocument::fromJson(reply->readAll()).object()["ticket"].toString();
    const bool isGood =
        m_session->linked() && reply->error() == QNetworkReply::NoError && shape.match(ticket).hasMatch();
    if (isGood && evaluate(QString(ticketExchangeScript).arg(BuildConfig.siteBaseURL, ticket)))
        setState(State::Loaded);
    else
        pageFailed();
}
