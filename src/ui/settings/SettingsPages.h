// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/settings/GenericPageProvider.h"

/// All pages of the launcher's settings.
class SettingsPages : public GenericPageProvider
{
public:
    SettingsPages();

    /// In the language of the moment.
    QString dialogTitle() override;
};
