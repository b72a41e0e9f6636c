// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/Exception.h"

#include <QDir>
#include <QFileInfo>
#include <QFuture>
#include <QSaveFile>
#include <QStringList>

/// The save file behind every whole-file write and every download. While it lives, the application
/// knows its temporary file, so that folder scanners leave it alone.
class PSaveFile : public QSaveFile
{
public:
    explicit PSaveFile(const QString& path);
    ~PSaveFile() override;

    /// Hides the base's version, which puts a truncated file over the old one when the last
    /// buffered bytes cannot be written (a full disk).
    bool commit();

    /// Does not wait until the disk has a new file, which can take longer than fetching it. A power cut may leave it
    /// empty, so this is for files that are checked before each use. An old file is replaced as by `commit`.
    bool commitWithoutSync();

    /// Waits on another thread until the disk has what was written so far; `commitSynced` then puts it in place at
    /// once. The result is why the disk cannot have it, else an empty text. This object may go at any time.
    QFuture<QString> sync();
    bool commitSynced();

private:
    bool link(const QString& name) const;

    QString m_registeredPrefix;
};

/// Whole files, paths, and moving or removing what lies under a path.
/// Only `ensureExists`, `read`, `write` and `writeOwn` throw; everything else answers with a value.
namespace FS {

class FileSystemException : public Exception
{
public:
    using Exception::Exception;
};

void ensureExists(const QDir& folder);
void write(const QString& path, const QByteArray& data);
/// The same, but a link there is replaced, and not the file that it leads to: instances can be copied as links.
void writeOwn(const QString& path, const QByteArray& data);

/// An archive of a few KiB can hold a file that fills the memory, so larger ones are not read. As JSON, this size can
/// still take forty times as much.
constexpr qint64 largestRead = 8 * 1024 * 1024;
QByteArray read(const QString& path);
QByteArray read(QFile& openFile);

/// A full disk takes a part without an error. This goes on until the device has all, or tells why it cannot.
bool writeAll(QIODevice& device, QByteArrayView data);

/// Why a small file cannot be written there, such as that the disk is full; empty when it can.
QString whyNotWritable(const QString& folder);
/// Waits until the disk has what was written to an open file. The result is why it cannot; empty once it has.
QString waitForDisk(int file);

/// Sets the access and modification time to now; never creates the file.
bool updateTimestamp(const QString& path);

bool ensureFilePathExists(QString path);
bool ensureFolderPathExists(const QFileInfo& folder);
bool ensureFolderPathExists(const QString& folder);

/// Joins and cleans. An empty part leaves the other one as it is, uncleaned.
QString PathCombine(const QString& path1, const QString& path2);
QString PathCombine(const QString& path1, const QString& path2, const QString& path3);
QString PathCombine(const QString& path1, const QString& path2, const QString& path3, const QString& path4);

/// Whether `path`, taken relative to `folder` when it is not absolute, names something below `folder`.
/// Every name from an archive, a pack, a service or a link passes through here before it becomes a path.
/// The folder itself does not count as inside it. Links on the disk are not followed.
bool isInside(const QString& folder, const QString& path);

/// Whether the text names a file or folder that lies right in whatever folder it is put: not "", "..", or "a/b".
bool isFileName(const QString& text);

/// The absolute path of a program given by name or path; empty when there is none that can be run.
QString ResolveExecutable(QString path);

/// Relative to the working directory when the path lies there, absolute otherwise.
QString NormalizePath(QString path);

QString RemoveInvalidFilenameChars(QString text, QChar replacement = '-');
QString RemoveInvalidPathChars(QString text, QChar replacement = '-');

/// A name for a new folder in `parent`, made from a text that people read; empty when none is free.
QString DirNameFromString(const QString& text, const QString& parent = QStringLiteral("."));

/// A name for a file of the player, made from such a text too. The ending comes with its dot.
QString FileNameFromString(const QString& text, const QString& ending);

/// Java cannot load classes from a path with "!" in it.
bool checkProblemticPathJava(const QDir& folder);

/// Copies a file that could not be read, before another is saved in its place. True also when there is no such file.
bool keepDamagedFile(const QString& path);

/// Lets the owner read and change a whole tree, which may have come from a disk where nobody can. Leaves links alone.
void makeWritable(const QFileInfo& tree);

/// Stops at the first file that cannot be removed.
bool removeFiles(const QStringList& paths);

/// Renames; across devices copies all and then deletes. What fails leaves the source as it was, and no new destination.
/// A folder cannot go into itself, nor onto itself.
bool move(const QString& source, const QString& destination);
bool moveByCopy(const QString& source, const QString& destination);

/// Removes a file, a link or a whole tree, with the write-protected folders in it. A path where nothing lies counts as
/// removed.
bool deletePath(const QString& path);
/// For temporary files, which may be a large tree: the path is free at once, and a worker thread deletes what lay
/// there. The end of the launcher does not wait for that, so whoever uses such a folder next has to tidy up first.
void deleteInBackground(const QString& path);
bool deleteContents(const QString& folder);

bool trash(const QString& path, QString* pathInTrash = nullptr);
/// Never replaces what lies at `path`.
bool restoreFromTrash(const QString& pathInTrash, const QString& path);

} // namespace FS
