// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QStringList>

class QFileInfo;
class WorldSave;

namespace WorldSaveUtils {

/// Looks for a world, and stores where it lies. False when there is none.
bool process(WorldSave& save);

bool validate(const QFileInfo& file);
/// The same for an archive with these entries.
bool validate(const QStringList& entries);

} // namespace WorldSaveUtils
