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

    /// Opens or raises the window. If `openPage` is empty, the window chooses the page.
    virtual void showInstanceWindow(BaseInstance* instance, const QString& openPage) = 0;
    virtual void showLogWindow() = 0;
    virtual void ShowGlobalSettings(QWidget* parent, const QString& openPage) = 0;
    /// Shows the settings in a dialog until the player closes it. `field` names the control that gets the focus.
    virtual void execSettings(QWidget* parent, const QString& openPage, const QString& field = {}) = 0;
    /// Creates the settings pages. The caller owns them.
    virtual QList<BasePage*> createTarnwickSettingsPages() const = 0;
};
