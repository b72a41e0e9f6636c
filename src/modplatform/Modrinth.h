// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/PlatformRecords.h"

class QJsonObject;

/// Reads what Modrinth answers. A missing or unfit member throws a `Json::JsonException`.
namespace Modrinth {

/// From a project, or from a search's hit.
void loadIndexedPack(ModPlatform::IndexedPack& pack, const QJsonObject& project);
/// From a project.
void loadExtraPackData(ModPlatform::IndexedPack& pack, const QJsonObject& project);

/// A version may have a file for each loader: this takes the one that is named for one of `loaders`, of which the best
/// comes first, else the main one.
/// Without a file to download, or a version of the game, the record has no `fileId`.
ModPlatform::IndexedVersion loadIndexedPackVersion(const QJsonObject& version,
                                                   const QString& preferredHashType = QStringLiteral("sha512"),
                                                   const QList<ModPlatform::ModLoaderType>& loaders = {});

/// The same version without its other files, such as those for other loaders. All stay if none has this hash.
QJsonObject withOneFile(QJsonObject version, const QString& hashType, const QString& hash);

/// The same version for who has `installed`, a file of the project. A version may have variants, such as in two
/// colours: then that one counts as its main file. The installed file stays alone if it is among them, and not made for
/// others than these loaders.
QJsonObject withVariant(QJsonObject version, const ModPlatform::IndexedVersion& installed,
                        const QList<ModPlatform::ModLoaderType>& loaders);

} // namespace Modrinth

/// Whether a side that is "required", "optional" or "unsupported" gets the file.
bool shouldDownloadOnSide(const QString& side);
