// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/PlatformRecords.h"

class QJsonObject;

/// Reads the answers of Modrinth. Throws a `Json::JsonException` when a required member is missing or invalid.
namespace Modrinth {

/// Reads a project, or a search result.
void loadIndexedPack(ModPlatform::IndexedPack& pack, const QJsonObject& project);
/// Reads the extra data of a project.
void loadExtraPackData(ModPlatform::IndexedPack& pack, const QJsonObject& project);

/// Reads a version. Of several files, takes the one whose name contains one of `loaders`, preferring the first loader,
/// otherwise the primary file. The record has no `fileId` when there is no file to download or no version of the game.
ModPlatform::IndexedVersion loadIndexedPackVersion(const QJsonObject& version,
                                                   const QString& preferredHashType = QStringLiteral("sha512"),
                                                   const QList<ModPlatform::ModLoaderType>& loaders = {});

/// Returns the version with only the file that has this hash, or unchanged when there is no such file.
QJsonObject withFileOfHash(QJsonObject version, const QString& hashType, const QString& hash);

/// Returns the version with the file for an instance that has `installed`, another file of the project. A version may
/// have variants, such as two colours: the file of the installed variant becomes the primary one. If the version
/// contains `installed` itself, only that file is kept, unless only other files are for `loaders`.
QJsonObject withInstalledVariant(QJsonObject version, const ModPlatform::IndexedVersion& installed,
                                 const QList<ModPlatform::ModLoaderType>& loaders);

} // namespace Modrinth

/// Whether the file is needed on a side with this value: "required", "optional" or "unsupported".
bool shouldDownloadOnSide(const QString& side);
