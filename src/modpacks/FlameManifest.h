// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/PlatformRecords.h"

#include <QMap>

/// "manifest.json", which lists the files of a CurseForge modpack that are not in its archive.
namespace Flame {

struct ManifestFile
{
    int projectId = 0;
    int fileId = 0;
    bool isRequired = true;
    QString targetFolder = "mods"; ///< below the game folder

    // These are not in the manifest. `FileResolvingTask` sets them.
    ModPlatform::IndexedPack pack = {};
    ModPlatform::IndexedVersion version = {};
    ModPlatform::ResourceType resourceType = ModPlatform::ResourceType::Unknown;
};

struct ManifestLoader
{
    QString id; ///< such as "forge-47.2.0"
    bool isPrimary = false;
};

struct Manifest
{
    QString type;
    int manifestVersion = 0;
    QString gameVersion;
    QString libraries;
    QList<ManifestLoader> loaders;
    int recommendedRam = 0; ///< in MiB
    QString name;
    QString version;
    QString author;
    QMap<int, ManifestFile> files; ///< by their ids
    QString overrides;             ///< a folder of the archive
    bool isLoaded = false;
};

/// Throws an `Exception` when the file is missing or invalid.
Manifest loadManifest(const QString& filePath);

} // namespace Flame
