// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "accounts/MinecraftAccount.h"
#include "net/JsonRequest.h"
#include "ui/common/Dialog.h"

#include <QTimer>

#include <memory>

namespace Ui {
class ProfileSetupDialog;
}

/// Creates the game profile of an account that has none. While the player types a name, the game services tell whether
/// it is free. The dialog is accepted once the profile exists.
class ProfileSetupDialog : public Dialog
{
    Q_OBJECT

public:
    explicit ProfileSetupDialog(MinecraftAccount::Ptr account, QWidget* parent = nullptr);
    ~ProfileSetupDialog() override;

protected:
    void keyPressEvent(QKeyEvent* event) override;

private slots:
    void nameEdited();
    void checkName();
    void setupProfile();

private:
    enum class NameStatus { NotSet, Pending, Available, Exists, Error };

    void setNameStatus(NameStatus status, const QString& message = {});
    bool showRefusal(const QString& reason);
    void showMessage(const QString& message);
    void checkFinished();
    void setupProfileFinished();
    void setWorking(bool working);
    void send(Net::JsonRequest& request) const;

    const MinecraftAccount::Ptr m_account;
    std::unique_ptr<Ui::ProfileSetupDialog> m_ui;
    QAction* m_validityAction;

    QTimer m_checkTimer{this};
    QString m_requestedName; ///< the last name that was checked, which OK uses

    // Null unless a request is running.
    Net::JsonRequest::Ptr m_checkRequest;
    Net::JsonRequest::Ptr m_setupRequest;
};
