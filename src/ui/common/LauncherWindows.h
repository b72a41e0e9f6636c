// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/AppServices.h"

class BaseInstance;
class BasePage;
class QWidget;

/// Opens the windows of the running launcher, whose `AppServices` also implement this.
class LauncherWindows
{
public:
    virtual ~LauncherWindows() = default;

    /// Null when `AppServices::instance()` is.
    static LauncherWindows* instance() { return dynamic_cast<LauncherWindows*>(AppServices::instance()); }

    /// Raises the window when it is open. An empty page leaves the choice to the window.
    virtual void showInstanceWindow(BaseInstance* instance, const QString& openPage) = 0;
    virtual void showLogWindow() = 0;
    virtual void ShowGlobalSettings(QWidget* parent, const QString& openPage) = 0;
    /// The same in a dialog, for callers that cannot go on without the settings: returns when the player is done.
    /// `field` is the name of the control that gets the focus.
    virtual void askForSettings(QWidget* parent, const QString& openPage, const QString& field = {}) = 0;
    /// New pages, which the caller owns.
    virtual QList<BasePage*> createTarnwickSettingsPages() const = 0;
};
