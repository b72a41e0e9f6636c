// SPDX-License-Identifier: GPL-3.0-or-later
#include "instances/InstanceCommands.h"

#include "core/Commandline.h"
#include "core/INIFile.h"
#include "core/Json.h"

#include <QRegularExpression>

#include <algorithm>

namespace {

/// The settings of a command, each with its ids in older versions. The command is in effect while the gate is on.
struct CommandSetting
{
    InstanceCommand::Kind kind;
    QStringList gate;
    QStringList ids;
};

const QList<CommandSetting>& commandSettings()
{
    static const QStringList commands{"OverrideCommands", "OverrideLaunchCmd"};
    static const QList<CommandSetting> settings = {
        {InstanceCommand::PreLaunch, commands, {"PreLaunchCommand", "PreLaunchCmd"}},
        {InstanceCommand::Wrapper, commands, {"WrapperCommand"}},
        {InstanceCommand::PostExit, commands, {"PostExitCommand", "PostExitCmd"}},
        {InstanceCommand::Java, {"OverrideJavaLocation"}, {"JavaPath"}},
        {InstanceCommand::JavaArguments, {"OverrideJavaArgs"}, {"JvmArgs"}},
        {InstanceCommand::EnvironmentVariable, {"OverrideEnv"}, {"Env"}},
        {InstanceCommand::OpenAL, {"OverrideNativeWorkarounds"}, {"CustomOpenALPath"}},
        {InstanceCommand::GLFW, {"OverrideNativeWorkarounds"}, {"CustomGLFWPath"}},
    };
    return settings;
}

QVariant valueOf(const INIFile& settings, const QStringList& ids)
{
    const auto id = std::ranges::find_if(ids, [&](const QString& each) { return settings.contains(each); });
    return id == ids.end() ? QVariant() : settings.value(*id);
}

void removeAll(INIFile& settings, const QStringList& ids)
{
    for (const QString& id : ids)
        settings.remove(id);
}

/// Accepts memory sizes, switches, numbers, and some common properties. Excludes options for files and commands, as
/// these can have a number as their name.
bool isHarmless(const QString& javaArgument)
{
    static const QRegularExpression harmless(
        QRegularExpression::anchoredPattern(
            R"(-X(mx|ms|mn|ss)\d+[kmgt]?|-server|-XX:[+-]\w+)"
            R"(|-XX:(?!\w*(Error|File|Flags|Path|Library|Cache|Configuration|HeapAt)=)\w+=\d+(\.\d+)?[kmgt]?)"
            R"(|-XX:ShenandoahGC(Heuristics|Mode)=\w+)"
            R"(|-D(aikars\.new\.flags|fml\.(ignore\w+|queryResult|readTimeout)|java\.net\.prefer\w+)=\w+)"
            R"(|-Dlog4j2\.formatMsgNoLookups=\w+|-Dsun\.rmi\.dgc\.\w+\.gcInterval=\d+)"
            R"(|--add-modules=jdk\.incubator\.vector|-Dfile\.encoding=[\w-]+|-Dusing\.aikars\.flags=[\w:/.]+)"),
        QRegularExpression::CaseInsensitiveOption);
    return harmless.match(javaArgument).hasMatch();
}

/// Returns the commands in a value, even if the gate is off.
QStringList commandsIn(const QVariant& value, InstanceCommand::Kind kind)
{
    const QString text = value.toString().trimmed();
    QStringList commands;
    if (kind == InstanceCommand::EnvironmentVariable) {
        for (const auto& [name, content] : Json::toMap(text).asKeyValueRange())
            commands += name + '=' + content.toString();
    } else if (kind == InstanceCommand::JavaArguments) {
        QStringList arguments = Commandline::splitArgs(value.toString());
        arguments.removeIf(isHarmless);
        if (!arguments.isEmpty())
            commands += arguments.join(' ');
    } else if (!text.isEmpty()) {
        commands += text;
    }
    return commands;
}

void removeCommand(INIFile& settings, const CommandSetting& command)
{
    const QVariant value = valueOf(settings, command.ids);
    if (commandsIn(value, command.kind).isEmpty())
        return;
    removeAll(settings, command.ids);
    if (command.kind == InstanceCommand::JavaArguments) {
        QStringList arguments = Commandline::splitArgs(value.toString());
        arguments.removeIf(std::not_fn(isHarmless));
        if (!arguments.isEmpty()) {
            settings.set(command.ids.first(), arguments.join(' ')); // harmless arguments need no quotes
            return;
        }
    }
    removeAll(settings, command.gate);
}

} // namespace

QList<InstanceCommand> InstanceCommands::of(const INIFile& settings)
{
    QList<InstanceCommand> commands;
    for (const CommandSetting& command : commandSettings()) {
        if (!valueOf(settings, command.gate).toBool())
            continue;
        for (const QString& text : commandsIn(valueOf(settings, command.ids), command.kind))
            commands.append({command.kind, text});
    }
    return commands;
}

void InstanceCommands::remove(INIFile& settings)
{
    for (const CommandSetting& command : commandSettings())
        removeCommand(settings, command);
}

void InstanceCommands::removeDisabled(INIFile& settings)
{
    if (settings.value("AutomaticJava").toBool())
        removeAll(settings, {"AutomaticJava", "OverrideJavaLocation", "JavaPath"});
    for (const CommandSetting& command : commandSettings()) {
        if (!valueOf(settings, command.gate).toBool())
            removeCommand(settings, command);
    }
}
