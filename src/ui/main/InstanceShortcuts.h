// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "instances/BaseInstance.h"

#include <QPointer>
#include <QWidget>

/// Creates shortcuts that start the launcher and launch an instance. The instance stores their paths, and they are
/// deleted with it. Each function shows its errors, and returns whether a shortcut was created.
namespace ShortcutUtils {

struct Shortcut
{
    QPointer<BaseInstance> instance;
    QString name;
    QString targetText; ///< what the shortcut starts: "instance", "world" or "server", translated
    QPointer<QWidget> parent;
    QStringList extraArguments;                      ///< for the launcher, after those that name the instance
    QString iconKey;                                 ///< empty for the instance's icon
    ShortcutTarget target = ShortcutTarget::Desktop; ///< only stored with the path; each function has its own place
};

/// `filePath` has no extension. Unlike the other functions, this one shows no message after a success.
bool createInstanceShortcut(const Shortcut& shortcut, const QString& filePath);

bool createInstanceShortcutOnDesktop(const Shortcut& shortcut);
bool createInstanceShortcutInApplications(const Shortcut& shortcut);
/// Asks the player where to save the shortcut.
bool createInstanceShortcutInOther(const Shortcut& shortcut);

} // namespace ShortcutUtils
