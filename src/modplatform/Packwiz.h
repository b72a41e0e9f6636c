// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/PlatformRecords.h"

#include <QUrl>

class QDir;

/// The metadata files of installed resources, which tell where each came from: one "<slug>.pw.toml" for each, all in
/// the index folder of their resource folder. Failures are logged; a failed read gives an invalid record.
/// A name may be the slug or the file's name, in any case. These functions work on any thread.
namespace Packwiz::V1 {

struct Mod
{
    QString slug; ///< the file name, for a record that was read by it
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
};

/// Whether two names stand for the same record.
bool isSameRecord(const QString& name, const QString& otherName);

Mod createModFormat(const ModPlatform::IndexedPack& pack, const ModPlatform::IndexedVersion& version);
/// The content of its file. Empty when the record does not say which file of which project it is about.
QByteArray toText(const Mod& mod);
/// The version that the record is about, as far as it tells.
ModPlatform::IndexedVersion versionOf(const Mod& mod);
/// Whether the record was written.
bool updateModIndex(const QDir& indexFolder, const Mod& mod);
void deleteModIndex(const QDir& indexFolder, const QString& name);
Mod getIndexForMod(const QDir& indexFolder, const QString& name);
/// By the id of the project: a number for CurseForge, a text for Modrinth. A `QString` is taken for a name.
Mod getIndexForMod(const QDir& indexFolder, const QVariant& projectId);

} // namespace Packwiz::V1
