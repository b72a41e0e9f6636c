// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "meta/VersionFile.h"

#include <QJsonDocument>

/// The JSON format of version files, in the metadata index and in the patch files of instances. Older formats are read,
/// too, and written back in the current one. Readers throw `Json::JsonException` if the structure is wrong, and add
/// lesser faults to the problems of the file. `filename` is for messages.
namespace OneSixVersionFormat {

/// Ignores "order" unless `requireOrder` is set.
VersionFilePtr versionFileFromJson(const QJsonDocument& document, const QString& filename, bool requireOrder);
QJsonDocument versionFileToJson(const VersionFilePtr& file);

LibraryPtr libraryFromJson(ProblemContainer& problems, const QJsonObject& object, const QString& filename);
QJsonObject libraryToJson(const Library* library);

/// Reads a jar mod in the format of earlier launchers, and gives it a new unique coordinate.
LibraryPtr plusJarModFromJson(ProblemContainer& problems, const QJsonObject& object, const QString& filename,
                              const QString& patchName);

} // namespace OneSixVersionFormat
