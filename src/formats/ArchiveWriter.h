// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/FileSystem.h"
#include "formats/ArchiveReader.h"

#include <QMutex>

namespace BWRZip {

/// Held while a disk writer is made or given an entry. It then learns the umask by changing it, which counts for the
/// whole process: two at once could leave it changed.
inline QMutex umaskMutex;

/// The name for an archive, in UTF-8. One that is no valid text keeps the characters that stand for its bytes.
QByteArray nameInArchive(const QString& name);

/// Empty for an error that is none of the system's.
QString systemError(archive* handle);

/// Writes a new zip archive, entry by entry and without compression. That is fast, for archives that are soon thrown
/// away; all others are written by `ZipWriter`. An older archive is replaced when the writer is closed or destroyed.
class ArchiveWriter
{
public:
    explicit ArchiveWriter(const QString& archivePath) : m_filename(archivePath) {}
    virtual ~ArchiveWriter() { close(); }
    Q_DISABLE_COPY(ArchiveWriter)

    bool open();
    bool close();

    /// Gives up, unless the archive is closed already.
    void discard();

    /// What the system said to a write that has just failed, such as that the disk is full. Empty for other reasons.
    QString error() const;

    /// A link is stored as a link, with an absolute target.
    bool addFile(const QString& path, const QString& entryName);
    bool addFile(ArchiveReader::File* file);

    struct CloseAndFree
    {
        void operator()(archive* handle) const;
    };
    using DiskWriter = std::unique_ptr<archive, CloseAndFree>;

    /// Extracts entries to absolute paths. It refuses those that go through ".." or a link. Folders get their times
    /// and permissions at the end, when the writer goes away.
    static DiskWriter createDiskWriter();

    /// Spares a disk writer the search for links, for files that go into the same folder as the last one.
    static void setFolderIsKnown(archive* diskWriter, bool known);

private:
    bool writeHeader(archive_entry* entry, const QString& entryName);

    QString m_filename;
    QString m_error;              ///< where `m_archive` does not know it
    archive* m_archive = nullptr; ///< only while open, like the next
    std::optional<PSaveFile> m_file;
};

} // namespace BWRZip
