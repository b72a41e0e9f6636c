// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QList>
#include <QString>

class BasePage;

/// Supplies the pages of a window, and its title.
class BasePageProvider
{
public:
    /// Creates new pages on each call. The caller owns them.
    virtual QList<BasePage*> getPages() = 0;
    virtual QString dialogTitle() = 0;

    virtual ~BasePageProvider() = default;
};
