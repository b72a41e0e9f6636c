// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QList>
#include <QString>

class INIFile;

/// Something that the settings of an instance run beside the game, or have its Java load.
struct InstanceCommand
{
    enum Kind { PreLaunch, Wrapper, PostExit, Java, JavaArguments, EnvironmentVariable, OpenAL, GLFW };

    Kind kind;
    QString text;

    bool operator==(const InstanceCommand&) const = default;
};

/// These take the content of an "instance.cfg", as the settings of a game are only known to the folders above.
namespace InstanceCommands {

/// Those in effect. Java arguments are among them unless they are known to do no harm, such as those about memory.
QList<InstanceCommand> of(const INIFile& settings);

/// The settings of the launcher then count instead, and Java arguments that do no harm stay.
void remove(INIFile& settings);

/// Removes those that are not in effect, which players would not see before they are. So it does with a Java that was
/// chosen automatically, as it was on another machine.
void removeUnused(INIFile& settings);

} // namespace InstanceCommands
