// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "instances/BaseInstance.h"

#include <QPointer>
#include <QWidget>

/// Shortcuts that start the launcher and have it launch one instance. The instance remembers them, so that they go
/// when it goes. Each function tells the player what went wrong, and returns whether a shortcut was made.
namespace ShortcutUtils {

struct Shortcut
{
    QPointer<BaseInstance> instance;
    QString name;
    QString targetText; ///< what it starts, for messages: "instance", "world" or "server", translated
    QPointer<QWidget> parent;
    QStringList extraArguments;                      ///< for the launcher, after those that name the instance
    QString iconKey;                                 ///< empty for the instance's own
    ShortcutTarget target = ShortcutTarget::Desktop; ///< only remembered: the function decides where it goes
};

/// `filePath` has no extension. Does not tell of a success, as the others do.
bool createInstanceShortcut(const Shortcut& shortcut, const QString& filePath);

bool createInstanceShortcutOnDesktop(const Shortcut& shortcut);
bool createInstanceShortcutInApplications(const Shortcut& shortcut);
/// The player chooses the place.
bool createInstanceShortcutInOther(const Shortcut& shortcut);

} // namespace ShortcutUtils
