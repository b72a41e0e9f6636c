// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QIcon>
#include <QString>

#include <functional>

class BasePageContainer;

/// One page of a window made of pages. Derive from a widget class first and from this one second.
class BasePage
{
public:
    virtual ~BasePage() = default;

    /// The name by which the program finds the page; never translated.
    virtual QString id() const = 0;
    virtual QString displayName() const = 0;
    virtual QIcon icon() const = 0;

    /// Saves the edits. A page that answers false keeps its window open.
    virtual bool apply() { return true; }
    virtual bool shouldDisplay() const { return true; }
    /// Name of a page of the online help, empty for none.
    virtual QString helpPage() const { return {}; }

    virtual void openedImpl() {}
    virtual void closedImpl() {}
    virtual void setParentContainer(BasePageContainer* container) { parentContainer = container; }
    virtual void retranslate() {}

    /// For whoever shows the page: at most one page of a window is open at a time.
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
    /// Set by the container. The page gives its own id and a short text to show behind its title.
    std::function<void(const QString& id, const QString& text)> headerInfoHandler;
    BasePageContainer* parentContainer = nullptr;
    bool isOpen = false;
};
