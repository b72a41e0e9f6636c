// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QDir>
#include <QDirIterator>
#include <QStringList>

#include <filesystem>

/// Makes files with their parent folders; each holds its own relative path. A name ending in "/" is an empty folder.
inline void makeFiles(const QString& root, const QStringList& paths)
{
    for (const QString& path : paths) {
        const QString full = root + '/' + path;
        QDir().mkpath(full.left(full.lastIndexOf('/')));
        if (path.endsWith('/'))
            continue;
        QFile file(full);
        if (!file.open(QIODevice::WriteOnly) || file.write(path.toUtf8()) < 0)
            qFatal("Cannot write %s", qUtf8Printable(full));
    }
}

inline QString contentOf(const QString& path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
}

/// All that lies below a folder, sorted, as "folder/", "file" and "link -> target".
inline QStringList listingOf(const QString& root)
{
    QStringList lines;
    QDirIterator entries(root, QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot,
                         QDirIterator::Subdirectories);
    while (entries.hasNext()) {
        const QFileInfo entry(entries.next());
        const QString path = entry.filePath().mid(root.size() + 1);
        if (entry.isSymLink())
            lines << path + " -> " +
                         QString::fromStdString(std::filesystem::read_symlink(entry.filePath().toStdString()));
        else
            lines << (entry.isDir() ? path + '/' : path);
    }
    lines.sort();
    return lines;
}

/// Like `listingOf`, without the folders.
inline QStringList filesOf(const QString& root)
{
    QStringList lines = listingOf(root);
    lines.removeIf([](const QString& line) { return line.endsWith('/'); });
    return lines;
}
