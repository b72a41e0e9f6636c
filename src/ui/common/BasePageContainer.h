// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

class BasePage;

/// What a page can do with the window that shows it.
class BasePageContainer
{
public:
    virtual ~BasePageContainer() = default;

    /// Some containers select another page in place of a missing one, and return true.
    virtual bool selectPage(const QString& pageId) = 0;
    virtual BasePage* selectedPage() const = 0;
    virtual BasePage* getPage(const QString& pageId) = 0;
    /// Calls `shouldDisplay` of all pages again.
    virtual void refreshContainer() = 0;
    /// Closes the window unless a page refuses. Returns whether it was closed.
    virtual bool requestClose() = 0;
};
