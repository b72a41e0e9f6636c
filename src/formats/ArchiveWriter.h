// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/FileSystem.h"
#include "formats/ArchiveReader.h"

#include <QMutex>

namespace BWRZip {

/// Locked while a disk writer is created or gets an entry. libarchive then reads the umask by changing it for the whole
/// process, and two threads at once could leave it changed.
inline QMutex umaskMutex;

/// Encodes a file name in UTF-8. Bytes that are not valid UTF-8 stay the characters that `FS::decodeName` made of them.
QByteArray nameInArchive(const QString& name);

/// The system's error for the last operation; empty for other errors.
QString systemError(archive* handle);

/// Writes a new zip archive without compression, which is fast. Use this only for temporary archives, and `ZipWriter`
/// for all others. An old archive is replaced when the writer is closed or destroyed.
class ArchiveWriter
{
public:
    explicit ArchiveWriter(const QString& archivePath) : m_filename(archivePath) {}
    virtual ~ArchiveWriter() { close(); }
    Q_DISABLE_COPY(ArchiveWriter)

    bool open();
    bool close();

    /// Discards the new archive, unless it is closed already.
    void discard();

    /// The system's error for a write that has just failed, such as a full disk. Empty for other errors.
    QString error() const;

    /// A link is stored as a link, with an absolute target.
    bool addFile(const QString& path, const QString& entryName);
    bool addFile(ArchiveReader::File* file);

    struct CloseAndFree
    {
        void operator()(archive* handle) const;
    };
    using DiskWriter = std::unique_ptr<archive, CloseAndFree>;

    /// Creates a writer that extracts entries to absolute paths, but refuses those with ".." or a link in them. Folders
    /// get their times and permissions when the writer is destroyed.
    static DiskWriter createDiskWriter();

    /// Lets a disk writer skip the search for links, for files in the same folder as the last one.
    static void setSkipLinkCheck(archive* diskWriter, bool skip);

private:
    bool writeHeader(archive_entry* entry, const QString& entryName);

    QString m_filename;
    QString m_error;              ///< if `m_archive` does not have it
    archive* m_archive = nullptr; ///< null unless open, like `m_file`
    std::optional<PSaveFile> m_file;
};

} // namespace BWRZip
