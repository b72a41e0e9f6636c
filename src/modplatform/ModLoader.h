// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QFlags>
#include <QList>
#include <QString>

namespace ModPlatform {

/// A mod loader, as a flag.
enum ModLoaderType : quint16 {
    NeoForge = 1 << 0,
    Forge = 1 << 1,
    Cauldron = 1 << 2,
    LiteLoader = 1 << 3,
    Fabric = 1 << 4,
    Quilt = 1 << 5,
    DataPack = 1 << 6,
    Babric = 1 << 7,
    BtaBabric = 1 << 8,
    LegacyFabric = 1 << 9,
    Ornithe = 1 << 10,
    Rift = 1 << 11,
};
Q_DECLARE_FLAGS(ModLoaderTypes, ModLoaderType)

struct ModLoader
{
    ModLoaderType type;
    const char* name;              ///< the platforms' name
    const char* title = nullptr;   ///< shown to players, translated by the forms; null when players cannot choose it
    const char* control = nullptr; ///< prefix of the object names of its check boxes and radio buttons
    const char* uid = nullptr;     ///< id of its component; null when the launcher cannot install it
    const char* icon = nullptr;    ///< name in the icon theme
    const char* minimumGameVersion = nullptr; ///< the oldest game, for loaders whose versions work with all later ones
};

/// In the order in which players see them.
inline constexpr ModLoader modLoaders[] = {
    {NeoForge, "neoforge", "NeoForge", "neoForge", "net.neoforged", "neoforged"},
    {Forge, "forge", "Forge", "forge", "net.minecraftforge", "forge"},
    {Fabric, "fabric", "Fabric", "fabric", "net.fabricmc.fabric-loader", "fabricmc", "1.14"},
    {Quilt, "quilt", "Quilt", "quilt", "org.quiltmc.quilt-loader", "quiltmc", "1.14"},
    {LiteLoader, "liteloader", "LiteLoader", "liteLoader", "com.mumfrey.liteloader", "liteloader"},
    {DataPack, "datapack"},
    {Babric, "babric", "Babric", "babric"},
    {BtaBabric, "bta-babric", "BTA (Babric)", "btaBabric"},
    {LegacyFabric, "legacy-fabric", "Legacy Fabric", "legacyFabric"},
    {Ornithe, "ornithe", "Ornithe", "ornithe"},
    {Rift, "rift", "Rift", "rift"},
    {Cauldron, "cauldron"},
};

/// Returns null unless `type` is a single loader.
constexpr const ModLoader* findModLoader(ModLoaderType type)
{
    for (const ModLoader& loader : modLoaders) {
        if (loader.type == type)
            return &loader;
    }
    return nullptr;
}

/// Splits the set into single loaders, without data packs, in order of preference.
QList<ModLoaderType> modLoaderTypesToList(ModLoaderTypes flags);
ModLoaderTypes modLoaderTypesFromList(const QList<ModLoaderType>& loaders);
/// The platforms' names of the loaders in the set, in the order of `modLoaders`.
QStringList modLoaderNames(ModLoaderTypes flags);

/// The platforms' name of a loader. Empty unless `type` is a single loader.
QString getModLoaderAsString(ModLoaderType type);
/// Returns no loader for an unknown name and for "datapack".
ModLoaderType getModLoaderFromString(const QString& type);

} // namespace ModPlatform

Q_DECLARE_OPERATORS_FOR_FLAGS(ModPlatform::ModLoaderTypes)
