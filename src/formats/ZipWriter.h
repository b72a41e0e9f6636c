// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/FileSystem.h"

#include <QQueue>

namespace BWRZip {

/// Writes a new zip archive, and compresses on all cores: large files in parts, small ones several at once. The archive
/// takes the place of an older one when it is closed, and only then.
class ZipWriter
{
public:
    explicit ZipWriter(const QString& archivePath) : m_file(archivePath) {}

    bool open() { return m_file.open(QIODevice::WriteOnly); }

    // Any of these may fail for a file that was added before.

    /// A link is stored as a link, with an absolute target.
    bool addFile(const QString& path, const QString& entryName);
    bool addData(const QString& entryName, const QByteArray& data);
    bool close();

    /// The entry whose file cannot be read. Empty when it is the archive that cannot be written.
    QString unreadableEntry() const { return m_unreadableEntry; }
    /// Why the archive cannot be written.
    QString error() const { return m_file.error() == QFile::NoError ? QString() : m_file.errorString(); }

private:
    struct Entry
    {
        QString name;
        quint32 mode; ///< type and permissions
        qint64 modified;
        bool isLarge = false; ///< its sizes may take more than 32 bits
        qint64 offset = 0;    ///< in the archive
        quint32 checksum = 0;
        qint64 size = 0;
        qint64 packedSize = 0;
    };

    /// Of an entry.
    struct Part
    {
        bool isLast = true;
        QByteArray content = {}; ///< or it is in the file
        QString path = {};
        qint64 offset = 0;
    };

    struct PackedPart
    {
        bool isLast;
        bool isRead;
        QByteArray packed = {};
        quint32 checksum = 0;
        qint64 size = 0; ///< before
    };

    static PackedPart pack(const Part& part);
    static QByteArray header(const Entry& entry, bool isInDirectory);

    bool fail(const QString& entryName);
    bool add(const Part& part, qint64 size);
    void packBatch();
    bool writeBatch();
    bool write(const PackedPart& part);
    bool writeDirectory();

    PSaveFile m_file;
    QList<Entry> m_entries;
    qsizetype m_written = 0; ///< of the entries
    QList<Part> m_batch;     ///< for the next worker
    qint64 m_batchSize = 0;
    QQueue<QFuture<QList<PackedPart>>> m_packedBatches;
    QString m_unreadableEntry;
};

} // namespace BWRZip
