// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/MainWindow.h"

#include "core/BuildConfig.h"
#include "ui/common/BasePage.h"
#include "ui/common/LauncherWindows.h"
#include "ui/common/WindowState.h"
#include "ui/community/CommunityHost.h"
#include "ui/instance/InstancePageProvider.h"
#include "ui/instance/InstanceWindow.h"
#include "ui/main/InstanceBrowser.h"
#include "ui_MainWindow.h"

#include <QStackedWidget>
#include <QTimer>

// Switches the window between two views in m_viewStack, the instance browser and the community,
// and keeps tool bars, menus and status bar in step. The stack's current widget is the record of
// which view is in front. switchView() saves or restores the tool bars around a change, then gives
// the menus their instance through updateMenuTarget(). The way back runs through showInstances(),
// which stops if the community can't save its pages. setUpCommunity() needs the browser and the
// stack to exist; without a site it leaves m_community null, and the public methods test for that.
void MainWindow::setUpCommunity()
{
    const bool hasSite = !BuildConfig.siteBaseURL.isEmpty();
    for (QAction* action : {m_ui->actionShowCommunity, m_ui->actionShowInstances})
        action->setVisible(hasSite);
    if (!hasSite)
        return;

    m_community =
        new CommunityHost([this](BaseInstance* instance) { return closeWindowAndCreatePages(instance); }, m_viewStack);
    m_community->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored); // takes no room yet
    m_viewStack->addWidget(m_community);
    const QSize maxSize = WindowState::maxWindowSize(*this);
    // Both sizes are cut to the same maximum, so the minimum can't exceed the size. With room for
    // 960 x 700, the minimum becomes 960 x 680 and the window 960 x 700.
    setMinimumSize(QSize(1000, 680).boundedTo(maxSize));
    resize(QSize(1120, 760).boundedTo(maxSize));

    m_ui->actionShowCommunity->setIcon(QIcon(":/tarnwick/icon.png"));
    addAction(m_ui->actionShowCommunity); // its shortcut also works while the menu bar is hidden
    connect(m_ui->actionShowCommunity, &QAction::triggered, m_community, &CommunityHost::showTarnwickHome);
    connect(m_ui->actionShowInstances, &QAction::triggered, this, &MainWindow::showInstances);
    connect(m_browser, &InstanceBrowser::instanceCreated, this, &MainWindow::showInstances);
    connect(m_community, &CommunityHost::showRequested, this, [this] { switchView(m_community); });
    connect(m_community, &CommunityHost::instancesRequested, this, &MainWindow::showInstances);
    connect(m_community, &CommunityHost::shownInstanceChanged, this, &MainWindow::updateMenuTarget);
}

/// Creates the instance's pages for the community. Closes a window that the instance has of its own, as the pages of
/// both would overwrite each other's changes.
QList<BasePage*> MainWindow::closeWindowAndCreatePages(BaseInstance* instance)
{
    if (auto* const window = InstanceWindow::find(instance->id())) {
        const BasePage* const page = window->selectedPage();
        const QString id = page ? page->id() : QString();
        // If the window agrees to close, the zero timer opens the same page in the community, but
        // only after this callback has returned its pages there. The page's id is read beforehand,
        // as the window may be gone after close().
        if (window->close())
            QTimer::singleShot(0, m_community, [this, id] { m_community->showTarnwickTools(id); });
    }
    return InstancePageProvider(instance).getPages();
}

bool MainWindow::isCommunityInFront() const
{
    return m_viewStack->currentWidget() != m_browser;
}

/// Shows the community or the instances. The tool bars are for the instances only, and otherwise hidden.
void MainWindow::switchView(QWidget* view)
{
    // This also guards the saved state: a second switch to the community would save the tool bars
    // while they are hidden, and the way back would restore them hidden.
    if (view == m_viewStack->currentWidget())
        return;
    const bool showsInstances = view == m_browser;
    if (!showsInstances)
        m_savedToolBarState = saveState();
    // While the community is hidden, it must not take room from the tool bars.
    const QSizePolicy::Policy policy = showsInstances ? QSizePolicy::Ignored : QSizePolicy::Preferred;
    // A QStackedWidget asks for the room of its largest page, hidden or not, but leaves out sizes
    // with the Ignored policy.
    m_community->setSizePolicy(policy, policy);
    m_viewStack->setCurrentWidget(view);

    for (const InstanceBrowser::Action id :
         {InstanceBrowser::Add, InstanceBrowser::Launch, InstanceBrowser::Rename, InstanceBrowser::ChangeGroup,
          InstanceBrowser::Copy, InstanceBrowser::Delete})
        m_browser->action(id)->setVisible(showsInstances);
    for (QAction* action : {m_ui->actionCAT, m_ui->actionToggleStatusBar, m_ui->actionLockToolbars,
                            m_ui->instanceToolBar->toggleViewAction(), m_ui->newsToolBar->toggleViewAction()})
        action->setVisible(showsInstances);

    if (showsInstances)
        restoreState(m_savedToolBarState);
    else
        for (QWidget* bar : std::initializer_list<QWidget*>{m_ui->instanceToolBar, m_ui->newsToolBar})
            bar->hide();
    // saveState() covers the tool bars but not the status bar, so its visibility comes from the
    // check mark, which outlasts hiding the action.
    statusBar()->setVisible(showsInstances && m_ui->actionToggleStatusBar->isChecked());
    // Comes after restoreState(), so that the settings and not an older saved state decide between
    // the main tool bar and the menu bar.
    updateMainToolBar();
    updateMenuTarget();
}

/// Sets the instance for the menus: the selected one, or that of the official pack in the community.
void MainWindow::updateMenuTarget()
{
    if (isCommunityInFront())
        m_browser->setInstanceOverride(m_community->shownInstance());
    else
        m_browser->setInstanceOverride(std::nullopt);
}

QByteArray MainWindow::toolBarState() const
{
    return isCommunityInFront() ? m_savedToolBarState : saveState();
}

void MainWindow::showInstances()
{
    if (!isCommunityInFront() || !m_community->savePagesAndCloseSettings())
        return;
    switchView(m_browser);
    m_browser->setFocus();
}

void MainWindow::editInstance(BaseInstance* instance)
{
    if (isCommunityInFront())
        m_community->showTarnwickTools("mods");
    else
        LauncherWindows::instance()->showInstanceWindow(instance, {});
}

void MainWindow::showTarnwickHome()
{
    if (m_community)
        m_community->showTarnwickHome();
}

bool MainWindow::showTarnwickSettings(const QString& page)
{
    if (m_community)
        m_community->showTarnwickSettings(page);
    // The pointer turns into the answer: false without a community, which tells the caller to use
    // a separate window.
    return m_community;
}

bool MainWindow::showTarnwickInstance(BaseInstance* instance, const QString& page)
{
    return m_community && m_community->showTarnwickInstance(instance, page);
}

bool MainWindow::savePagesOf(const BaseInstance* instance)
{
    return !m_community || m_community->savePagesOf(instance);
}
