// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/ModLoader.h"

namespace Meta {
class VersionList;
}
class GradleSpecifier;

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

/// Forge as the metadata service knows it. Forge's libraries name the game before that version, and some again behind
/// it: "1.8.9-11.15.1.2318-1.8.9", "1.10-12.18.0.2000-1.10.0".
QString forgeVersionOf(const GradleSpecifier& library);

/// The newest version of a loader, or the newest that the metadata service recommends. It is for this version of the
/// game, or for any when that is empty. Empty when there is none.
QString newestLoaderVersion(const Meta::VersionList& versions, const QString& gameVersion, bool isRecommended);
