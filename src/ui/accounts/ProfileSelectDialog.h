// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "accounts/MinecraftAccount.h"
#include "ui/common/Dialog.h"

#include <memory>

namespace Ui {
class ProfileSelectDialog;
}

/// Lets the player choose an account. `exec()` always returns `Rejected`; check `selectedAccount()` instead.
class ProfileSelectDialog : public Dialog
{
    Q_OBJECT

public:
    /// Additional check boxes.
    enum Flag { GlobalDefaultCheck = 1 };

    explicit ProfileSelectDialog(const QString& message, int flags = 0, QWidget* parent = nullptr);
    ~ProfileSelectDialog() override;

    /// Null when none was chosen.
    MinecraftAccount::Ptr selectedAccount() const { return m_selected; }

    bool useAsGlobalDefault() const;

private slots:
    void acceptSelection();

private:
    std::unique_ptr<Ui::ProfileSelectDialog> m_ui;
    MinecraftAccount::Ptr m_selected;
};
