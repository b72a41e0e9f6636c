// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "accounts/MinecraftAccount.h"
#include "community/Bilingual.h"
#include "ui/common/Dialog.h"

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

    /// Returns when the dialog has closed.
    static Result run(QWidget* parent, bool french);
};
