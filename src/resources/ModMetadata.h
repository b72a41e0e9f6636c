// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "resources/ModDetails.h"

#include <QByteArray>

/// Parse the metadata file that a mod contains for its loader, on any thread. Invalid values stay empty. Without a
/// `mod_id`, the file belongs to no mod. If a file describes several mods, only the first one is read completely; the
/// others only add their ids.
namespace ModUtils {

ModDetails ReadMCModInfo(const QByteArray& contents); ///< "mcmod.info" of old Forge mods
ModDetails ReadMCModTOML(const QByteArray& contents); ///< "mods.toml" of Forge and "neoforge.mods.toml"
ModDetails ReadForgeInfo(const QByteArray& contents); ///< "forgeversion.properties" of Forge itself
ModDetails ReadFabricModInfo(const QByteArray& contents);
ModDetails ReadQuiltModInfo(const QByteArray& contents);
ModDetails ReadLiteModInfo(const QByteArray& contents);
/// The mod's id is the name of the style sheet, `fileName`.
ModDetails ReadNilModInfo(const QByteArray& contents, const QString& fileName);

} // namespace ModUtils
