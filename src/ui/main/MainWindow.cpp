// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/MainWindow.h"

#include "accounts/AccountList.h"
#include "appearance/IconList.h"
#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "core/ExternalUpdater.h"
#include "core/SettingsObject.h"
#include "instances/InstanceList.h"
#include "ui/common/GuiUtil.h"
#include "ui/common/InstanceProxyModel.h"
#include "ui/common/InstanceRename.h"
#include "ui/common/LabeledToolButton.h"
#include "ui/common/ListViewDelegate.h"
#include "ui/main/InstanceView.h"
#include "ui/main/KonamiCode.h"
#include "ui/main/NewsChecker.h"
#include "ui_MainWindow.h"

#include <QLabel>
#include <QMenu>
#include <QPainter>
#include <QShortcut>
#include <QStyleOptionToolButton>
#include <QToolButton>

namespace {

/// Opens the menu of the action as soon as its button is pressed.
void popUpAtOnce(const QToolBar& bar, QAction* action)
{
    qobject_cast<QToolButton*>(bar.widgetForAction(action))->setPopupMode(QToolButton::InstantPopup);
}

// Both show the beginning of a text that is too long for them, so that the window needs no room for all of it.

class HeadlineButton : public QToolButton
{
public:
    using QToolButton::QToolButton;

    QSize minimumSizeHint() const override { return {100, QToolButton::minimumSizeHint().height()}; }

protected:
    void initStyleOption(QStyleOptionToolButton* option) const override
    {
        QToolButton::initStyleOption(option);
        const int room = width() - option->iconSize.width() - 3 * style()->pixelMetric(QStyle::PM_ButtonMargin);
        option->text = fontMetrics().elidedText(option->text, Qt::ElideRight, room, Qt::TextShowMnemonic);
    }
};

class DescriptionLabel : public QLabel
{
public:
    using QLabel::QLabel;

    QSize minimumSizeHint() const override { return {100, QLabel::minimumSizeHint().height()}; }

protected:
    bool event(QEvent* event) override
    {
        if (event->type() == QEvent::ToolTip)
            setToolTip("<span>" + text().toHtmlEscaped() + "</span>");
        return QLabel::event(event);
    }

    void paintEvent(QPaintEvent*) override
    {
        QPainter painter(this);
        const QRect room = rect().adjusted(indent(), 0, 0, 0);
        const QString shown = fontMetrics().elidedText(text(), Qt::ElideRight, room.width());
        style()->drawItemText(&painter, room, Qt::AlignVCenter, palette(), isEnabled(), shown, foregroundRole());
    }
};

QWidget* makeToolBarSpacer(QWidget* parent)
{
    auto* spacer = new QWidget(parent);
    spacer->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    return spacer;
}

} // namespace

MainWindow::MainWindow(QWidget* parent) : QMainWindow(parent), m_ui(std::make_unique<Ui::MainWindow>())
{
    setAttribute(Qt::WA_DeleteOnClose);
    m_ui->setupUi(this);
    setWindowIcon(AppServices::instance()->logo());
    setWindowTitle(QGuiApplication::applicationDisplayName());
    setAccessibleName(BuildConfig.displayName);
    setUnifiedTitleAndToolBarOnMac(true);

    setUpInstanceView();
    setUpInstanceToolBar();
    setUpMenus();
    setUpShortcuts();
    setUpStatusBar();
    setUpNews();
    setUpSwitches();
    connectActions();
    connectServices();

    updateMainToolBar();
    retranslateUi();
    selectionBad(); // which selects the instance of the last time
    m_instanceView->setFocus();
}

MainWindow::~MainWindow() = default;

void MainWindow::setUpInstanceView()
{
    InstanceList* instances = AppServices::instance()->instances();
    m_sortProxy = new InstanceProxyModel(this);
    m_sortProxy->setSourceModel(instances);
    m_sortProxy->sort(0);

    m_instanceView = new InstanceView(m_ui->centralWidget);
    m_instanceView->setSelectionMode(QAbstractItemView::SingleSelection);
    m_instanceView->setFrameShape(QFrame::NoFrame);
    m_instanceView->setAttribute(Qt::WA_MacShowFocusRect, false);
    m_instanceView->setContextMenuPolicy(Qt::CustomContextMenu);
    m_instanceView->installEventFilter(this);
    m_instanceView->groupCollapseQuery = [instances](const QString& group) {
        return instances->isGroupCollapsed(group);
    };
    auto* delegate = new ListViewDelegate(this);
    m_instanceView->setItemDelegate(delegate);
    m_instanceView->setModel(m_sortProxy);
    m_ui->horizontalLayout->addWidget(m_instanceView);

    connect(delegate, &ListViewDelegate::textChanged, this, &MainWindow::instanceRenamed);
    connect(m_sortProxy, &QAbstractItemModel::dataChanged, this, &MainWindow::instanceDataChanged);
    connect(m_instanceView, &InstanceView::groupStateChanged, instances, &InstanceList::on_GroupStateChanged);
    connect(m_instanceView, &InstanceView::droppedURLs, this, &MainWindow::processURLs, Qt::QueuedConnection);
    connect(m_instanceView, &QWidget::customContextMenuRequested, this, &MainWindow::showInstanceContextMenu);
    connect(m_instanceView, &QAbstractItemView::activated, this, &MainWindow::instanceActivated);
    connect(m_instanceView->selectionModel(), &QItemSelectionModel::currentChanged, this, &MainWindow::instanceChanged);
}

void MainWindow::setUpInstanceToolBar()
{
    WideBar* bar = m_ui->instanceToolBar;
    connect(bar, &QToolBar::orientationChanged, bar, [bar] { bar->setOrientation(Qt::Vertical); });

    m_changeIconButton = new LabeledToolButton(this);
    m_changeIconButton->setObjectName("changeIconButton");
    connect(m_changeIconButton, &QToolButton::clicked, this, &MainWindow::on_actionChangeInstIcon_triggered);
    m_renameButton = new LabeledToolButton(this);
    m_renameButton->setObjectName("renameButton");
    connect(m_renameButton, &QToolButton::clicked, this, &MainWindow::on_actionRenameInstance_triggered);
    for (LabeledToolButton* button : {m_changeIconButton, m_renameButton}) {
        button->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
        bar->insertWidgetBefore(m_ui->actionLaunchInstance, button);
    }
    m_renameButton->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred); // a long name must not widen the bar
    bar->insertSeparator(m_ui->actionLaunchInstance);

    AppServices::instance()->settings()->getOrRegisterSetting("WideBarVisibility_instanceToolBar", {});
    bar->setVisibilityState(GuiUtil::storedWindowState("WideBarVisibility_instanceToolBar"));
    for (QAction* action : {m_ui->newsToolBar->toggleViewAction(), bar->toggleViewAction(), m_ui->actionToggleStatusBar,
                            m_ui->actionLockToolbars})
        bar->addContextMenuAction(action);
}

void MainWindow::setUpMenus()
{
    m_ui->actionFoldersButton->setMenu(m_ui->foldersMenu);
    popUpAtOnce(*m_ui->mainToolBar, m_ui->actionFoldersButton);

    auto* helpButtonMenu = new QMenu(this);
    helpButtonMenu->setToolTipsVisible(true);
    helpButtonMenu->addActions(m_ui->helpMenu->actions());
    helpButtonMenu->removeAction(m_ui->actionCheckUpdate); // the tool bar has it
    m_ui->actionHelpButton->setMenu(helpButtonMenu);
    popUpAtOnce(*m_ui->mainToolBar, m_ui->actionHelpButton);

    // Not the same menu twice: the keys in it must also work while the tool bar is hidden.
    m_ui->actionAccountsButton->setMenu(new QMenu(this));
    for (QMenu* menu : {m_ui->accountsMenu, m_ui->actionAccountsButton->menu()})
        menu->setStyleSheet("QMenu { menu-scrollable: 1; }");
    popUpAtOnce(*m_ui->mainToolBar, m_ui->actionAccountsButton);
    m_ui->mainToolBar->insertWidget(m_ui->actionAccountsButton, makeToolBarSpacer(this));

    auto* exportMenu = new QMenu(this);
    exportMenu->addAction(m_ui->actionExportInstanceZip);
    m_ui->actionExportInstance->setMenu(exportMenu);
    connect(m_ui->actionExportInstance, &QAction::triggered, this, &MainWindow::showExportMenu);

    m_ui->viewMenu->addAction(m_ui->instanceToolBar->toggleViewAction());
    m_ui->viewMenu->addAction(m_ui->newsToolBar->toggleViewAction());
    if (qEnvironmentVariable("XDG_CURRENT_DESKTOP") == "gamescope") // which has no title bars
        m_ui->mainToolBar->addAction(m_ui->actionCloseWindow);

    m_ui->actionReportBug->setVisible(!BuildConfig.bugTrackerURL.isEmpty());
    m_ui->actionMATRIX->setVisible(!BuildConfig.matrixURL.isEmpty());
    m_ui->actionDISCORD->setVisible(!BuildConfig.discordURL.isEmpty());
    m_ui->actionREDDIT->setVisible(!BuildConfig.subredditURL.isEmpty());
    m_ui->actionCheckUpdate->setVisible(AppServices::updaterEnabled());
    m_ui->actionViewJavaFolder->setEnabled(BuildConfig.javaDownloaderEnabled);
    m_ui->actionUndoTrashInstance->setEnabled(AppServices::instance()->instances()->trashedSomething());
}

void MainWindow::setUpShortcuts()
{
    m_ui->actionAddInstance->setShortcuts(QKeySequence::New);
    m_ui->actionSettings->setShortcuts(QKeySequence::Preferences);
    m_ui->actionUndoTrashInstance->setShortcuts(QKeySequence::Undo);
    m_ui->actionCloseWindow->setShortcuts(QKeySequence::Close);
    // Only the first key of the platform: others of them are taken here.
    m_ui->actionDeleteInstance->setShortcuts({QKeySequence(tr("Backspace")), QKeySequence(QKeySequence::Delete)});

    // The keys also work while the menu bar or a tool bar is hidden.
    addActions(m_ui->fileMenu->actions() + m_ui->editMenu->actions());

    auto* quit = new QShortcut(this);
    quit->setKeys(QKeySequence::Quit);
    connect(quit, &QShortcut::activated, qApp, &QCoreApplication::quit); // which asks the windows

    m_konamiDetector = new KonamiCode(this);
    connect(m_konamiDetector, &KonamiCode::triggered, this, &MainWindow::konamiTriggered);
}

void MainWindow::setUpStatusBar()
{
    m_statusLabel = new DescriptionLabel(this);
    m_statusLabel->setTextFormat(Qt::PlainText);
    m_statusLabel->setIndent(6); // else the text touches the window's edge
    m_playtimeLabel = new QLabel(this);
    statusBar()->addPermanentWidget(m_statusLabel, 1);
    statusBar()->addPermanentWidget(m_playtimeLabel, 0);
}

void MainWindow::setUpNews()
{
    m_newsChecker = new NewsChecker(AppServices::instance()->network(), BuildConfig.newsFeedURL, this);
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

    m_newsChecker->reloadNews();
}

void MainWindow::setUpSwitches()
{
    const std::tuple<QAction*, const char*, void (MainWindow::*)(bool)> switches[] = {
        {m_ui->actionCAT, "TheCat", &MainWindow::onCatToggled},
        {m_ui->actionToggleStatusBar, "StatusBarVisible", &MainWindow::setStatusBarVisibility},
        {m_ui->actionLockToolbars, "ToolbarsLocked", &MainWindow::lockToolbars},
    };
    for (const auto& [action, setting, handler] : switches) {
        const bool isOn = AppServices::instance()->settings()->get(setting).toBool();
        action->setChecked(isOn);
        (this->*handler)(isOn);
        connect(action, &QAction::toggled, this, handler);
    }
}

void MainWindow::connectActions()
{
    const std::pair<QAction*, void (MainWindow::*)()> handlers[] = {
        {m_ui->actionAddInstance, &MainWindow::on_actionAddInstance_triggered},
        {m_ui->actionLaunchInstance, &MainWindow::on_actionLaunchInstance_triggered},
        {m_ui->actionKillInstance, &MainWindow::on_actionKillInstance_triggered},
        {m_ui->actionRenameInstance, &MainWindow::on_actionRenameInstance_triggered},
        {m_ui->actionChangeInstGroup, &MainWindow::on_actionChangeInstGroup_triggered},
        {m_ui->actionChangeInstIcon, &MainWindow::on_actionChangeInstIcon_triggered},
        {m_ui->actionEditInstance, &MainWindow::on_actionEditInstance_triggered},
        {m_ui->actionViewSelectedInstFolder, &MainWindow::on_actionViewSelectedInstFolder_triggered},
        {m_ui->actionDeleteInstance, &MainWindow::on_actionDeleteInstance_triggered},
        {m_ui->actionCopyInstance, &MainWindow::on_actionCopyInstance_triggered},
        {m_ui->actionExportInstanceZip, &MainWindow::on_actionExportInstanceZip_triggered},
        {m_ui->actionUndoTrashInstance, &MainWindow::undoTrashInstance},

        {m_ui->actionViewInstanceFolder, &MainWindow::on_actionViewInstanceFolder_triggered},
        {m_ui->actionViewLauncherRootFolder, &MainWindow::on_actionViewLauncherRootFolder_triggered},
        {m_ui->actionViewCentralModsFolder, &MainWindow::on_actionViewCentralModsFolder_triggered},
        {m_ui->actionViewSkinsFolder, &MainWindow::on_actionViewSkinsFolder_triggered},
        {m_ui->actionViewIconsFolder, &MainWindow::on_actionViewIconsFolder_triggered},
        {m_ui->actionViewLogsFolder, &MainWindow::on_actionViewLogsFolder_triggered},
        {m_ui->actionViewIconThemeFolder, &MainWindow::on_actionViewIconThemeFolder_triggered},
        {m_ui->actionViewCatPackFolder, &MainWindow::on_actionViewCatPackFolder_triggered},
        {m_ui->actionViewJavaFolder, &MainWindow::on_actionViewJavaFolder_triggered},

        {m_ui->actionMoreNews, &MainWindow::on_actionMoreNews_triggered},
        {m_ui->actionSettings, &MainWindow::on_actionSettings_triggered},
        {m_ui->actionManageAccounts, &MainWindow::on_actionManageAccounts_triggered},
        {m_ui->actionReportBug, &MainWindow::on_actionReportBug_triggered},
        {m_ui->actionDISCORD, &MainWindow::on_actionDISCORD_triggered},
        {m_ui->actionMATRIX, &MainWindow::on_actionMATRIX_triggered},
        {m_ui->actionREDDIT, &MainWindow::on_actionREDDIT_triggered},
        {m_ui->actionAbout, &MainWindow::on_actionAbout_triggered},
        {m_ui->actionClearMetadata, &MainWindow::on_actionClearMetadata_triggered},
        {m_ui->actionAddToPATH, &MainWindow::on_actionAddToPATH_triggered},
        {m_ui->actionOpenWiki, &MainWindow::on_actionOpenWiki_triggered},
    };
    for (const auto& [action, handler] : handlers)
        connect(action, &QAction::triggered, this, handler);

    const AppServices* services = AppServices::instance();
    connect(m_ui->actionViewLog, &QAction::triggered, services, &AppServices::showLogWindow);
    connect(m_ui->actionCloseWindow, &QAction::triggered, services, &AppServices::closeCurrentWindow);
}

void MainWindow::connectServices()
{
    AppServices* services = AppServices::instance();
    connect(services, &AppServices::currentCatChanged, this, &MainWindow::onCatChanged);
    connect(services, &AppServices::globalSettingsApplied, this, &MainWindow::globalSettingsClosed);
    connect(services->icons(), &IconList::iconUpdated, this, &MainWindow::iconUpdated);
    connect(services->instances(), &InstanceList::dataIsInvalid, this, &MainWindow::selectionBad);
    connect(services->instances(), &InstanceList::instanceSelectRequest, this, &MainWindow::instanceSelectRequest);
    connect(services->accounts(), &AccountList::defaultAccountChanged, this, &MainWindow::defaultAccountChanged);
    connect(services->accounts(), &AccountList::listChanged, this, &MainWindow::defaultAccountChanged);

    if (AppServices::updaterEnabled()) {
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
    m_changeIconButton->setAccessibleName(m_ui->actionChangeInstIcon->text());
    m_changeIconButton->setToolTip(m_ui->actionChangeInstIcon->toolTip());
    m_renameButton->setToolTip(m_ui->actionRenameInstance->toolTip());

    for (QAction* action : m_ui->helpMenu->actions() + QList<QAction*>{m_ui->actionHelpButton}) {
        if (action->text().contains("%1"))
            action->setText(action->text().arg(BuildConfig.displayName));
        if (action->toolTip().contains("%1"))
            action->setToolTip(action->toolTip().arg(BuildConfig.displayName));
    }

    m_playtimeLabel->setText(tr("Total playtime: 0s"));
    defaultAccountChanged();
    updateNewsLabel();
    updateStatusCenter();
    refreshCurrentInstance();
}

void MainWindow::instanceRenamed(const QString& oldName, const QString& newName)
{
    // The instance gets its new name only after this, and the selection may have moved on when the folder's turn comes.
    QMetaObject::invokeMethod(
        this, [=, this, instance = m_currentInstance] { renameFolderToo(instance, oldName, newName); },
        Qt::QueuedConnection);
}

void MainWindow::renameFolderToo(const QPointer<BaseInstance>& instance, const QString& oldName, const QString& newName)
{
    if (!instance)
        return;
    const QString oldId = instance->id();
    const QPointer<MainWindow> self(this);
    const QString newRoot = askToUpdateInstanceDirName(instance, oldName, newName, this);
    if (newRoot.isEmpty())
        return;

    // The list takes the folder for another instance.
    const QString newId = QFileInfo(newRoot).fileName();
    InstanceList* instances = AppServices::instance()->instances();
    const QString group = instances->getInstanceGroup(oldId);
    if (!group.isEmpty())
        instances->setInstanceGroup(oldId, {});
    instances->loadList();
    if (self)
        instanceSelectRequest(newId);
    if (!group.isEmpty())
        instances->setInstanceGroup(newId, group);
}

void MainWindow::showExportMenu()
{
    for (QObject* place : m_ui->actionExportInstance->associatedObjects()) {
        if (auto* button = qobject_cast<QToolButton*>(place))
            return button->showMenu();
    }
}

void MainWindow::konamiTriggered()
{
    const QString gradient =
        "background-color: qlineargradient(spread:pad, x1:0, y1:0, x2:%1, y2:%2, stop:0 rgba(125, 0, 0, 255), "
        "stop:0.166 rgba(125, 125, 0, 255), stop:0.333 rgba(0, 125, 0, 255), stop:0.5 rgba(0, 125, 125, 255), "
        "stop:0.666 rgba(0, 0, 125, 255), stop:0.833 rgba(125, 0, 125, 255), stop:1 rgba(125, 0, 0, 255));";
    const QString horizontal = gradient.arg("1", "0");
    const bool isOn = m_ui->mainToolBar->styleSheet() == horizontal;

    const std::pair<QWidget*, QString> styles[] = {
        {m_ui->mainToolBar, horizontal},
        {m_ui->instanceToolBar, gradient.arg("0", "1")},
        {m_ui->centralWidget, gradient.arg("1", "1")},
        {m_ui->newsToolBar, horizontal},
        {m_ui->statusBar, horizontal},
    };
    for (const auto& [widget, style] : styles)
        widget->setStyleSheet(isOn ? QString() : style);
    qDebug() << (isOn ? "Super Secret Mode DEACTIVATED!" : "Super Secret Mode ACTIVATED!");
}
