// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QStringList>

/// Lists of the files that a modpack put into the game folder besides its downloads, so that the next version of the
/// pack can take them away. The list `name` is the file "<name>.txt" in the folder `parent`.
namespace Override {

/// Lists all files of the folder. A failure is logged.
void createOverrides(const QString& name, const QString& parent, const QString& overridesFolder);

/// Paths relative to the game folder. An entry can be empty, but none leads out of that folder.
QStringList readOverrides(const QString& name, const QString& parent);

} // namespace Override
