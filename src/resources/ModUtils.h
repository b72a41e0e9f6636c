// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

class Mod;
class QFileInfo;
class QString;

namespace ModUtils {

/// Finds out for which loader a mod was made, and reads what it says of itself there. False when it says nothing; then
/// the mod stays as it was.
bool process(Mod& mod);

/// Whether an archive with this entry may be a mod. One without any such entry is none.
bool tellsOfMod(const QString& entryName);

/// Whether the file is a mod.
bool validate(const QFileInfo& file);

/// Reads the picture that the details of the mod name, and stores it there.
bool loadIconFile(const Mod& mod);

} // namespace ModUtils
