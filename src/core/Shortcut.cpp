// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/Shortcut.h"

#include "core/BuildConfig.h"
#include "core/DesktopServices.h"
#include "core/FileSystem.h"

#include <QDebug>
#include <QRegularExpression>
#include <QStandardPaths>

namespace FS {

namespace {

// Creates, recognizes and updates shortcuts, and maintains the desktop entry that opens links of a
// URL scheme. `createShortcut` picks the kind for the platform; both kinds take their path from
// `newShortcutPath` and build their command with `commandLine`, so they quote arguments alike. For
// a desktop entry the command passes through three layers in a fixed order: shell quoting, doubled
// percent signs, then the escapes of entry values. A creation that fails returns an empty path.
constexpr auto executable = QFile::ExeOwner | QFile::ExeUser | QFile::ExeGroup | QFile::ExeOther;

/// Returns the path of a new shortcut. Logs a warning and returns an empty path when it cannot be created.
QString newShortcutPath(QString destination, const QString& name, const QString& extension)
{
    // Only the name used on the desktop goes through `RemoveInvalidFilenameChars`; a given
    // destination is taken as it is.
    if (destination.isEmpty())
        destination = PathCombine(getDesktopDir(), RemoveInvalidFilenameChars(name));
    if (!ensureFilePathExists(destination)) {
        qWarning() << "Destination path can't be created!";
        return {};
    }
    // The extension is part of the check: for `/d/Game` it looks for `/d/Game.desktop`, and an
    // existing folder `/d/Game` does not matter.
    if (QFileInfo::exists(destination + extension)) {
        qWarning() << "Application already exists!";
        return {};
    }
    return destination + extension;
}

/// Quotes a command for a shell. Desktop entries have the same rules.
QString commandLine(const QString& target, const QStringList& args)
{
    QStringList words = QStringList(target) + args;
    // Between double quotes, a shell still interprets these three characters. They are escaped
    // before `quoteArgs` turns `"` into `\"`, or its backslashes would be doubled here. For
    // example, `a$b"c` ends up as `"a\$b\"c"`.
    words.replaceInStrings(QRegularExpression(R"(([\\$`]))"), R"(\\1)");
    return quoteArgs(words, "\"", "\\\"");
}

bool openForWriting(QFile& file)
{
    if (file.open(QIODevice::WriteOnly | QIODevice::Text))
        return true;
    qWarning() << "Failed to open file" << file.fileName() << "for writing:" << file.errorString();
    return false;
}

bool writeAndClose(QFile& file, const QString& text)
{
    const QByteArray data = text.toUtf8();
    // `QFile` buffers its data, so a full disk may only show up in `flush`. A short write counts
    // as a failure too.
    const bool written = file.write(data) == data.size() && file.flush();
    if (!written)
        qWarning() << "Failed to write file" << file.fileName() << ":" << file.errorString();
    file.close();
    return written;
}

QString infoPlist(QString name)
{
    // The ampersand goes first, or `<` would end up as `&amp;lt;`.
    name.replace('&', "&amp;").replace('<', "&lt;").replace('>', "&gt;");
    return QStringLiteral(R"(<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<plist version="1.0">
<dict>
    <key>CFBundleExecutable</key>
    <string>Run.command</string>
    <key>CFBundleIconFile</key>
    <string>Icon.icns</string>
    <key>CFBundleName</key>
    <string>%1</string>
    <key>CFBundlePackageType</key>
    <string>APPL</string>
    <key>CFBundleShortVersionString</key>
    <string>1.0</string>
    <key>CFBundleVersion</key>
    <string>1.0</string>
</dict>
</plist>)")
        .arg(name);
}

/// Escapes a value of a desktop entry. Commands have to be quoted first.
QString escapeEntryValue(QString text)
{
    // Backslashes go first, or those of the other escapes would be doubled. A raw line break would
    // end the value and start another line of the entry.
    return text.replace('\\', "\\\\").replace('\n', "\\n").replace('\r', "\\r").replace('\t', "\\t");
}

/// The command of a desktop entry.
QString entryCommand(const QString& target, const QStringList& args)
{
    // Desktops do not unescape "%%" in the path of a program, so `env` starts such a program.
    QString command = target.contains('%') ? commandLine("env", QStringList(target) + args) : commandLine(target, args);
    // A single percent sign would start a field code such as `%u`. The target `/opt/50%/run`
    // becomes `"env" "/opt/50%%/run"`.
    return escapeEntryValue(command.replace('%', "%%"));
}

/// The names of the desktop entries that are registered for this type of links.
QStringList knownHandlers(const QString& linkType)
{
    // The line `x-scheme-handler/foo=a.desktop;b.desktop;` yields two names. Without a match the
    // captured text is empty and adds none.
    const QRegularExpression line('^' + QRegularExpression::escape(linkType) + "=(.*)$",
                                  QRegularExpression::MultilineOption);
    QStringList entries;
    for (const QString& path : QStandardPaths::locateAll(QStandardPaths::ApplicationsLocation, "mimeinfo.cache")) {
        QFile cache(path);
        if (cache.open(QIODevice::ReadOnly))
            entries += line.match(cache.readAll()).captured(1).split(';', Qt::SkipEmptyParts);
    }
    return entries;
}

// The cache may still list an entry whose file is gone, so `registerUrlScheme` counts a name only
// if its file is found.
bool isDesktopEntryThere(const QString& name)
{
    return !QStandardPaths::locate(QStandardPaths::ApplicationsLocation, name).isEmpty();
}

} // namespace

QString getDesktopDir()
{
    return QStandardPaths::writableLocation(QStandardPaths::DesktopLocation);
}

QString getApplicationsDir()
{
    return QStandardPaths::writableLocation(QStandardPaths::ApplicationsLocation);
}

QString quoteArgs(const QStringList& args, const QString& wrap, const QString& escape, bool wrapOnlyIfNeeded)
{
    QStringList words;
    for (QString word : args) {
        word.replace(wrap, escape);
        const bool bare = wrapOnlyIfNeeded && !word.contains(' ') && !word.contains('\t') && !word.contains(wrap);
        // When everything is wrapped, an empty argument becomes `""` and so remains an argument of
        // its own.
        words.append(bare ? word : wrap + word + wrap);
    }
    return words.join(' ');
}

QString createShortcut(const QString& destination, const QString& target, const QStringList& args, const QString& name,
                       const QString& iconPath)
{
#ifdef Q_OS_MACOS
    return createApplicationBundle(destination, target, args, name, iconPath);
#else
    return createDesktopEntry(destination, target, args, name, iconPath);
#endif
}

bool isShortcut(const QString& path)
{
    // Anything that is not a folder, even a path where nothing exists, is judged by the extension
    // `.desktop`.
    const QFileInfo entry(path);
    return entry.isDir() ? path.endsWith(".app") : path.endsWith(".desktop");
}

void updateShortcutIconPath(const QString& shortcut, const QString& oldFolder, const QString& newFolder)
{
    if (!shortcut.endsWith(".desktop")) // an application bundle holds its icon
        return;
    try {
        const QString text = QString::fromUtf8(read(shortcut));
        // The line break ties the match to the start of a line, and the slash keeps `/icons/a`
        // from matching `/icons/ab`. Both folders are escaped because the entry stores its path
        // that way.
        const QString moved = QString(text).replace("\nIcon=" + escapeEntryValue(oldFolder) + '/',
                                                    "\nIcon=" + escapeEntryValue(newFolder) + '/');
        if (moved != text)
            write(shortcut, moved.toUtf8());
    } catch (const FileSystemException&) {
        // Already logged. The shortcut still works.
    }
}

QString createApplicationBundle(const QString& destination, const QString& target, const QStringList& args,
                                const QString& name, const QString& iconPath)
{
    const QString path = newShortcutPath(destination, name, ".app");
    if (path.isEmpty())
        return {};
    if (!QDir().mkdir(path)) {
        qWarning() << "Couldn't create application";
        return {};
    }
    // `mkdir` makes one level at a time, so `Contents` must exist before its two subfolders.
    const QDir contents(path + "/Contents");
    if (!QDir().mkdir(contents.path()) || !contents.mkdir("Resources") || !contents.mkdir("MacOS")) {
        qWarning() << "Couldn't create directories within application";
        return {};
    }

    // Opened before the icon is moved, so that a failure here leaves the icon where it was. Its
    // text is written last, after the script is complete.
    QFile info(contents.filePath("Info.plist"));
    if (!openForWriting(info))
        return {};
    // A failed move is not an error: the bundle is then finished without its icon.
    QFile::rename(iconPath, contents.filePath("Resources/Icon.icns"));
    QFile script(contents.filePath("MacOS/Run.command"));
    if (!openForWriting(script) || !writeAndClose(script, "#!/bin/bash\n" + commandLine(target, args) + '\n'))
        return {};
    // `Info.plist` names this script as the program of the bundle, so it must be executable.
    script.setPermissions(script.permissions() | executable);
    return writeAndClose(info, infoPlist(name)) ? path : QString();
}

QString createDesktopEntry(const QString& destination, const QString& target, const QStringList& args,
                           const QString& name, const QString& iconPath)
{
    const QString path = newShortcutPath(destination, name, ".desktop");
    if (path.isEmpty())
        return {};

    // `simplified` turns line breaks and tabs in the name into single spaces, so the menu shows
    // one plain line.
    QString text = "[Desktop Entry]\nType=Application\nStartupNotify=true\nCategories=Game;\nName=" +
                   escapeEntryValue(name.simplified()) + "\nExec=" + entryCommand(target, args) + '\n';
    // The path is made absolute because a desktop does not read the entry from our working folder.
    // Without an icon file the line is left out.
    if (const QFileInfo icon(iconPath); icon.isFile())
        text += "Icon=" + escapeEntryValue(icon.absoluteFilePath()) + '\n';
    try {
        write(path, text.toUtf8());
    } catch (const FileSystemException&) {
        return {}; // already logged
    }
    QFile::setPermissions(path, QFile::permissions(path) | executable);
    return path;
}

void registerUrlScheme(const QString& scheme, const QString& program)
{
#ifndef Q_OS_MACOS
    const QString target = DesktopServices::persistentPath(program);
    if (target.isEmpty())
        return;
    const QString linkType = "x-scheme-handler/" + scheme;
    const QString name = scheme + "-links.desktop";
    const QString path = PathCombine(getApplicationsDir(), name);
    QStringList others = knownHandlers(linkType);
    // Our own entry must not count as another program. The number of removed names also tells
    // whether the cache lists it already.
    const bool isKnown = others.removeAll(name) > 0;
    if (std::any_of(others.cbegin(), others.cend(), isDesktopEntryThere)) {
        // This also fails when there is no such file. Then nothing has changed and the database
        // needs no update.
        if (!QFile::remove(path)) // desktops would prefer this entry to the others
            return;
    } else {
        // `%u` is added after `entryCommand` has doubled the percent signs, so it stays a field
        // code, which the desktop replaces with the link.
        const QString text =
            "[Desktop Entry]\nType=Application\nStartupNotify=true\nNoDisplay=true\nName=" + BuildConfig.displayName +
            "\nExec=" + entryCommand(target, {}) + " %u\nMimeType=" + linkType + ";\n";
        // The same text is not enough: if the cache does not list the entry, the database still
        // has to be updated.
        if (QFile old(path); isKnown && old.open(QIODevice::ReadOnly) && old.readAll() == text.toUtf8())
            return;
        try {
            write(path, text.toUtf8());
        } catch (const FileSystemException&) {
            return; // already logged
        }
    }
    // Rebuilds the `mimeinfo.cache` of this folder, which `knownHandlers` reads on the next call.
    if (!DesktopServices::run("update-desktop-database", {getApplicationsDir()}))
        qWarning() << "Desktops may not learn which program opens links of" << scheme;
#endif
}

} // namespace FS
