// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/settings/GenericPageProvider.h"

/// All pages of the launcher's settings.
class SettingsPages : public GenericPageProvider
{
public:
    SettingsPages();

    /// Returns the title in the current language.
    QString dialogTitle() override;
};
