// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "meta/VersionFile.h"

/// The JSON format of the game's publisher for versions and libraries, on which version files are based. Readers throw
/// `Json::JsonException` if the structure is wrong, and add lesser faults to the problems of the file.
namespace MojangVersionFormat {

void readVersionProperties(const QJsonObject& in, VersionFile* out);
void writeVersionProperties(const VersionFile* in, QJsonObject& out);

/// `filename` is for messages.
LibraryPtr libraryFromJson(ProblemContainer& problems, const QJsonObject& object, const QString& filename);
QJsonObject libraryToJson(const Library* library);

} // namespace MojangVersionFormat
