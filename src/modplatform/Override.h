// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QStringList>

/// Lists of the files that a modpack put into the game folder besides its downloads, so that an update of the pack can
/// remove them. The list `name` is the file "<name>.txt" in the folder `parent`.
namespace Override {

/// Writes a list of all files in `overridesFolder`. Only logs errors.
void createOverrides(const QString& name, const QString& parent, const QString& overridesFolder);

/// Returns paths relative to the game folder. Entries can be empty, but never lead out of that folder.
QStringList readOverrides(const QString& name, const QString& parent);

} // namespace Override
