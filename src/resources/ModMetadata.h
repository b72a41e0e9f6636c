// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "resources/ModDetails.h"

#include <QByteArray>

/// Read the file in which a mod tells its loader about itself, on any thread. They take whatever bytes there are: what
/// makes no sense stays empty, and without a `mod_id` the file belongs to no mod. Of several mods only the first
/// counts.
namespace ModUtils {

ModDetails ReadMCModInfo(const QByteArray& contents); ///< "mcmod.info" of old Forge mods
ModDetails ReadMCModTOML(const QByteArray& contents); ///< "mods.toml" of Forge and "neoforge.mods.toml"
ModDetails ReadForgeInfo(const QByteArray& contents); ///< "forgeversion.properties" of Forge itself
ModDetails ReadFabricModInfo(const QByteArray& contents);
ModDetails ReadQuiltModInfo(const QByteArray& contents);
ModDetails ReadLiteModInfo(const QByteArray& contents);
/// The name of the style sheet is the mod's id.
ModDetails ReadNilModInfo(const QByteArray& contents, const QString& fileName);

} // namespace ModUtils
