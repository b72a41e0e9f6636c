// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "accounts/MinecraftAccount.h"
#include "ui/common/BasePage.h"

#include <QMainWindow>

#include <memory>

// The page is a main window of its own inside the settings, so the form's actions can sit around
// the list of accounts. Most action handlers are declared here and defined elsewhere, but both
// moves share `moveSelected`, which takes -1 for up and 1 for down. `listChanged` only passes on
// to `updateButtonStates`.
class AccountList;

namespace Ui {
class AccountListPage;
}

/// The page with the player's accounts. Changes are applied at once.
class AccountListPage : public QMainWindow, public BasePage
{
    Q_OBJECT

public:
    explicit AccountListPage(QWidget* parent = nullptr);
    // Must be defined where `Ui::AccountListPage` is complete, since `m_ui` deletes an object of
    // that type.
    ~AccountListPage() override;

    QString id() const override { return "accounts"; }
    QString displayName() const override { return tr("Accounts"); }
    QIcon icon() const override;
    QString helpPage() const override { return "getting-started/adding-an-account"; }
    void retranslate() override;

protected:
    void changeEvent(QEvent* event) override;
    QMenu* createPopupMenu() override;

private:
    void setUpList();
    void connectActions();
    void updateButtonStates();
    void listChanged() { updateButtonStates(); }
    void ShowContextMenu(const QPoint& position);

    void on_actionAddMicrosoft_triggered();
    void on_actionAddOffline_triggered();
    void on_actionRefresh_triggered();
    void on_actionRemove_triggered();
    void on_actionSetDefault_triggered();
    void on_actionNoDefault_triggered();
    void on_actionMoveUp_triggered() { moveSelected(-1); }
    void on_actionMoveDown_triggered() { moveSelected(1); }
    void moveSelected(int delta);
    void on_actionManageSkins_triggered();
    void manageSkinsOf(const MinecraftAccount::Ptr& account);

    /// Invalid when nothing is selected.
    QModelIndex selectedIndex() const;
    MinecraftAccount::Ptr selectedAccount() const;

    std::unique_ptr<Ui::AccountListPage> m_ui;
    // Set once by the constructor and not deleted through this pointer, unlike `m_ui`.
    AccountList* const m_accounts;
};
