// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/FileSystem.h"
#include "kit/TestArchive.h"

#include <QFileInfo>

/// Writes the entries into an archive when the name has a suffix, else into a folder.
inline QFileInfo makePack(const QString& path, const QList<ArchivedEntry>& entries)
{
    if (QFileInfo(path).suffix().isEmpty()) {
        QDir().mkpath(path);
        for (const ArchivedEntry& entry : entries) {
            const QString file = path + '/' + QString::fromUtf8(entry.name);
            if (file.endsWith('/'))
                QDir().mkpath(file);
            else
                FS::write(file, entry.data);
        }
    } else {
        writeArchive(path, entries);
    }
    return QFileInfo(path);
}
