// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/MainWindow.h"

#include "accounts/AccountList.h"
#include "core/AppServices.h"
#include "core/SettingsObject.h"
#include "core/TimeFormat.h"
#include "instances/InstanceList.h"
#include "ui/common/LauncherWindows.h"
#include "ui/common/WindowState.h"
#include "ui/community/CommunityHost.h"
#include "ui/main/InstanceBrowser.h"
#include "ui/main/LabeledToolButton.h"
#include "ui/main/NewsDialog.h"
#include "ui_MainWindow.h"

#include <QActionGroup>
#include <QCloseEvent>
#include <QLabel>
#include <QMenu>
#include <QToolButton>

namespace {

// Brings the bars, labels and menus around the instances in line with state that is kept
// elsewhere: the selection of m_browser, the accounts, the news and the settings. The update
// methods read that state afresh and write it to the widgets, so they can be called again at any
// time. Entries of the accounts menu carry a row of the account list, which changeActiveAccount
// turns back into an account; the menu must therefore be rebuilt when the rows change. closeEvent
// stores the layout of the window.
constexpr int noAccountRow = -1;

/// Returns a label for menus and buttons, where a single "&" marks the letter of a shortcut.
QString inUseLabel(const MinecraftAccount& account)
{
    // "A&B" becomes "A&&B", which is drawn as "A&B". Without this, the "&" would disappear and
    // turn the B into a shortcut.
    const QString name = account.displayName().replace('&', "&&");
    return account.isInUse() ? MainWindow::tr("%1 (in use)").arg(name) : name;
}

} // namespace

void MainWindow::showSelectedInstance()
{
    const QPointer instance = m_browser->selectedInstance();
    QString description = tr("No instance selected");
    if (instance) {
        // The QPointer becomes null if the instance is deleted during this call. If just the
        // selection changed, the widgets belong to the newer one, and this call has to leave them
        // alone.
        description = instance->getStatusbarDescription();
        if (!instance || instance != m_browser->selectedInstance()) // the description may run an event loop
            return;
    }

    m_ui->instanceToolBar->setEnabled(instance);
    const QAction* changeIcon = m_browser->action(InstanceBrowser::ChangeIcon);
    m_changeIconButton->setIcon(changeIcon->icon());
    m_changeIconButton->setAccessibleName(changeIcon->text());
    m_changeIconButton->setToolTip(changeIcon->toolTip());
    m_renameButton->setText(instance ? instance->name() : tr("Rename Instance"));
    m_renameButton->setToolTip(m_browser->action(InstanceBrowser::Rename)->toolTip());
    m_statusLabel->setText(description);
    updateStatusCenter();
}

void MainWindow::repopulateAccountsMenu()
{
    // Not deleted at once, as this may run in a signal of an old entry. The group owns the entries.
    if (m_accountEntries)
        m_accountEntries->deleteLater();
    m_accountEntries = new QActionGroup(this);

    QMenu* menu = m_ui->accountsMenu;
    // Takes the old entries out without deleting them: QMenu::clear deletes only actions that the
    // menu itself owns, and these belong to the group or to the form.
    menu->clear();
    const auto addSeparator = [this, menu] {
        // With the group as its parent, a separator goes away together with the entries at the
        // next rebuild.
        auto* separator = new QAction(m_accountEntries);
        separator->setSeparator(true);
        menu->addAction(separator);
    };
    const AccountList* accounts = AppServices::instance()->accounts();
    if (accounts->count() == 0) {
        m_ui->actionNoAccountsAdded->setEnabled(false);
        menu->addAction(m_ui->actionNoAccountsAdded);
    }
    for (int row = 0; row < accounts->count(); ++row) {
        const MinecraftAccount::Ptr account = accounts->at(row);
        auto* entry = new QAction(account->icon(), inUseLabel(*account), m_accountEntries);
        entry->setData(row);
        entry->setCheckable(true);
        entry->setChecked(account == accounts->defaultAccount());
        // Rows count from 0, so row 0 gets Ctrl+1 and row 8 gets Ctrl+9. Later rows get no
        // shortcut, as there is no single digit key for them.
        if (row < 9)
            entry->setShortcut(QKeySequence(tr("Ctrl+%1").arg(row + 1)));
        menu->addAction(entry);
    }

    addSeparator();
    m_ui->actionNoDefaultAccount->setData(noAccountRow);
    m_ui->actionNoDefaultAccount->setChecked(!accounts->defaultAccount());
    // This action belongs to the form and outlives each group. Adding it moves it out of the old
    // group, and as a group is exclusive by default, choosing it unchecks the accounts and the
    // other way round.
    m_accountEntries->addAction(m_ui->actionNoDefaultAccount);
    menu->addAction(m_ui->actionNoDefaultAccount);
    addSeparator();
    menu->addAction(m_ui->actionManageAccounts);

    QMenu* buttonMenu = m_ui->actionAccountsButton->menu();
    buttonMenu->clear();
    // Both menus share the same actions, so check marks agree and a choice in either arrives
    // through the group. The copy has to wait until the first menu is complete.
    buttonMenu->addActions(menu->actions());
    // Each rebuild needs its own connection, as the former one ends with the old group.
    connect(m_accountEntries, &QActionGroup::triggered, this, &MainWindow::changeActiveAccount);
}

void MainWindow::defaultAccountChanged()
{
    // The menu is rebuilt as well, because the check mark and the "(in use)" labels are set only
    // there.
    repopulateAccountsMenu();
    const MinecraftAccount::Ptr account = AppServices::instance()->accounts()->defaultAccount();
    const bool hasName = account && !account->accountData()->profileName().isEmpty();
    m_ui->actionAccountsButton->setText(hasName ? inUseLabel(*account) : tr("Accounts"));
    m_ui->actionAccountsButton->setIcon(hasName ? account->icon() : QIcon::fromTheme("noaccount"));
}

void MainWindow::changeActiveAccount(const QAction* entry)
{
    AccountList* accounts = AppServices::instance()->accounts();
    const int row = entry->data().toInt();
    // noAccountRow is -1 and thus never equals a row of the list. It leads to a null pointer,
    // which leaves no account as the default.
    accounts->setDefaultAccount(row == noAccountRow ? MinecraftAccount::Ptr() : accounts->at(row));
}

void MainWindow::updateNewsLabel()
{
    const auto entries = m_newsChecker->getNewsEntries();
    const bool isLoading = m_newsChecker->isLoadingNews();
    // Entries of an earlier feed remain available during a reload, but do not count as news until
    // it ends. The button is disabled meanwhile and shows the loading text.
    const bool hasNews = !isLoading && !entries.isEmpty();
    m_newsButton->setEnabled(hasNews);
    m_ui->actionMoreNews->setVisible(hasNews);
    if (hasNews)
        m_newsButton->setText(QString(entries.first()->title).replace('&', "&&"));
    else
        m_newsButton->setText(isLoading ? tr("Loading news...") : tr("No news available."));
}

void MainWindow::newsButtonClicked()
{
    NewsDialog dialog(m_newsChecker->getNewsEntries(), this);
    // The one difference from on_actionMoreNews_triggered. It has to come before exec, which
    // returns only when the dialog is closed.
    dialog.toggleArticleList();
    dialog.exec();
}

void MainWindow::on_actionMoreNews_triggered()
{
    NewsDialog dialog(m_newsChecker->getNewsEntries(), this);
    dialog.exec();
}

void MainWindow::checkForUpdates()
{
    if (AppServices::updaterEnabled())
        AppServices::instance()->triggerUpdateCheck();
    else
        qWarning() << "Updater not set up. Cannot check for updates.";
}

void MainWindow::updatesAllowedChanged(bool isAllowed)
{
    if (AppServices::updaterEnabled())
        m_ui->actionCheckUpdate->setEnabled(isAllowed);
}

void MainWindow::updateStatusCenter()
{
    SettingsObject* settings = AppServices::instance()->settings();
    m_playtimeLabel->setVisible(settings->get("ShowGlobalGameTime").toBool());
    const int seconds = AppServices::instance()->instances()->getTotalPlayTime();
    const bool withoutDays = settings->get("ShowGameTimeWithoutDays").toBool();
    m_playtimeLabel->setText(seconds > 0 ? tr("Total playtime: %1").arg(Time::prettifyDuration(seconds, withoutDays))
                                         : tr("Total playtime: 0s"));
}

void MainWindow::setStatusBarVisibility(bool isVisible)
{
    statusBar()->setVisible(isVisible);
    AppServices::instance()->settings()->set("StatusBarVisible", isVisible);
}

void MainWindow::lockToolbars(bool lock)
{
    // The type is spelled out because the tool bars are not all of the same class, so a plain list
    // in braces could not deduce a common one.
    for (QToolBar* bar : std::initializer_list<QToolBar*>{m_ui->mainToolBar, m_ui->instanceToolBar, m_ui->newsToolBar})
        bar->setMovable(!lock);
    AppServices::instance()->settings()->set("ToolbarsLocked", lock);
}

void MainWindow::updateMainToolBar()
{
    const bool hasMenuBar = AppServices::instance()->settings()->get("MenuBarInsteadOfToolBar").toBool();
    // With the setting on, a menu bar inside the window replaces the tool bar. A native menu bar
    // lies outside the window, so the tool bar stays visible beside it. While the community is in
    // front, the menu bar is shown and the tool bar hidden, whatever the setting says.
    m_ui->menuBar->setVisible(hasMenuBar || isCommunityInFront());
    m_ui->mainToolBar->setVisible(!isCommunityInFront() && (m_ui->menuBar->isNativeMenuBar() || !hasMenuBar));
}

void MainWindow::on_actionSettings_triggered()
{
    LauncherWindows::instance()->ShowGlobalSettings(this, "global-settings");
}

void MainWindow::on_actionManageAccounts_triggered()
{
    LauncherWindows::instance()->ShowGlobalSettings(this, "accounts");
}

void MainWindow::globalSettingsClosed()
{
    // Applies the changed settings first, so that the state stored below is taken from the updated
    // tool bars.
    updateMainToolBar();
    updateStatusCenter();
    WindowState::store("MainWindowState", toolBarState());
    update();
}

void MainWindow::changeEvent(QEvent* event)
{
    if (event->type() == QEvent::LanguageChange)
        retranslateUi();
    QMainWindow::changeEvent(event);
}

void MainWindow::closeEvent(QCloseEvent* event)
{
    // The community can refuse to close. This is asked before anything is stored, and isClosing is
    // not emitted then.
    if (m_community && !m_community->prepareToClose()) {
        event->ignore();
        return;
    }
    SettingsObject* settings = AppServices::instance()->settings();
    // Needs the matching resumeSave below, so nothing between the two may return early.
    settings->suspendSave();
    WindowState::store("MainWindowState", toolBarState());
    WindowState::store("MainWindowGeometry", saveGeometry());
    WindowState::store("WideBarVisibility_instanceToolBar", m_ui->instanceToolBar->getVisibilityState());
    settings->resumeSave();
    event->accept();
    emit isClosing();
}

QMenu* MainWindow::createPopupMenu()
{
    QMenu* menu = QMainWindow::createPopupMenu();
    // updateMainToolBar decides whether this bar is visible, and its next call would override a
    // choice made in the menu.
    menu->removeAction(m_ui->mainToolBar->toggleViewAction());
    menu->addAction(m_ui->actionToggleStatusBar);
    menu->addAction(m_ui->actionLockToolbars);
    return menu;
}
