// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/MainWindow.h"

#include "accounts/AccountList.h"
#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "core/ExternalUpdater.h"
#include "core/SettingsObject.h"
#include "instances/InstanceList.h"
#include "ui/common/ElidedLabel.h"
#include "ui/common/LauncherWindows.h"
#include "ui/common/WindowState.h"
#include "ui/main/ImportQueue.h"
#include "ui/main/InstanceBrowser.h"
#include "ui/main/KonamiCode.h"
#include "ui/main/LabeledToolButton.h"
#include "ui/main/NewsChecker.h"
#include "ui_MainWindow.h"

#include <QMenu>
#include <QShortcut>
#include <QStackedWidget>
#include <QStyleOptionToolButton>
#include <QToolButton>
#include <QWindow>

namespace {

/// Opens the menu of the action as soon as its button is pressed.
void setInstantPopup(const QToolBar& bar, QAction* action)
{
    // The action must already be on the bar and be shown by a tool button; otherwise there is no
    // button to change.
    qobject_cast<QToolButton*>(bar.widgetForAction(action))->setPopupMode(QToolButton::InstantPopup);
}

/// Shortens a text that is too long for the button, so that the text does not widen the window.
class HeadlineButton : public QToolButton
{
public:
    using QToolButton::QToolButton;

    // The fixed minimum width lets the layout make the button narrower than its headline.
    QSize minimumSizeHint() const override { return {100, QToolButton::minimumSizeHint().height()}; }

protected:
    void initStyleOption(QStyleOptionToolButton* option) const override
    {
        QToolButton::initStyleOption(option);
        // The room left for the text: a width of 300 with an icon of 16 and a margin of 6 gives
        // 300 - 16 - 18 = 266.
        const int room = width() - option->iconSize.width() - 3 * style()->pixelMetric(QStyle::PM_ButtonMargin);
        // Only the painted option is shortened. `text()` stays complete, so a wider button shows
        // more of it again.
        option->text = fontMetrics().elidedText(option->text, Qt::ElideRight, room, Qt::TextShowMnemonic);
    }
};

bool hasNewsFeed()
{
    return !BuildConfig.newsFeedURL.isEmpty();
}

// Takes up all free room in a tool bar, which pushes the actions after it to the far end.
QWidget* makeToolBarSpacer(QWidget* parent)
{
    auto* spacer = new QWidget(parent);
    spacer->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    return spacer;
}

// Closes the window of the application that has the focus, which need not be the main window. Does
// nothing if none has it.
void closeCurrentWindow()
{
    QWindow* window = QGuiApplication::focusWindow();
    while (window && window->parent()) // the web view is a window inside of another
        window = window->parent();
    if (window)
        window->close();
}

} // namespace

// The order matters. The browser comes first because the tool bar and the menus take their actions
// from it. The shortcuts follow the menus, whose actions they collect. The status bar and the news
// button must exist before `retranslateUi` fills in their texts.
MainWindow::MainWindow(QWidget* parent) : QMainWindow(parent), m_ui(std::make_unique<Ui::MainWindow>())
{
    // The window deletes itself when it closes, so it must be created with `new`, and plain
    // pointers to it are invalid afterwards.
    setAttribute(Qt::WA_DeleteOnClose);
    m_ui->setupUi(this);
    resize(size().boundedTo(WindowState::maxWindowSize(*this)));
    m_viewStack = new QStackedWidget(m_ui->centralWidget);
    m_ui->horizontalLayout->addWidget(m_viewStack);
    m_browser = new InstanceBrowser(m_viewStack);
    m_viewStack->addWidget(m_browser);
    m_imports = new ImportQueue(m_browser);
    setWindowTitle(QGuiApplication::applicationDisplayName());
    setAccessibleName(BuildConfig.displayName);
    setUnifiedTitleAndToolBarOnMac(true);

    setUpInstanceToolBar();
    setUpMenus();
    setUpShortcuts();
    setUpStatusBar();
    setUpNews();
    setUpToggleActions();
    connectActions();
    connectServices();

    updateMainToolBar();
    retranslateUi();
    showSelectedInstance();
    m_browser->setFocus();
    setUpCommunity();
}

// Defined here because deleting `m_ui` needs the complete type from `ui_MainWindow.h`.
MainWindow::~MainWindow() = default;

void MainWindow::setUpInstanceToolBar()
{
    WideBar* bar = m_ui->instanceToolBar;
    // Qt turns a bar that is docked at the top or bottom; this turns it back. Setting the same
    // orientation again emits no signal, so the connection does not loop.
    connect(bar, &QToolBar::orientationChanged, bar, [bar] { bar->setOrientation(Qt::Vertical); });

    // The button only triggers the browser's action, so a click does the same as the menu entry.
    const auto addButton = [this, bar](const char* name, QSizePolicy::Policy width, InstanceBrowser::Action action) {
        auto* button = new LabeledToolButton(this);
        button->setObjectName(name);
        button->setSizePolicy(width, QSizePolicy::Preferred);
        connect(button, &QToolButton::clicked, m_browser->action(action), &QAction::trigger);
        bar->addWidget(button);
        return button;
    };
    m_changeIconButton = addButton("changeIconButton", QSizePolicy::Expanding, InstanceBrowser::ChangeIcon);
    // A long name must not widen the bar.
    m_renameButton = addButton("renameButton", QSizePolicy::Ignored, InstanceBrowser::Rename);
    bar->addSeparator();
    for (QAction* action : m_browser->instanceActions()) {
        if (action->isSeparator())
            bar->addSeparator();
        else
            bar->addAction(action);
    }

    // Registered under the same name that is read in the next line. The state is applied when the
    // bar already has its buttons and actions.
    AppServices::instance()->settings()->getOrRegisterSetting("WideBarVisibility_instanceToolBar", {});
    bar->setVisibilityState(WindowState::stored("WideBarVisibility_instanceToolBar"));
    if (hasNewsFeed())
        bar->addContextMenuAction(m_ui->newsToolBar->toggleViewAction());
    for (QAction* action : {bar->toggleViewAction(), m_ui->actionToggleStatusBar, m_ui->actionLockToolbars})
        bar->addContextMenuAction(action);
}

void MainWindow::setUpMenus()
{
    QAction* const addInstance = m_browser->action(InstanceBrowser::Add);
    m_ui->mainToolBar->insertActions(m_ui->mainToolBar->actions().first(), {m_ui->actionShowCommunity, addInstance});
    // Stays the anchor for all insertions, so the menu begins with the add action, a separator and
    // the instance actions, followed by its former entries.
    QAction* const afterInstances = m_ui->fileMenu->actions().first();
    m_ui->fileMenu->insertAction(afterInstances, addInstance);
    m_ui->fileMenu->insertSeparator(afterInstances);
    m_ui->fileMenu->insertActions(afterInstances, m_browser->instanceActions());
    m_ui->editMenu->addAction(m_browser->action(InstanceBrowser::UndoDelete));

    // The buttons get separate menus: a menu has its title from one action only, and its shortcuts must also work while
    // the tool bar is hidden.
    for (const auto& [button, menu] :
         {std::pair(m_ui->actionFoldersButton, m_ui->foldersMenu), {m_ui->actionHelpButton, m_ui->helpMenu}}) {
        auto* buttonMenu = new QMenu(this);
        buttonMenu->setToolTipsVisible(true);
        // Both menus share the same action objects, so a changed text or state shows in both. An
        // action that is added to the original menu later does not appear here.
        buttonMenu->addActions(menu->actions());
        button->setMenu(buttonMenu);
        setInstantPopup(*m_ui->mainToolBar, button);
    }
    m_ui->actionHelpButton->menu()->removeAction(m_ui->actionCheckUpdate); // the tool bar has this action

    m_ui->actionAccountsButton->setMenu(new QMenu(this));
    // Makes a menu that is taller than the screen scroll instead of forming several columns.
    for (QMenu* menu : {m_ui->accountsMenu, m_ui->actionAccountsButton->menu()})
        menu->setStyleSheet("QMenu { menu-scrollable: 1; }");
    setInstantPopup(*m_ui->mainToolBar, m_ui->actionAccountsButton);
    // Moves the accounts button to the far end of the bar.
    m_ui->mainToolBar->insertWidget(m_ui->actionAccountsButton, makeToolBarSpacer(this));

    m_ui->viewMenu->addAction(m_ui->instanceToolBar->toggleViewAction());
    if (hasNewsFeed())
        m_ui->viewMenu->addAction(m_ui->newsToolBar->toggleViewAction());
    if (qEnvironmentVariable("XDG_CURRENT_DESKTOP") == "gamescope") // windows have no title bars there
        m_ui->mainToolBar->addAction(m_ui->actionCloseWindow);

    m_ui->actionCheckUpdate->setVisible(AppServices::updaterEnabled());
    m_ui->actionViewJavaFolder->setEnabled(BuildConfig.javaDownloaderEnabled);
}

void MainWindow::setUpShortcuts()
{
    // A standard key stands for all shortcuts that the platform has for it, hence `setShortcuts`.
    m_ui->actionSettings->setShortcuts(QKeySequence::Preferences);
    m_ui->actionCloseWindow->setShortcuts(QKeySequence::Close);

    // Makes the shortcuts work while the menu bar or a tool bar is hidden.
    addActions(m_ui->fileMenu->actions() + m_ui->editMenu->actions());

    auto* quit = new QShortcut(this);
    quit->setKeys(QKeySequence::Quit);
    connect(quit, &QShortcut::activated, qApp, &QCoreApplication::quit); // windows can refuse to close

    m_konamiDetector = new KonamiCode(this);
    connect(m_konamiDetector, &KonamiCode::triggered, this, &MainWindow::konamiTriggered);
    // The focus proxy is the widget that receives the keys. The detector must exist before this
    // line, since `eventFilter` uses it for each event.
    m_browser->focusProxy()->installEventFilter(this);
}

void MainWindow::setUpStatusBar()
{
    m_statusLabel = new ElidedLabel(this);
    m_statusLabel->setTextFormat(Qt::PlainText);
    m_statusLabel->setIndent(6); // otherwise the text touches the window's edge
    m_playtimeLabel = new QLabel(this);
    // Temporary messages do not cover permanent widgets. The stretch of 1 gives the status text
    // all the room that the playtime leaves.
    statusBar()->addPermanentWidget(m_statusLabel, 1);
    statusBar()->addPermanentWidget(m_playtimeLabel, 0);
}

void MainWindow::setUpNews()
{
    m_newsChecker = new NewsChecker(AppServices::instance()->network(), BuildConfig.newsFeedURL, this);
    // Success and failure both update the label, so it does not keep an outdated state.
    connect(m_newsChecker, &NewsChecker::newsLoaded, this, &MainWindow::updateNewsLabel);
    connect(m_newsChecker, &NewsChecker::newsLoadingFailed, this, &MainWindow::updateNewsLabel);

    m_newsButton = new HeadlineButton(this);
    m_newsButton->setObjectName("newsButton");
    m_newsButton->setIcon(QIcon::fromTheme("news"));
    m_newsButton->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
    m_newsButton->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    m_newsButton->setFocusPolicy(Qt::NoFocus);
    connect(m_newsButton, &QToolButton::clicked, this, &MainWindow::newsButtonClicked);
    m_ui->newsToolBar->insertWidget(m_ui->actionMoreNews, m_newsButton);
    if (!hasNewsFeed()) {
        removeToolBar(m_ui->newsToolBar);
        m_ui->newsToolBar->setObjectName({}); // otherwise restoring the bars brings it back
    }

    m_newsChecker->reloadNews();
}

void MainWindow::setUpToggleActions()
{
    const std::tuple<QAction*, const char*, void (MainWindow::*)(bool)> toggles[] = {
        {m_ui->actionToggleStatusBar, "StatusBarVisible", &MainWindow::setStatusBarVisibility},
        {m_ui->actionLockToolbars, "ToolbarsLocked", &MainWindow::lockToolbars},
    };
    for (const auto& [action, setting, handler] : toggles) {
        // The handler is called directly because `setChecked` emits nothing if the value stays the
        // same, and the window must match the stored setting in either case. Connecting afterwards
        // keeps this first step from running the handler twice.
        const bool isOn = AppServices::instance()->settings()->get(setting).toBool();
        action->setChecked(isOn);
        (this->*handler)(isOn);
        connect(action, &QAction::toggled, this, handler);
    }

    SettingsObject* settings = AppServices::instance()->settings();
    // Set before connecting, so that the stored value is not written back at once.
    m_ui->actionCAT->setChecked(settings->get("TheCat").toBool());
    connect(m_ui->actionCAT, &QAction::toggled, this, [settings](bool isOn) { settings->set("TheCat", isOn); });
}

void MainWindow::connectActions()
{
    const std::pair<QAction*, void (MainWindow::*)()> handlers[] = {
        {m_ui->actionMoreNews, &MainWindow::on_actionMoreNews_triggered},
        {m_ui->actionSettings, &MainWindow::on_actionSettings_triggered},
        {m_ui->actionManageAccounts, &MainWindow::on_actionManageAccounts_triggered},
        {m_ui->actionAbout, &MainWindow::on_actionAbout_triggered},
        {m_ui->actionClearMetadata, &MainWindow::on_actionClearMetadata_triggered},
        {m_ui->actionAddToPATH, &MainWindow::on_actionAddToPATH_triggered},
    };
    for (const auto& [action, handler] : handlers)
        connect(action, &QAction::triggered, this, handler);
    connectLinks();
    connectFolders();

    connect(m_ui->actionViewLog, &QAction::triggered, this, [] { LauncherWindows::instance()->showLogWindow(); });
    // With `this` as the context, the connection ends together with the window, although the
    // function does not belong to it.
    connect(m_ui->actionCloseWindow, &QAction::triggered, this, &closeCurrentWindow);
}

void MainWindow::connectServices()
{
    AppServices* services = AppServices::instance();
    connect(m_browser, &InstanceBrowser::selectionChanged, this, &MainWindow::showSelectedInstance);
    connect(m_browser, &InstanceBrowser::editRequested, this, &MainWindow::editInstance);
    connect(m_browser, &InstanceBrowser::urlsDropped, m_imports, &ImportQueue::processURLs);
    connect(services->instances(), &InstanceList::rowsRemoved, this, &MainWindow::updateStatusCenter);
    connect(services, &AppServices::globalSettingsApplied, this, &MainWindow::globalSettingsClosed);
    // The default account, the list and the activity of an account all affect the same display, so
    // one handler serves the three signals.
    connect(services->accounts(), &AccountList::defaultAccountChanged, this, &MainWindow::defaultAccountChanged);
    connect(services->accounts(), &AccountList::listChanged, this, &MainWindow::defaultAccountChanged);
    connect(services->accounts(), &AccountList::listActivityChanged, this, &MainWindow::defaultAccountChanged);

    if (AppServices::updaterEnabled()) {
        // Sets the initial state, as the signal below only reports later changes. There may be no
        // updater object even if updates are enabled; the state then stays as set here.
        updatesAllowedChanged(services->updatesAreAllowed());
        connect(m_ui->actionCheckUpdate, &QAction::triggered, this, &MainWindow::checkForUpdates);
        if (services->updater())
            connect(services->updater(), &ExternalUpdater::canCheckForUpdatesChanged, this,
                    &MainWindow::updatesAllowedChanged);
    }
}

void MainWindow::retranslateUi()
{
    m_ui->retranslateUi(this);
    // The generated code has just put the raw texts back, so the name must be filled in after each
    // call. The help button is not in the help menu and is added to the list. Calling `arg` on a
    // text without a placeholder would print a warning.
    for (QAction* action : m_ui->helpMenu->actions() + QList<QAction*>{m_ui->actionHelpButton}) {
        if (action->text().contains("%1"))
            action->setText(action->text().arg(BuildConfig.displayName));
        if (action->toolTip().contains("%1"))
            action->setToolTip(action->toolTip().arg(BuildConfig.displayName));
    }

    // These texts are made in code and not by the generated class, so they need their own update.
    defaultAccountChanged();
    updateNewsLabel();
    updateStatusCenter();
}

void MainWindow::processURLs(const QList<QUrl>& urls)
{
    // URLs from outside and those dropped on the browser go through the same queue.
    m_imports->processURLs(urls);
}

/// Watches the keys that are pressed on the instances.
bool MainWindow::eventFilter(QObject* watched, QEvent* event)
{
    // Only observes the event: the result comes from the base class, so the keys still reach the
    // instances.
    m_konamiDetector->input(event);
    return QMainWindow::eventFilter(watched, event);
}

void MainWindow::konamiTriggered()
{
    // The placeholders are the end point of the gradient: (1, 0) runs from left to right, (0, 1)
    // from top to bottom and (1, 1) diagonally.
    const QString gradient =
        "background-color: qlineargradient(spread:pad, x1:0, y1:0, x2:%1, y2:%2, stop:0 rgba(125, 0, 0, 255), "
        "stop:0.166 rgba(125, 125, 0, 255), stop:0.333 rgba(0, 125, 0, 255), stop:0.5 rgba(0, 125, 125, 255), "
        "stop:0.666 rgba(0, 0, 125, 255), stop:0.833 rgba(125, 0, 125, 255), stop:1 rgba(125, 0, 0, 255));";
    const QString horizontal = gradient.arg("1", "0");
    // The style sheet of the main tool bar serves as the on/off state, so no field is needed. It
    // must be compared before the loop below changes it.
    const bool isOn = m_ui->mainToolBar->styleSheet() == horizontal;

    const std::pair<QWidget*, QString> styles[] = {
        {m_ui->mainToolBar, horizontal},
        {m_ui->instanceToolBar, gradient.arg("0", "1")},
        {m_ui->centralWidget, gradient.arg("1", "1")},
        {m_ui->newsToolBar, horizontal},
        {m_ui->statusBar, horizontal},
    };
    // Turning the mode off sets empty style sheets, so a sheet that one of these widgets had
    // before is not restored.
    for (const auto& [widget, style] : styles)
        widget->setStyleSheet(isOn ? QString() : style);
    qDebug() << (isOn ? "Super Secret Mode DEACTIVATED!" : "Super Secret Mode ACTIVATED!");
}
