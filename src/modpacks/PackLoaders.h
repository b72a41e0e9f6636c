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

/// In order of preference, for packs that can only name one.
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

/// Returns the version of Forge as the metadata service has it. Forge's libraries have the version of the game before
/// it, and some also after it: "1.8.9-11.15.1.2318-1.8.9", "1.10-12.18.0.2000-1.10.0".
QString forgeVersionOf(const GradleSpecifier& library);

/// Returns the newest version of a loader or, with `isRecommended`, the newest recommended one. An empty `gameVersion`
/// stands for any version of the game. Returns an empty text when there is none.
QString newestLoaderVersion(const Meta::VersionList& versions, const QString& gameVersion, bool isRecommended);
