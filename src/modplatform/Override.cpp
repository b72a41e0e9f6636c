// SPDX-License-Identifier: GPL-3.0-or-later
#include "modplatform/Override.h"

#include "core/FileSystem.h"

#include <QDebug>
#include <QDirIterator>
#include <QTextStream>

namespace Override {

// Writes and reads back a text file with one relative path per line. createOverrides walks the
// folder with all its subfolders, hidden files included, and stores UTF-8 paths relative to that
// folder. readOverrides trims each line and drops absolute paths and those that lead outside. Both
// turn file system exceptions into log warnings, so a caller can't tell a failed read from an
// empty list.
void createOverrides(const QString& name, const QString& parent, const QString& overridesFolder)
{
    const QDir folder(overridesFolder);
    QByteArray list;
    QDirIterator files(overridesFolder, QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
    while (files.hasNext())
        list += folder.relativeFilePath(files.next()).toUtf8() + '\n';

    const QString path = FS::PathCombine(parent, name + ".txt");
    try {
        FS::writeReplacingLink(path, list);
    } catch (const FS::FileSystemException& error) {
        qWarning() << "Failed to open file" << path << "for writing:" << error.what();
    }
}

QStringList readOverrides(const QString& name, const QString& parent)
{
    const QString path = FS::PathCombine(parent, name + ".txt");
    // A missing list is an ordinary case: it gives an empty result without a warning.
    if (!QFile::exists(path))
        return {};
    QByteArray list;
    try {
        list = FS::read(path);
    } catch (const FS::FileSystemException& error) {
        qWarning() << error.what();
        return {};
    }

    QStringList entries;
    QTextStream lines(list);
    for (QString line; lines.readLineInto(&line);) {
        const QString entry = line.trimmed();
        // These files will be deleted, so don't trust the list: it may have come with an imported instance.
        if (entry.isEmpty() || (QDir::isRelativePath(entry) && FS::isInside("/folder", entry)))
            entries << entry;
        else
            qWarning() << "Ignoring" << entry << "in" << path;
    }
    return entries;
}

} // namespace Override
