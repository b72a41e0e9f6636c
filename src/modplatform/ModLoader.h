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

/// The single loaders in the set, in the order in which players are shown them. Data packs are none.
QList<ModLoaderType> modLoaderTypesToList(ModLoaderTypes flags);

/// The name that the platforms use; empty for anything but a single loader.
QString getModLoaderAsString(ModLoaderType type);
/// No loader for an unknown name, and for "datapack".
ModLoaderType getModLoaderFromString(const QString& type);

} // namespace ModPlatform

Q_DECLARE_OPERATORS_FOR_FLAGS(ModPlatform::ModLoaderTypes)
