// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QStringList>

class QFileInfo;
class WorldSave;

namespace WorldSaveUtils {

/// Looks for a world, and sets its folder and format. Returns false when there is none.
bool process(WorldSave& save);

bool validate(const QFileInfo& file);
/// Whether an archive with these entries contains a world.
bool validate(const QStringList& entries);

} // namespace WorldSaveUtils
