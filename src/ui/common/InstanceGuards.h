// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

class BaseInstance;
class QWidget;

/// For a renamed instance: asks whether to rename its folder, too. Returns the new path of the folder, or an empty text
/// if it was not renamed. The instance object always keeps the old path.
QString askToUpdateInstanceDirName(BaseInstance* instance, const QString& oldName, const QString& newName,
                                   QWidget* parent);

/// Asks whether to proceed if other instances may link to files of this one. `verb` names the action, like "Deleting".
bool checkLinkedInstances(const QString& id, QWidget* parent, const QString& verb);

/// Returns whether the instance is being updated, so that it cannot be used, and if so tells the player.
bool refuseDuringUpdate(const BaseInstance& instance, QWidget* parent);
