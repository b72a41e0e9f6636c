// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "accounts/AuthSession.h"
#include "appearance/IconList.h"
#include "appearance/ThemeManager.h"
#include "kit/TestGame.h"
#include "launch/LaunchTask.h"
#include "launch/LogModel.h"
#include "ui/instance/LogView.h"

#include <QScrollBar>

inline bool isAtEnd(const LogView& view)
{
    return view.verticalScrollBar()->value() == view.verticalScrollBar()->maximum();
}

/// An instance, with the services that windows with logs use.
class LogGame : public TestGame
{
public:
    LogGame()
    {
        SettingsObject* settings = services().settings();
        settings->set("ConsoleFont", "DejaVu Sans Mono");
        m_themes = std::make_unique<ThemeManager>();
        m_themes->applyAppearance(true);
        services().m_themeManager = m_themes.get();
        services().m_icons = &m_icons;
        services().m_logModel = &m_launcherLog;
    }

    /// Prepares a launch as when the player presses Launch, but starts nothing. The instance counts as running.
    LaunchTask& prepareLaunch() { return *instance().createLaunchTask(std::make_shared<AuthSession>(), nullptr); }

    LogModel& launcherLog() { return m_launcherLog; }

private:
    std::unique_ptr<ThemeManager> m_themes;
    IconList m_icons{{}, "icons"};
    LogModel m_launcherLog;
};
