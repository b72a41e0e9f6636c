// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

#include <string>

/// Converts texts in the game's files, which have Java's modified UTF-8. Where standard UTF-8 differs from that, as for
/// an emoji, the game cannot open the file.
namespace nbt {

/// Also decodes standard UTF-8, which other tools write.
QString decodeText(const std::string& bytes);
std::string encodeText(const QString& text);

} // namespace nbt
