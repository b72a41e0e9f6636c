// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

class Mod;
class QFileInfo;
class QString;

namespace ModUtils {

/// Reads the metadata for whatever loader the mod was made for. Returns false and leaves the mod unchanged when there
/// is none.
bool process(Mod& mod);

/// Whether the entry of an archive is the metadata of a mod. Archives without such an entry are no mods.
bool isModMetadata(const QString& entryName);

/// Whether the file is a mod.
bool validate(const QFileInfo& file);

/// Reads the icon file that the mod's details name, and sets it as the mod's icon.
bool loadIconFile(const Mod& mod);

} // namespace ModUtils
