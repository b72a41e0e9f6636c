// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/PlatformRecords.h"

#include <QUrl>

/// The format of the metadata files of installed resources, which tell where each came from. `ResourceRecords` owns the
/// files.
namespace Packwiz::V1 {

struct Mod
{
    QString slug; ///< the name of its file, without ".pw.toml"
    QString name;
    QString filename; ///< of the resource, never with ".disabled"
    ModPlatform::Side side = ModPlatform::Side::Both;
    ModPlatform::ModLoaderTypes loaders;
    QStringList mcVersions; ///< ascending, each once
    ModPlatform::IndexedVersionType releaseType;

    QString mode; ///< "url" or "metadata:curseforge"
    QUrl url;     ///< empty for CurseForge
    QString hashFormat;
    QString hash;

    ModPlatform::ResourceProvider provider = ModPlatform::ResourceProvider::Modrinth;
    QVariant fileId;    ///< a number for CurseForge, else a text
    QVariant projectId; ///< likewise
    QString versionNumber;
    QList<ModPlatform::Dependency> dependencies;

    bool isValid() const { return !slug.isEmpty() && !projectId.isNull(); }
    bool operator==(const Mod&) const = default;
};

Mod createModFormat(const ModPlatform::IndexedPack& pack, const ModPlatform::IndexedVersion& version);
/// The content of its file. Empty when the record does not say which file of which project it is about.
QByteArray toText(const Mod& mod);
/// Invalid when it does not say where the resource came from; it may still name its file. Throws when it is no TOML.
Mod fromText(const QByteArray& text, const QString& slug);
/// The version that the record is about, as far as it tells.
ModPlatform::IndexedVersion versionOf(const Mod& mod);

} // namespace Packwiz::V1
