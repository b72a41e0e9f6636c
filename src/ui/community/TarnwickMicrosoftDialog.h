// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "accounts/MinecraftAccount.h"
#include "ui/common/Dialog.h"
#include "ui/community/Bilingual.h"

class QDialogButtonBox;
class QLabel;
class QPushButton;
class QVBoxLayout;

/// Signs a player in with a code that is entered on Microsoft's page.
class TarnwickMicrosoftDialog : public Dialog, public Bilingual
{
    Q_OBJECT

public:
    struct Result
    {
        MinecraftAccount::Ptr account; ///< signed in with a game profile, or null
        QString message;               ///< for the player, never empty
    };

    /// Opens the dialog, and waits until it is closed.
    static Result run(QWidget* parent, bool french);

private:
    TarnwickMicrosoftDialog(QWidget* parent, bool french);

    QLabel* addLabel(QVBoxLayout* layout, const char* name, const QString& text);
    Result execSignIn();
    bool hasMicrosoftToken() const { return !m_account->accountData()->msaToken.token.isEmpty(); }

    void showStatus(const QString& status);
    void showCode(const QString& address, const QString& code);
    QString explain(const QString& reason) const;
    void showFailure(const QString& reason);
    void finish();

    const MinecraftAccount::Ptr m_account = MinecraftAccount::createBlankMSA();
    Result m_result;

    QLabel* m_checkpoint;
    QLabel* m_status;
    QLabel* m_code;
    QPushButton* m_openButton;
    QPushButton* m_copyButton;
    QDialogButtonBox* m_buttons;
};
