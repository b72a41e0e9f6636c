// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>
#include <QStringList>

/// Files on the desktop or in the menu that start a program with fixed arguments.
namespace FS {

#ifdef Q_OS_MACOS
constexpr char shortcutExtension[] = ""; ///< for file dialogs; none on macOS
constexpr char shortcutIconFormat[] = "ICNS";
#else
constexpr char shortcutExtension[] = ".desktop";
constexpr char shortcutIconFormat[] = "PNG";
#endif

QString getDesktopDir();
QString getApplicationsDir();

/// Joins arguments with spaces. Each is enclosed in `wrap`, and any `wrap` in it is replaced by `escape`. With
/// `wrapOnlyIfNeeded`, only arguments with white space or `wrap` in them are enclosed.
QString quoteArgs(const QStringList& args, const QString& wrap, const QString& escape, bool wrapOnlyIfNeeded = false);

/// Creates the system's kind of shortcut and returns its path: `destination` with an extension. If `destination` is
/// empty, it is `name` on the desktop. Returns an empty string on failure, or if the shortcut already exists.
QString createShortcut(const QString& destination, const QString& target, const QStringList& args, const QString& name,
                       const QString& iconPath);

/// Checks only type and extension. Call this before removing a file whose path comes from a settings file.
bool isShortcut(const QString& path);

/// Updates the path of the icon in a shortcut after the icon's folder was renamed.
void updateShortcutIconPath(const QString& shortcut, const QString& oldFolder, const QString& newFolder);

/// For macOS: an application that is a folder with a script. The icon, an ICNS file, is moved into it.
QString createApplicationBundle(const QString& destination, const QString& target, const QStringList& args,
                                const QString& name, const QString& iconPath);

/// For Linux: a desktop entry, which refers to the icon, a PNG file, by its path.
QString createDesktopEntry(const QString& destination, const QString& target, const QStringList& args,
                           const QString& name, const QString& iconPath);

/// Registers the program for links of this scheme, unless there is already another program for them, such as the
/// installed launcher. Does nothing on macOS, where the application bundle registers the scheme.
void registerUrlScheme(const QString& scheme, const QString& program);

} // namespace FS
