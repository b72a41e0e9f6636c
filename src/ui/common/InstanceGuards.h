// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

class BaseInstance;
class QWidget;

/// For an instance that has got a new name already: renames its folder too, if the player wants that.
/// Returns the new path of the folder; empty when it keeps the old one. The instance object keeps the old one anyway.
QString askToUpdateInstanceDirName(BaseInstance* instance, const QString& oldName, const QString& newName,
                                   QWidget* parent);

/// Whether the player lets something happen to an instance whose files others may link. `verb` says what: "Deleting".
bool checkLinkedInstances(const QString& id, QWidget* parent, const QString& verb);

/// Whether an update is replacing the files of the instance, so that nobody can use them. The player is told then.
bool refuseDuringUpdate(const BaseInstance& instance, QWidget* parent);
