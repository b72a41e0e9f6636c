// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/FileSystem.h"

#include <QQueue>

namespace BWRZip {

/// Writes a new zip archive, and compresses on all cores: large files in parts, small ones in batches. An old archive
/// is only replaced by `close`.
class ZipWriter
{
public:
    /// Every call fails once `isAborted` returns true.
    ZipWriter(const QString& archivePath, std::function<bool()> isAborted)
        : m_file(archivePath), m_isAborted(std::move(isAborted))
    {
    }

    bool open() { return m_file.open(QIODevice::WriteOnly); }

    // After a failure of one of these, the archive cannot be completed, unless the file was missing.

    bool addFile(const QString& path, const QString& entryName);
    /// Stores a link with an absolute target.
    bool addLink(const QFileInfo& link, const QString& entryName);
    bool addData(const QString& entryName, const QByteArray& data);
    bool close();

    /// Whether the last file was missing, even if it exists by now.
    bool wasSourceMissing() const { return m_wasSourceMissing; }

    /// The error in writing the archive. Empty when a file to be added could not be read.
    QString error() const { return m_file.error() == QFile::NoError ? m_syncError : m_file.errorString(); }

private:
    struct Entry
    {
        QString name;
        quint32 mode; ///< type and permissions
        qint64 modified;
        bool needsZip64 = false; ///< its sizes may take more than 32 bits
        qint64 offset = 0;       ///< in the archive
        quint32 checksum = 0;
        qint64 size = 0;
        qint64 packedSize = 0;
    };

    /// A piece of an entry's content.
    struct Part
    {
        QByteArray content;
        bool isLast = true;
    };

    struct PackedPart
    {
        QByteArray content;
        bool isLast;
        quint32 checksum; ///< of the uncompressed content, like the size
        qint64 size;
    };

    static PackedPart pack(const Part& part);
    static QByteArray header(const Entry& entry, bool isInDirectory);

    bool add(const Part& part);
    void startPackingBatch();
    bool writeBatch();
    bool write(const PackedPart& part);
    bool writeCentralDirectory();

    PSaveFile m_file;
    QString m_syncError;
    bool m_wasSourceMissing = false;
    const std::function<bool()> m_isAborted;
    QList<Entry> m_entries;
    qsizetype m_written = 0; ///< number of complete entries
    QList<Part> m_batch;     ///< parts for the next worker
    qint64 m_batchSize = 0;
    QQueue<QFuture<QList<PackedPart>>> m_packedBatches;
};

} // namespace BWRZip
