// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QDateTime>
#include <QDir>
#include <QStringList>

#include <functional>
#include <memory>
#include <optional>

struct archive;
struct archive_entry;

namespace BWRZip {

/// Reads zip archives, and tar archives, also with gzip or xz. Each iteration opens the file again, and ends early when
/// its `WorkerTask` is aborted, as a small archive can unpack to any size.
///
/// A damaged archive is read up to the first damaged entry, which is enough to look for a name or a picture. Callers
/// that need all entries have to check `endedEarly()`.
class ArchiveReader
{
public:
    class File;

    explicit ArchiveReader(const QString& archivePath, qint64 blockSize = 64 * 1024);
    virtual ~ArchiveReader() = default;

    /// Whether the file is an archive, also an empty or damaged one. Reads only its start and end.
    static bool canOpen(const QString& archivePath) { return ArchiveReader(archivePath).open() != nullptr; }

    QString getZipName() const { return m_archivePath; }

    /// The names that `collectFiles` found, in the order of the archive.
    QStringList getFiles() const { return m_files; }

    /// Appends the names of the entries to `getFiles()`. Returns false if the archive is damaged or has too many.
    bool collectFiles(bool onlyFiles);

    /// Whether the collected names include this file or folder, in any case.
    bool exists(const QString& path) const;

    /// Calls `callback` for each entry, until it sets `stop`, or returns false, which counts as a failure. The file is
    /// only valid during the call. Unread data is skipped.
    bool parse(const std::function<bool(File* file, bool& stop)>& callback);
    bool parse(const std::function<bool(File* file)>& callback);

    /// Whether the last iteration was aborted, or stopped at a damaged entry.
    bool endedEarly() const { return m_endedEarly; }

    /// Why the last iteration could not open or read the archive. Empty after a success.
    QString error() const { return m_error; }

    /// The first entry of exactly this name, ready to be read; null when there is none.
    std::unique_ptr<File> goToFile(const QString& name);

private:
    std::unique_ptr<File> open();
    bool goToNext(File& file);

    QString m_archivePath;
    qint64 m_blockSize;
    QStringList m_files;
    bool m_endedEarly = false;
    QString m_error;
};

/// The current entry of an iteration.
class ArchiveReader::File
{
public:
    File();
    virtual ~File();

    QString filename() const;
    bool isFile() const;
    /// Whether the data is encrypted. The player cannot enter a password.
    bool isLocked() const;
    QDateTime dateTime() const;
    const char* error() const;

    /// The entry that this hard link refers to; empty for other entries.
    QString hardLink() const;
    void setHardLink(const QString& name);

    /// Returns the data that could be read, at most 64 MiB. `status` is 1 when the data is complete.
    QByteArray readAll(int* status = nullptr);
    bool skip();

    /// Writes the entry to a zip writer, which takes plain data (`sequential`), or to a disk writer, which takes blocks
    /// with offsets. If `targetName` is empty, the entry keeps its name.
    ///
    /// With a root, only files, folders and links are written, and none that leads out of it. Disk writers refuse paths
    /// with links, so the root has to be a canonical path.
    bool writeFile(archive* out, const QString& targetName, const std::optional<QDir>& root, bool sequential);
    bool writeFile(archive* out, const QString& targetName = {}, bool sequential = false)
    {
        return writeFile(out, targetName, std::nullopt, sequential);
    }
    /// Why the last write failed, such as a full disk or a damaged archive. Empty when the entry was refused.
    QString lastWriteError() const { return m_lastWriteError; }

    int readNextHeader();

private:
    friend class ArchiveReader;
    struct Source;
    struct Release
    {
        void operator()(archive* handle) const;
    };

    bool open(const QString& path, qint64 blockSize);
    bool copyData(archive* out, bool sequential);

    std::unique_ptr<Source> m_source; ///< `m_archive` reads from it
    std::unique_ptr<archive, Release> m_archive;
    archive_entry* m_entry = nullptr; ///< owned by `m_archive`
    QString m_lastWriteError;
};

/// The message for the player about an archive with encrypted entries.
QString passwordNeededText();

/// Returns `passwordNeededText()` if the archive has encrypted entries, else the error of reading it, if any.
QString whyUnreadable(const QString& archivePath);

} // namespace BWRZip
