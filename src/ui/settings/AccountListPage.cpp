// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/settings/AccountListPage.h"
#include "ui_AccountListPage.h"

#include "accounts/AccountList.h"
#include "core/AppServices.h"
#include "ui/accounts/ChooseOfflineNameDialog.h"
#include "ui/accounts/MSALoginDialog.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/skins/SkinManageDialog.h"

#include <QMenu>
#include <QPointer>

namespace {

bool supportsMicrosoft()
{
    return AppServices::instance()->capabilities().testFlag(AppServices::SupportsMSA);
}

/// The first account becomes the default one.
void addToAccounts(const MinecraftAccount::Ptr& account)
{
    AccountList* accounts = AppServices::instance()->accounts();
    accounts->addAccount(account);
    // Counted after adding, so 1 means that the new account is the only one.
    if (accounts->count() == 1)
        accounts->setDefaultAccount(account);
}

} // namespace

// The list gets its model before anything asks for the selection. Settings that were applied may
// have changed whether Microsoft accounts are supported, so the texts and the visible buttons are
// then set again. The last call is needed as no selection signal has come yet.
AccountListPage::AccountListPage(QWidget* parent)
    : QMainWindow(parent)
    , m_ui(std::make_unique<Ui::AccountListPage>())
    , m_accounts(AppServices::instance()->accounts())
{
    m_ui->setupUi(this);
    setUpList();
    connectActions();
    connect(AppServices::instance(), &AppServices::globalSettingsApplied, this, &AccountListPage::retranslate);
    retranslate();
    updateButtonStates();
}

AccountListPage::~AccountListPage() = default;

QIcon AccountListPage::icon() const
{
    return QIcon::fromTheme("accounts", QIcon::fromTheme("noaccount"));
}

// The model is set before the selection is connected, because setModel() gives the view a new
// selection model, and a connection to the old one would be lost.
void AccountListPage::setUpList()
{
    VersionListView* view = m_ui->listView;
    view->setEmptyMode(VersionListView::EmptyText);
    view->setModel(m_accounts);
    view->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    // Overrides the mode that the line above has set for all columns, so the name takes the
    // remaining width.
    view->header()->setSectionResizeMode(AccountList::NameColumn, QHeaderView::Stretch);

    connect(view->selectionModel(), &QItemSelectionModel::selectionChanged, this, &AccountListPage::updateButtonStates);
    connect(view, &QWidget::customContextMenuRequested, this, &AccountListPage::ShowContextMenu);
    // Activating a row, such as by a double click or Enter, makes its account the default one.
    connect(view, &QAbstractItemView::activated, this,
            [this](const QModelIndex& index) { m_accounts->setDefaultAccount(m_accounts->at(index.row())); });
    for (const auto signal :
         {&AccountList::listChanged, &AccountList::listActivityChanged, &AccountList::defaultAccountChanged})
        connect(m_accounts, signal, this, &AccountListPage::listChanged);
    // Queued, as the account only gets its new status, which may be wider, after this signal.
    connect(
        m_accounts, &AccountList::listActivityChanged, view,
        [view] { view->resizeColumnToContents(AccountList::StatusColumn); }, Qt::QueuedConnection);
}

void AccountListPage::connectActions()
{
    using Page = AccountListPage;
    connect(m_ui->actionAddMicrosoft, &QAction::triggered, this, &Page::on_actionAddMicrosoft_triggered);
    connect(m_ui->actionAddOffline, &QAction::triggered, this, &Page::on_actionAddOffline_triggered);
    connect(m_ui->actionRefresh, &QAction::triggered, this, &Page::on_actionRefresh_triggered);
    connect(m_ui->actionRemove, &QAction::triggered, this, &Page::on_actionRemove_triggered);
    connect(m_ui->actionSetDefault, &QAction::triggered, this, &Page::on_actionSetDefault_triggered);
    connect(m_ui->actionNoDefault, &QAction::triggered, this, &Page::on_actionNoDefault_triggered);
    connect(m_ui->actionMoveUp, &QAction::triggered, this, &Page::on_actionMoveUp_triggered);
    connect(m_ui->actionMoveDown, &QAction::triggered, this, &Page::on_actionMoveDown_triggered);
    connect(m_ui->actionManageSkins, &QAction::triggered, this, &Page::on_actionManageSkins_triggered);
}

void AccountListPage::retranslate()
{
    // Comes first, as it overwrites texts that are set below, such as the tool tip.
    m_ui->retranslateUi(this);
    m_ui->actionAddMicrosoft->setVisible(supportsMicrosoft());
    // The text about the missing client ID belongs only to the second case, as "+" binds more
    // tightly than "?:".
    m_ui->listView->setEmptyString(
        supportsMicrosoft()
            ? tr("Welcome!\nIf you're new here, you can select the \"Add Microsoft\" button to link your "
                 "Microsoft account.")
            : tr("Welcome!\nIf you're new here, you can select the \"Add Offline\" button to choose a "
                 "name to play with.") +
                  "\n\n" + MSALoginDialog::missingClientIdText());
    if (!supportsMicrosoft())
        m_ui->actionAddMicrosoft->setToolTip(tr("No Microsoft Authentication client ID was set."));
}

void AccountListPage::changeEvent(QEvent* event)
{
    // Qt sends this event when a translator is installed or removed.
    if (event->type() == QEvent::LanguageChange)
        retranslate();
    QMainWindow::changeEvent(event);
}

/// Removes the entry that hides the tool bar, as players could not show it again.
QMenu* AccountListPage::createPopupMenu()
{
    // The caller owns the menu. Removing the action only takes it out of this menu and leaves the
    // tool bar's own action alone.
    QMenu* menu = QMainWindow::createPopupMenu();
    menu->removeAction(m_ui->toolBar->toggleViewAction());
    return menu;
}

void AccountListPage::ShowContextMenu(const QPoint& position)
{
    QMenu* menu = m_ui->toolBar->createContextMenu(this, tr("Context menu"));
    // popup() returns at once, so the menu has to delete itself when it closes.
    menu->setAttribute(Qt::WA_DeleteOnClose);
    // The position is relative to the viewport and not to the whole view, which also has a header.
    menu->popup(m_ui->listView->viewport()->mapToGlobal(position));
}

QModelIndex AccountListPage::selectedIndex() const
{
    // Without a selection, value(0) returns an invalid index, whose row is -1.
    return m_ui->listView->selectionModel()->selectedIndexes().value(0);
}

MinecraftAccount::Ptr AccountListPage::selectedAccount() const
{
    // An invalid index has no data, so this returns null when nothing is selected. The callers
    // test for that.
    return selectedIndex().data(AccountList::AccountPointerRole).value<MinecraftAccount::Ptr>();
}

// An active account allows none of the four account actions. An idle offline account can be
// removed or made the default; an idle online one also allows skins and, unless it is in use, a
// refresh.
void AccountListPage::updateButtonStates()
{
    const MinecraftAccount::Ptr account = selectedAccount();
    const bool isIdle = account && !account->isActive();
    const bool isOnline = isIdle && account->accountData()->type != AccountType::Offline;
    m_ui->actionRefresh->setEnabled(isOnline && !account->isInUse());
    m_ui->actionManageSkins->setEnabled(isOnline);
    m_ui->actionRemove->setEnabled(isIdle);
    m_ui->actionSetDefault->setEnabled(isIdle);

    const int row = selectedIndex().row();
    m_ui->actionMoveUp->setEnabled(row > 0);
    // The test for -1 is needed, as -1 is also less than the last row. With three accounts, row 0
    // can only move down, row 2 only up, and no selection allows neither.
    m_ui->actionMoveDown->setEnabled(row != -1 && row < m_accounts->count() - 1);

    const bool hasDefault = m_accounts->defaultAccount() != nullptr;
    m_ui->actionNoDefault->setEnabled(hasDefault);
    // The action works as a check mark: it is checked while there is no default account.
    m_ui->actionNoDefault->setChecked(!hasDefault);
}

void AccountListPage::on_actionAddMicrosoft_triggered()
{
    // Null means that the login gave no account, and then the list stays as it is.
    if (const MinecraftAccount::Ptr account = MSALoginDialog::newAccount(this))
        addToAccounts(account);
}

void AccountListPage::on_actionAddOffline_triggered()
{
    ChooseOfflineNameDialog dialog(tr("Please enter your desired username to add your offline account."), this);
    if (dialog.exec() != QDialog::Accepted)
        return;
    const MinecraftAccount::Ptr account = MinecraftAccount::createOffline(dialog.getUsername());
    account->login()->start();
    addToAccounts(account);
}

void AccountListPage::on_actionRefresh_triggered()
{
    const MinecraftAccount::Ptr account = selectedAccount();
    if (!account)
        return;
    // Captures the id and not the account, so the list looks the account up when the secrets are
    // unlocked, which can be later.
    account->accountData()->unlockSecrets(
        m_accounts, [accounts = m_accounts, id = account->accountData()->internalId] { accounts->requestRefresh(id); });
}

void AccountListPage::on_actionRemove_triggered()
{
    // The question runs an event loop, in which rows can move or vanish. A persistent index
    // follows its row, where a plain one could end up at another account. It becomes invalid if
    // the row is removed.
    const QPersistentModelIndex asked = selectedIndex();
    if (CustomMessageBox::confirm(this, tr("Remove account?"), tr("Do you really want to delete this account?")))
        m_accounts->removeAccount(asked);
}

void AccountListPage::on_actionSetDefault_triggered()
{
    if (const MinecraftAccount::Ptr account = selectedAccount())
        m_accounts->setDefaultAccount(account);
}

void AccountListPage::on_actionNoDefault_triggered()
{
    // A null account stands for having no default.
    m_accounts->setDefaultAccount({});
}

// Asks for the selected index a second time, as the account may be in another row after the move.
void AccountListPage::moveSelected(int delta)
{
    m_accounts->moveAccount(selectedIndex(), delta);
    m_ui->listView->scrollTo(selectedIndex());
}

void AccountListPage::on_actionManageSkins_triggered()
{
    // The dialog opens once the secrets are unlocked. The lambda holds the account until then,
    // even if the selection changes.
    if (const MinecraftAccount::Ptr account = selectedAccount())
        account->accountData()->unlockSecrets(this, [this, account] { manageSkinsOf(account); });
}

void AccountListPage::manageSkinsOf(const MinecraftAccount::Ptr& account)
{
    if (findChild<SkinManageDialog*>()) // the player has clicked twice before the key store was open
        return;
    const QPointer<AccountListPage> page(this);
    // Being a child of this page is what lets the search above find a dialog that is already open.
    SkinManageDialog dialog(this, account);
    if (page)
        dialog.exec();
}
