// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/ModLoader.h"

namespace Meta {
class VersionList;
}

/// A mod loader that modpacks can have.
struct PackLoader : ModPlatform::ModLoader
{
    const char* modrinthKey; ///< among the dependencies of a Modrinth pack
};

/// The first one counts where a pack can name only one.
inline constexpr PackLoader packLoaders[] = {
    {*findModLoader(ModPlatform::Quilt), "quilt-loader"},
    {*findModLoader(ModPlatform::Fabric), "fabric-loader"},
    {*findModLoader(ModPlatform::Forge), "forge"},
    {*findModLoader(ModPlatform::NeoForge), "neoforge"},
};

/// Null for a loader that packs don't have.
inline const PackLoader* findPackLoader(QStringView name)
{
    for (const PackLoader& loader : packLoaders) {
        if (name == QLatin1String(loader.name))
            return &loader;
    }
    return nullptr;
}

/// The newest version of a loader, or the newest that the metadata service recommends. It is for this version of the
/// game, or for any when that is empty. Empty when there is none.
QString newestLoaderVersion(const Meta::VersionList& versions, const QString& gameVersion, bool isRecommended);
