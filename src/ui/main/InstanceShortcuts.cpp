// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/InstanceShortcuts.h"

#include "appearance/IconList.h"
#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "core/DesktopServices.h"
#include "core/FileSystem.h"
#include "core/Shortcut.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/common/FileDialogs.h"

#include <QCoreApplication>

namespace ShortcutUtils {

namespace {

QString dialogTitle()
{
    return QObject::tr("Create Shortcut");
}

// Returns false in every case, so that a caller can report a problem and give up in one statement.
bool fail(const Shortcut& shortcut, const QString& message)
{
    CustomMessageBox::showError(shortcut.parent, dialogTitle(), message);
    return false;
}

// The path has no extension. createInstanceShortcut() expects it like that, from each of its
// callers here.
QString shortcutPath(const QString& folder, const Shortcut& shortcut)
{
    return folder + '/' + FS::FileNameFromString(shortcut.name, {});
}

/// Each icon has a file of its own, because the shortcuts to one instance can have different icons.
QString iconFile(const BaseInstance& instance, const QString& key)
{
    // Shortcuts with the same icon key share one file, which is written anew each time. The key is
    // cleaned first, as it may hold characters that a file name can't.
    return instance.instanceRoot() + "/shortcut-" + FS::RemoveInvalidFilenameChars(key) + '.' +
           QString(FS::shortcutIconFormat).toLower();
}

bool writeIcon(const Shortcut& shortcut, const QString& key, const QString& path)
{
    PSaveFile file(path);
    if (!file.open(QIODevice::WriteOnly))
        return fail(shortcut, QObject::tr("Failed to create icon for application: %1").arg(file.errorString()));
    // The ratio of 1.0 makes the size count in real pixels, whatever the scaling of the screen.
    const QPixmap picture = AppServices::instance()->icons()->getIcon(key).pixmap(QSize(1024, 1024), 1.0);
    // Writing the picture isn't enough: commit() can still fail, for example on a full disk, and
    // the shortcut would then point to an icon that isn't there.
    if (!picture.save(&file, FS::shortcutIconFormat) || !file.commit())
        return fail(shortcut, QObject::tr("Failed to create icon for application."));
    return true;
}

/// Adds the data folder unless it is the default one, as the launcher only finds the instance there.
QStringList launcherArguments(const Shortcut& shortcut)
{
    const QStringList arguments = QStringList{"--launch", shortcut.instance->uuid()} + shortcut.extraArguments;
    // The working directory is taken for the data folder in use, so this relies on the launcher
    // running there.
    const QDir folder = QDir::current();
    return folder == QDir(DesktopServices::perUserDataFolder()) ? arguments
                                                                : arguments + QStringList{"--dir", folder.path()};
}

// The success text must hold a "%1" for the kind of target. A failure needs no message here, since
// createInstanceShortcut() has already shown one.
bool createAndReport(const Shortcut& shortcut, const QString& filePath, const QString& success)
{
    if (!createInstanceShortcut(shortcut, filePath))
        return false;
    CustomMessageBox::showMessage(shortcut.parent, dialogTitle(), success.arg(shortcut.targetText));
    return true;
}

} // namespace

// Works in an order where each step needs the one before: the launcher's path, the icon, the
// shortcut that refers to both, and at last the entry in the instance. The first failure ends it,
// so an instance never lists a shortcut that wasn't created.
bool createInstanceShortcut(const Shortcut& shortcut, const QString& filePath)
{
    if (!shortcut.instance)
        return false;
    BaseInstance& instance = *shortcut.instance;
    const QString launcher = DesktopServices::persistentPath(QCoreApplication::applicationFilePath());
    if (launcher.isEmpty())
        return fail(shortcut, QObject::tr("The launcher is in the folder it was extracted from, therefore it cannot "
                                          "create shortcuts."));

    // An icon chosen for the shortcut takes precedence over that of the instance.
    const QString iconKey = shortcut.iconKey.isEmpty() ? instance.iconKey() : shortcut.iconKey;
    const QString icon = iconFile(instance, iconKey);
    if (!writeIcon(shortcut, iconKey, icon))
        return false;

    // Returns the path of the shortcut as it was really created, or an empty one on failure. That
    // path is registered, rather than the one passed in, which lacks the extension.
    const QString path = FS::createShortcut(filePath, launcher, launcherArguments(shortcut), shortcut.name, icon);
    if (path.isEmpty())
        return fail(shortcut, QObject::tr("Failed to create %1 shortcut!").arg(shortcut.targetText));
    instance.registerShortcut({shortcut.name, path, shortcut.target});
    return true;
}

bool createInstanceShortcutOnDesktop(const Shortcut& shortcut)
{
    // Without an instance there is nothing to report on, so this ends silently, before a folder is
    // looked up.
    if (!shortcut.instance)
        return false;
    const QString desktop = FS::getDesktopDir();
    if (desktop.isEmpty())
        return fail(shortcut, QObject::tr("Couldn't find desktop?!"));
    return createAndReport(shortcut, shortcutPath(desktop, shortcut),
                           QObject::tr("Created a shortcut to this %1 on your desktop!"));
}

// Puts the shortcuts in a subfolder named after the launcher, which keeps them together in the
// applications folder. The subfolder is created when needed.
bool createInstanceShortcutInApplications(const Shortcut& shortcut)
{
    if (!shortcut.instance)
        return false;
    const QString applications = FS::getApplicationsDir();
    if (applications.isEmpty())
        return fail(shortcut, QObject::tr("Couldn't find applications folder?!"));
    const QString folder = FS::PathCombine(applications, BuildConfig.displayName + " Instances");
    if (!FS::ensureFolderPathExists(folder))
        return fail(shortcut, QObject::tr("Failed to create instances folder in applications folder!"));
    return createAndReport(shortcut, shortcutPath(folder, shortcut),
                           QObject::tr("Created a shortcut to this %1 in your applications folder!"));
}

// Lets the player choose the place, with the desktop as the starting folder. Cancelling returns
// false without a message, as it is no error.
bool createInstanceShortcutInOther(const Shortcut& shortcut)
{
    if (!shortcut.instance)
        return false;
    const QString extension = FS::shortcutExtension;
    QString path = FileDialogs::chooseSavePath({.parent = shortcut.parent,
                                                .purpose = "shortcut",
                                                .caption = dialogTitle(),
                                                .filter = QObject::tr("Desktop Entries") + " (*" + extension + ')',
                                                .folder = FS::getDesktopDir()},
                                               {.title = shortcut.name, .ending = extension, .replaces = false});
    if (path.isEmpty())
        return false;
    // The dialog was told the ending, and the shortcut's path is passed on without it. With
    // ".desktop", the last 8 characters go, and "/home/Pack.desktop" becomes "/home/Pack".
    path.chop(extension.size());
    return createAndReport(shortcut, path, QObject::tr("Created a shortcut to this %1!"));
}

} // namespace ShortcutUtils
