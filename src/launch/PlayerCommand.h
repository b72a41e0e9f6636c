// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QProcessEnvironment>
#include <QStringList>

#include <functional>

/// The program and the arguments of a command that the player has written, with its variables filled in from the
/// environment that it gets.
///
/// The name and the paths of an instance can come from others, so they are never read as a part of the command: each
/// goes into its argument as a whole. In the text behind a shell's "-c" they stay variables, which the shell knows. The
/// player's own variables may hold several words.
QStringList wordsOfCommand(const QString& command, const QProcessEnvironment& env,
                           const std::function<QStringList(const QString&)>& split);
