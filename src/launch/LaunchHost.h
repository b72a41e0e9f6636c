// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QProcessEnvironment>
#include <QString>

class SettingsObject;

/// What a launch needs of the instance that it starts.
class LaunchHost
{
public:
    virtual ~LaunchHost() = default;

    virtual SettingsObject* settings() = 0;

    virtual void setRunning(bool running) = 0;
    virtual void setLastLaunchFailed(bool failed) = 0;

    /// For the commands that run around the game.
    virtual QProcessEnvironment createEnvironment() = 0;
    /// For the game itself.
    virtual QProcessEnvironment createLaunchEnvironment() = 0;

    /// May be empty.
    virtual QString getPreLaunchCommand() = 0;
    virtual QString getPostExitCommand() = 0;
};

/// How many lines a log keeps, as the user typed it: 0 and below are not ruled out.
int getConsoleMaxLines(SettingsObject* settings);
bool shouldStopOnConsoleOverflow(SettingsObject* settings);
