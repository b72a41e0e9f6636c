// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QFlags>
#include <QList>
#include <QString>

namespace ModPlatform {

/// What loads mods into the game. The values are stored, and sent to the mod platforms.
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
    const char* name;                ///< on the platforms
    const char* title = nullptr;     ///< for players, translated by its forms; null when they cannot choose it
    const char* control = nullptr;   ///< begins the names of its check boxes and radio buttons
    const char* uid = nullptr;       ///< of its component; null when the launcher cannot install it
    const char* icon = nullptr;      ///< in the icon theme
    const char* firstGame = nullptr; ///< its versions name no game, as they go with all from this one on
};

/// In the order in which players are offered them.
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

/// Null for anything but a single loader.
constexpr const ModLoader* findModLoader(ModLoaderType type)
{
    for (const ModLoader& loader : modLoaders) {
        if (loader.type == type)
            return &loader;
    }
    return nullptr;
}

/// The single loaders in the set, without data packs. Versions for the first one are preferred.
QList<ModLoaderType> modLoaderTypesToList(ModLoaderTypes flags);
ModLoaderTypes modLoaderTypesFromList(const QList<ModLoaderType>& loaders);
/// The platforms' names for all in the set, in the order of the table.
QStringList modLoaderNames(ModLoaderTypes flags);

/// The name that the platforms use; empty for anything but a single loader.
QString getModLoaderAsString(ModLoaderType type);
/// No loader for an unknown name, and for "datapack".
ModLoaderType getModLoaderFromString(const QString& type);

} // namespace ModPlatform

Q_DECLARE_OPERATORS_FOR_FLAGS(ModPlatform::ModLoaderTypes)
