// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>
#include <QStringList>

/// Files on the desktop or in the menu that start a program with fixed arguments.
namespace FS {

#ifdef Q_OS_MACOS
constexpr char shortcutExtension[] = ""; ///< for file dialogs, which show none there
constexpr char shortcutIconFormat[] = "ICNS";
#else
constexpr char shortcutExtension[] = ".desktop";
constexpr char shortcutIconFormat[] = "PNG";
#endif

QString getDesktopDir();
QString getApplicationsDir();

/// Joins arguments with blanks. In each, `wrap` becomes `escape`, and `wrap` goes around it; on request only
/// where the argument would fall apart without.
QString quoteArgs(const QStringList& args, const QString& wrap, const QString& escape, bool wrapOnlyIfNeeded = false);

/// Makes the system's own kind of shortcut and returns its path: `destination` with an extension. An empty
/// `destination` stands for the name on the desktop. Returns an empty text on failure, also when there is one already.
QString createShortcut(const QString& destination, const QString& target, const QStringList& args, const QString& name,
                       const QString& iconPath);

/// Goes by kind and name alone. To be asked before removing a file whose path comes from a settings file.
bool isShortcut(const QString& path);

/// For a shortcut whose icon lies in a folder that has been renamed.
void moveShortcutIcon(const QString& shortcut, const QString& oldFolder, const QString& newFolder);

/// For macOS: an application that is a folder with a script. The icon, an ICNS file, is moved into it.
QString createApplicationBundle(const QString& destination, const QString& target, const QStringList& args,
                                const QString& name, const QString& iconPath);

/// For Linux: a desktop entry. It refers to the icon, a PNG file, where that lies.
QString createDesktopEntry(const QString& destination, const QString& target, const QStringList& args,
                           const QString& name, const QString& iconPath);

/// Lets the player's desktop open links of this scheme with the program, unless another program is there for them, such
/// as the installed launcher. On macOS the application bundle does that.
void registerUrlScheme(const QString& scheme, const QString& program);

} // namespace FS
