// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "meta/VersionFile.h"

#include <QJsonDocument>

/// The JSON form of version files, in the metadata index and in the patch files of instances. What earlier launchers
/// wrote is read too, and written back in today's form.
/// Readers throw `Json::JsonException` when the structure is wrong. What is only odd becomes a problem of the file.
/// A `filename` is for messages.
namespace OneSixVersionFormat {

/// "order" is only looked at when it is required.
VersionFilePtr versionFileFromJson(const QJsonDocument& document, const QString& filename, bool requireOrder);
QJsonDocument versionFileToJson(const VersionFilePtr& file);

LibraryPtr libraryFromJson(ProblemContainer& problems, const QJsonObject& object, const QString& filename);
QJsonObject libraryToJson(const Library* library);

/// A jar mod as earlier launchers described it. It gets a new coordinate each time.
LibraryPtr plusJarModFromJson(ProblemContainer& problems, const QJsonObject& object, const QString& filename,
                              const QString& patchName);

} // namespace OneSixVersionFormat
