// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QList>
#include <QString>

class INIFile;

/// A command, program or library that the settings of an instance run with the game.
struct InstanceCommand
{
    enum Kind { PreLaunch, Wrapper, PostExit, Java, JavaArguments, EnvironmentVariable, OpenAL, GLFW };

    Kind kind;
    QString text;

    bool operator==(const InstanceCommand&) const = default;
};

/// These functions take the content of an "instance.cfg", as only higher layers know the settings of a game.
namespace InstanceCommands {

/// Returns the commands in effect, without Java arguments that are known to be harmless, such as those about memory.
QList<InstanceCommand> of(const INIFile& settings);

/// Removes all commands, so that the global settings apply. Harmless Java arguments stay.
void remove(INIFile& settings);

/// Removes commands that are switched off, as players would not see them until they take effect. Also removes an
/// automatically chosen Java, which was on another machine.
void removeDisabled(INIFile& settings);

} // namespace InstanceCommands
