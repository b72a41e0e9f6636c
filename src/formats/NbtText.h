// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

#include <string>

/// The texts in the game's files. Java writes them in its own form of UTF-8. Where that differs from the usual one, as
/// for an emoji, the game cannot open a file with the usual one.
namespace nbt {

/// Also reads the usual UTF-8, which other tools write.
QString decodeText(const std::string& bytes);
std::string encodeText(const QString& text);

} // namespace nbt
