// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QStringList>

class QFileInfo;
class WorldSave;

namespace WorldSaveUtils {

/// Looks for a world, and sets its folder and format. Returns false when there is none.
bool process(WorldSave& save);

bool validate(const QFileInfo& file);

/// Finds the first world in an archive with these entries, and returns the path of its "level.dat", or an empty text.
/// Skips the folders `passed`. A "level.dat" inside another world's folder is that of a dimension, or of a backup.
QString findWorld(const QStringList& entries, const QStringList& passed = {});

} // namespace WorldSaveUtils
