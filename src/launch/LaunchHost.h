// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QProcessEnvironment>
#include <QString>

class SettingsObject;

/// The interface to the instance that a launch starts.
class LaunchHost
{
public:
    virtual ~LaunchHost() = default;

    virtual SettingsObject* settings() = 0;

    virtual void setRunning(bool running) = 0;
    virtual void setLastLaunchFailed(bool failed) = 0;

    /// For the commands before and after the game.
    virtual QProcessEnvironment createEnvironment() = 0;
    /// For the game itself.
    virtual QProcessEnvironment createLaunchEnvironment() = 0;

    /// May be empty.
    virtual QString getPreLaunchCommand() = 0;
    virtual QString getPostExitCommand() = 0;
};

/// The maximum number of lines in a log, as entered by the player: may be 0 or negative.
int getConsoleMaxLines(SettingsObject* settings);
bool shouldStopOnConsoleOverflow(SettingsObject* settings);
