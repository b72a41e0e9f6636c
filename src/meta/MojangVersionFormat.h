// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "meta/VersionFile.h"

/// The form in which the game's publisher describes versions and libraries; version files build on it.
/// Readers throw `Json::JsonException` when the structure is wrong. What is only odd becomes a problem of the file.
namespace MojangVersionFormat {

void readVersionProperties(const QJsonObject& in, VersionFile* out);
void writeVersionProperties(const VersionFile* in, QJsonObject& out);

/// `filename` is for messages.
LibraryPtr libraryFromJson(ProblemContainer& problems, const QJsonObject& object, const QString& filename);
QJsonObject libraryToJson(const Library* library);

} // namespace MojangVersionFormat
