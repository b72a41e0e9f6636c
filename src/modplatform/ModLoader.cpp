// SPDX-License-Identifier: GPL-3.0-or-later
#include "modplatform/ModLoader.h"

#include <functional>
#include <numeric>

namespace ModPlatform {

// Converts between sets of flags, lists of single loaders and the platforms' names. The list made
// here has its own order of preference, while names come from the table `modLoaders` in the order
// players see.
QList<ModLoaderType> modLoaderTypesToList(ModLoaderTypes flags)
{
    QList<ModLoaderType> loaders{NeoForge, Forge,     Cauldron,     LiteLoader, Quilt, Fabric,
                                 Babric,   BtaBabric, LegacyFabric, Ornithe,    Rift};
    loaders.removeIf([flags](ModLoaderType loader) { return !flags.testFlag(loader); });
    return loaders;
}

ModLoaderTypes modLoaderTypesFromList(const QList<ModLoaderType>& loaders)
{
    // Starts with no flags, so an empty list gives an empty set and duplicates change nothing.
    return std::accumulate(loaders.begin(), loaders.end(), ModLoaderTypes(), std::bit_or());
}

QStringList modLoaderNames(ModLoaderTypes flags)
{
    QStringList names;
    for (const ModLoader& loader : modLoaders) {
        if (flags.testFlag(loader.type))
            names += loader.name;
    }
    return names;
}

QString getModLoaderAsString(ModLoaderType type)
{
    const ModLoader* const loader = findModLoader(type);
    return loader ? loader->name : QString();
}

ModLoaderType getModLoaderFromString(const QString& type)
{
    for (const ModLoader& loader : modLoaders) {
        // The comparison is case-sensitive: "Forge" finds no loader.
        if (type == loader.name && loader.type != DataPack)
            return loader.type;
    }
    return {};
}

} // namespace ModPlatform
