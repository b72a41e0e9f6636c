// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QProcessEnvironment>
#include <QStringList>

#include <functional>

/// Splits a command that the player has written into program and arguments, and replaces its variables by their values
/// in `env`, the environment of the command.
///
/// The name and paths of an instance can come from others, so each is inserted as a whole after the split, and cannot
/// change the command. In the text after a shell's "-c" they stay variables, for the shell to replace. The player's own
/// variables may contain several words.
QStringList wordsOfCommand(const QString& command, const QProcessEnvironment& env,
                           const std::function<QStringList(const QString&)>& split);
