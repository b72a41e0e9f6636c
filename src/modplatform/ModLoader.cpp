// SPDX-License-Identifier: GPL-3.0-or-later
#include "modplatform/ModLoader.h"

namespace ModPlatform {

namespace {

struct LoaderName
{
    ModLoaderType type;
    const char* name;
};

constexpr LoaderName loaderNames[] = {
    {NeoForge, "neoforge"},
    {Forge, "forge"},
    {Cauldron, "cauldron"},
    {LiteLoader, "liteloader"},
    {Quilt, "quilt"},
    {Fabric, "fabric"},
    {Babric, "babric"},
    {BtaBabric, "bta-babric"},
    {LegacyFabric, "legacy-fabric"},
    {Ornithe, "ornithe"},
    {Rift, "rift"},
};

} // namespace

QList<ModLoaderType> modLoaderTypesToList(ModLoaderTypes flags)
{
    QList<ModLoaderType> loaders;
    for (const LoaderName& loader : loaderNames) {
        if (flags.testFlag(loader.type))
            loaders.append(loader.type);
    }
    return loaders;
}

QString getModLoaderAsString(ModLoaderType type)
{
    if (type == DataPack)
        return "datapack";
    for (const LoaderName& loader : loaderNames) {
        if (loader.type == type)
            return loader.name;
    }
    return {};
}

ModLoaderType getModLoaderFromString(const QString& type)
{
    for (const LoaderName& loader : loaderNames) {
        if (type == loader.name)
            return loader.type;
    }
    return {};
}

} // namespace ModPlatform
