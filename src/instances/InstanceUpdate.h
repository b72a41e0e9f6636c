// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QStringList>

/// Puts the next version of an instance over the old one: all of it or nothing. Meanwhile the old files wait under
/// other names, and a record beside the staging folder tells which they are.
namespace InstanceUpdate {

/// Takes the staging folder away on success. `obsolete` are the files of the old version that the next one has no more.
bool apply(const QString& stagingFolder, const QString& instanceRoot, const QStringList& obsolete);

/// Ends what a killed launcher left half done: as a rule this brings the old version back, as a world loses what its
/// mods made when it is opened without them. False while that fails: it needs the staging folder to try again.
bool settle(const QString& stagingFolder);

} // namespace InstanceUpdate
