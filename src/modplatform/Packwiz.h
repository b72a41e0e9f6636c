// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/PlatformRecords.h"

#include <QUrl>

/// The format of the metadata files, which store the origin of installed resources. `ResourceRecords` manages the
/// files.
namespace Packwiz::V1 {

struct Mod
{
    QString slug; ///< the name of the metadata file without ".pw.toml"
    QString name;
    QString filename; ///< of the resource, never with ".disabled"
    ModPlatform::Side side = ModPlatform::Side::Both;
    ModPlatform::ModLoaderTypes loaders;
    QStringList mcVersions; ///< sorted, without duplicates
    ModPlatform::IndexedVersionType releaseType;

    QString mode; ///< "url" or "metadata:curseforge"
    QUrl url;     ///< empty for CurseForge
    QString hashFormat;
    QString hash;

    ModPlatform::ResourceProvider provider = ModPlatform::ResourceProvider::Modrinth;
    QVariant fileId;    ///< a number for CurseForge, a string for Modrinth
    QVariant projectId; ///< a number or string, too
    QString versionNumber;
    QList<ModPlatform::Dependency> dependencies;

    bool isValid() const { return !slug.isEmpty() && !projectId.isNull(); }
    bool operator==(const Mod&) const = default;
};

Mod createModFormat(const ModPlatform::IndexedPack& pack, const ModPlatform::IndexedVersion& version);
/// Returns the content of the metadata file. Empty when the id of the project or file is missing.
QByteArray toText(const Mod& mod);
/// Parses a metadata file. Returns an invalid record when the origin is missing. Throws when the text is no TOML.
Mod fromText(const QByteArray& text, const QString& slug);
/// Returns the installed version, with all that the metadata contains.
ModPlatform::IndexedVersion toIndexedVersion(const Mod& mod);

} // namespace Packwiz::V1
