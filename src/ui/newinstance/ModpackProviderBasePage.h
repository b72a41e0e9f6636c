// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/BasePage.h"

/// A page that offers packs. The dialog hands what the player searches for on from one to the next.
class ModpackProviderBasePage : public BasePage
{
public:
    /// Comes before the page is opened.
    virtual void setSearchTerm(const QString& term) = 0;
    virtual QString getSerachTerm() const = 0;
};
