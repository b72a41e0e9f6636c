// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

namespace Meta {
class VersionList;
}

/// A mod loader under the names that it has in modpacks.
struct PackLoader
{
    const char* name;        ///< on most platforms
    const char* uid;         ///< of its component
    const char* modrinthKey; ///< among the dependencies of a Modrinth pack
    const char* title;       ///< for people
};

/// The first one counts where a pack can name only one.
inline constexpr PackLoader packLoaders[] = {
    {"quilt", "org.quiltmc.quilt-loader", "quilt-loader", "Quilt Loader"},
    {"fabric", "net.fabricmc.fabric-loader", "fabric-loader", "Fabric Loader"},
    {"forge", "net.minecraftforge", "forge", "Forge"},
    {"neoforge", "net.neoforged", "neoforge", "NeoForge"},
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
