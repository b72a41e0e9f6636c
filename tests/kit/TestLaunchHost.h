// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/INISettingsObject.h"
#include "launch/LaunchHost.h"
#include "launch/LaunchTask.h"
#include "launch/LogModel.h"

#include <QTemporaryDir>

/// Stands in for the instance in a launch, and records what the launch reports.
class TestLaunchHost : public LaunchHost
{
public:
    TestLaunchHost()
    {
        // Only these two settings are registered here, so code that reads others needs them added.
        m_settings.registerSetting("ConsoleMaxLines", 1000);
        m_settings.registerSetting("ConsoleOverflowStop", true);
    }

    SettingsObject* settings() override { return &m_settings; }
    void setRunning(bool running) override { m_running = running; }
    void setLastLaunchFailed(bool failed) override { m_lastLaunchFailed = failed; }
    QProcessEnvironment createEnvironment() override { return m_environment; }
    QProcessEnvironment createLaunchEnvironment() override { return m_environment; }
    // One command serves both before the launch and after the exit.
    QString getPreLaunchCommand() override { return m_command; }
    QString getPostExitCommand() override { return m_command; }

    bool m_running = false;
    bool m_lastLaunchFailed = false;
    QString m_command;
    // Starts as a copy of the test's own environment. Both getters return it, so a change affects
    // both.
    QProcessEnvironment m_environment = QProcessEnvironment::systemEnvironment();

private:
    // Must stay before `m_settings`, whose file lies in it: members are built in this order and
    // destroyed in reverse.
    QTemporaryDir m_folder;
    INISettingsObject m_settings{m_folder.filePath("instance.cfg")};
};

/// The rows of the game log, each as "level text".
inline QStringList gameLog(const LogModel& log)
{
    QStringList rows;
    // The level is stored under `Qt::UserRole`, the text under the default role.
    for (int row = 0; row < log.rowCount(); ++row)
        rows.append(log.index(row).data(Qt::UserRole).toString() + ' ' + log.index(row).data().toString());
    return rows;
}

inline QStringList gameLog(LaunchTask& launch)
{
    return gameLog(*launch.getLogModel());
}
