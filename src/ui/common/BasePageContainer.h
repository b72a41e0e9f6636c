// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

class BasePage;

/// What a page may ask of the window that shows it.
class BasePageContainer
{
public:
    virtual ~BasePageContainer() = default;

    /// True when some page is selected now.
    virtual bool selectPage(const QString& pageId) = 0;
    virtual BasePage* selectedPage() const = 0;
    virtual BasePage* getPage(const QString& pageId) = 0;
    /// Asks the pages again which of them should be displayed.
    virtual void refreshContainer() = 0;
    /// Closes the window unless a page refuses; true when it closed.
    virtual bool requestClose() = 0;
};
