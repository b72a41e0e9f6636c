// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QIcon>
#include <QString>

#include <functional>

class BasePageContainer;

/// One page of a `PageContainer`. Derive from a widget class first, and from this one second.
class BasePage
{
public:
    virtual ~BasePage() = default;

    /// Identifies the page in the code. Never translated.
    virtual QString id() const = 0;
    virtual QString displayName() const = 0;
    virtual QIcon icon() const = 0;

    /// Saves the edits. Returns false to keep the window open.
    virtual bool apply() { return true; }
    virtual bool shouldDisplay() const { return true; }
    /// Name of a page of the online help, empty for none.
    virtual QString helpPage() const { return {}; }

    virtual void openedImpl() {}
    virtual void closedImpl() {}
    virtual void setParentContainer(BasePageContainer* container) { parentContainer = container; }
    virtual void retranslate() {}

    /// Called by the container, which shows one page at a time.
    void opened()
    {
        isOpen = true;
        openedImpl();
    }
    void closed()
    {
        isOpen = false;
        closedImpl();
    }

    int stackPosition = -1;
    int listPosition = -1;
    /// Set by the container. The page passes its own id, and a short text to show after its title.
    std::function<void(const QString& id, const QString& text)> headerInfoHandler;
    BasePageContainer* parentContainer = nullptr;
    bool isOpen = false;
};
