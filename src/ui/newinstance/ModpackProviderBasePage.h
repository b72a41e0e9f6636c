// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/BasePage.h"

/// A page that offers modpacks. The dialog passes the search text from one such page to the next.
class ModpackProviderBasePage : public BasePage
{
public:
    /// Called before the page is opened.
    virtual void setSearchTerm(const QString& term) = 0;
    virtual QString getSerachTerm() const = 0;
};
