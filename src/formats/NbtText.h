// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

#include <string>

/// The texts in the game's files. Java writes them in a UTF-8 of its own, and the game cannot open a file in which it
/// finds what is only in the usual one, such as an emoji.
namespace nbt {

/// Also reads the usual UTF-8, which other tools write.
QString decodeText(const std::string& bytes);
std::string encodeText(const QString& text);

} // namespace nbt
