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

/// Reads zip archives, and tar archives as they are or with gzip or xz around them. Each walk opens the file anew, and
/// ends early when the `WorkerTask` that it is for has been aborted: a small archive can unpack to any size.
///
/// An archive that is damaged behind its first entries still reads as far as it goes, which is enough to look for a
/// name or a picture. Who needs all of it asks `endedEarly()`.
class ArchiveReader
{
public:
    class File;

    explicit ArchiveReader(const QString& archivePath, qint64 blockSize = 64 * 1024);
    virtual ~ArchiveReader() = default;

    QString getZipName() const { return m_archivePath; }

    /// The names that `collectFiles` found, in the order of the archive.
    QStringList getFiles() const { return m_files; }

    /// Adds to the names of earlier calls. False also when the archive is damaged, or has more names than anybody
    /// needs.
    bool collectFiles(bool onlyFiles);

    /// Whether the collected names have this file or folder, in whatever case.
    bool exists(const QString& path) const;

    /// Calls back for each entry until the call returns false, which counts as a failure, or sets `stop`.
    /// The file is only valid during the call. Data that is not read is skipped.
    bool parse(const std::function<bool(File* file, bool& stop)>& callback);
    bool parse(const std::function<bool(File* file)>& callback);

    /// Whether the last walk met a damaged entry, behind which nothing can be found.
    bool endedEarly() const { return m_endedEarly; }

    /// The first entry of exactly this name, ready to be read; null when there is none.
    std::unique_ptr<File> goToFile(const QString& name);

private:
    std::unique_ptr<File> open() const;
    bool goToNext(File& file);

    QString m_archivePath;
    qint64 m_blockSize;
    QStringList m_files;
    bool m_endedEarly = false;
};

/// The entry that a walk has come to.
class ArchiveReader::File
{
public:
    File();
    virtual ~File();

    QString filename() const;
    bool isFile() const;
    /// Its data cannot be read without a password, which nobody is asked for.
    bool isLocked() const;
    QDateTime dateTime() const;
    const char* error() const;

    /// The entry that this one is another name of; empty for most.
    QString hardLink() const;
    void setHardLink(const QString& name);

    /// Returns what could be read; `status` is 1 when that is all. Stops at 64 MiB.
    QByteArray readAll(int* status = nullptr);
    bool skip();

    /// Writes the entry to a zip writer, which takes plain data (`notBlock`), or to a disk writer, which takes blocks
    /// and their places. An empty target name keeps that of the entry.
    ///
    /// With a root, only files, folders and links are written, and none that leads out of it. A disk writer goes
    /// through no links at all, so its root has to be a canonical path.
    bool writeFile(archive* out, const QString& targetName, const std::optional<QDir>& root, bool notBlock);
    bool writeFile(archive* out, const QString& targetName = {}, bool notBlock = false)
    {
        return writeFile(out, targetName, std::nullopt, notBlock);
    }
    /// What the system said when the last write failed, such as that the disk is full. Empty for other reasons.
    QString writeError() const { return m_writeError; }

    int readNextHeader();

private:
    friend class ArchiveReader;
    struct Source;
    struct Release
    {
        void operator()(archive* handle) const;
    };

    bool open(const QString& path, qint64 blockSize);
    bool copyData(archive* out, bool notBlock);

    std::unique_ptr<Source> m_source; ///< the handle reads from it
    std::unique_ptr<archive, Release> m_archive;
    archive_entry* m_entry = nullptr; ///< belongs to the handle
    QString m_writeError;
};

/// What to tell the player of an archive with locked entries.
QString passwordNeeded();

/// The same when the archive, which could not be read, has some; else empty.
QString whyLocked(const QString& archivePath);

} // namespace BWRZip
