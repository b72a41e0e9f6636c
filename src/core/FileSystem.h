// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/Exception.h"

#include <QDir>
#include <QFileInfo>
#include <QFuture>
#include <QSaveFile>
#include <QStringList>

#include <functional>

/// The `QSaveFile` for all written files and downloads. Registers its temporary file with the application, so that
/// folder scanners ignore that.
class PSaveFile : public QSaveFile
{
public:
    explicit PSaveFile(const QString& path);
    ~PSaveFile() override;

    /// Shadows `QSaveFile::commit`, which replaces the old file with a truncated one when the last buffered bytes
    /// cannot be written (a full disk).
    bool commit();

    /// Commits a new file without syncing it to the disk, which can take longer than the download. A power cut may
    /// leave it empty, so this is for files that are verified before each use. Replaces an old file as `commit` does.
    bool commitWithoutSync();

    /// Syncs what was written so far to the disk on another thread, so that `commitAlreadySynced` need not wait. The
    /// result is the error, or an empty string. This object may be deleted meanwhile. `check` is called before the sync
    /// with a path of the written data, and can return an error, too.
    QFuture<QString> sync(const std::function<QString(const QString& path)>& check = {});
    bool commitAlreadySynced();

private:
    bool link(const QString& name) const;

    QString m_registeredPrefix;
};

/// Reads, writes, moves and deletes files, and handles paths. Only `ensureExists`, `read`, `write` and
/// `writeReplacingLink` throw; all others return errors.
namespace FS {

class FileSystemException : public Exception
{
public:
    using Exception::Exception;
};

void ensureExists(const QDir& folder);
void write(const QString& path, const QByteArray& data);
/// Like `write`, but replaces a symbolic link instead of its target, as instances can be copied as links.
void writeReplacingLink(const QString& path, const QByteArray& data);

/// The largest file that `read` accepts, as a small archive can hold a file that fills the memory. Parsed as JSON, a
/// file can take forty times its size.
constexpr qint64 maxReadSize = 8 * 1024 * 1024;
QByteArray read(const QString& path);
QByteArray read(QFile& openFile);

/// Repeats partial writes until all data is written or the device reports an error: a full disk first accepts a part.
bool writeAll(QIODevice& device, QByteArrayView data);

/// Tries to write a small file into the folder. Returns the error, such as a full disk, or an empty string.
QString whyNotWritable(const QString& folder);
/// Syncs an open file to the disk. Returns the error, or an empty string.
QString syncToDisk(int file);

/// Sets the access and modification time to now; never creates the file.
bool updateTimestamp(const QString& path);

bool ensureFilePathExists(QString path);
bool ensureFolderPathExists(const QFileInfo& folder);
bool ensureFolderPathExists(const QString& folder);

/// Joins paths and cleans the result. If one part is empty, returns the other one uncleaned.
QString PathCombine(const QString& path1, const QString& path2);
QString PathCombine(const QString& path1, const QString& path2, const QString& path3);
QString PathCombine(const QString& path1, const QString& path2, const QString& path3, const QString& path4);

/// Whether `path`, taken relative to `folder` when it is not absolute, names something below `folder`.
/// Every name from an archive, a pack, a service or a link passes through here before it becomes a path.
/// The folder itself does not count as inside it. Links on the disk are not followed.
bool isInside(const QString& folder, const QString& path);

/// Whether the text is a file name without any path: not "", "..", or "a/b".
bool isFileName(const QString& text);

/// The absolute path of a program given by name or path; empty when there is none that can be run.
QString ResolveExecutable(QString path);

/// Relative to the working directory when the path lies there, absolute otherwise.
QString NormalizePath(QString path);

QString RemoveInvalidFilenameChars(QString text, QChar replacement = '-');
QString RemoveInvalidPathChars(QString text, QChar replacement = '-');

/// Turns a display name into an unused name for a folder in `parent`. Empty when none is free.
QString DirNameFromString(const QString& text, const QString& parent = QStringLiteral("."));

/// Turns a display name into a file name. `ending` includes the dot.
QString FileNameFromString(const QString& text, const QString& ending);

/// Whether the path contains "!", in which case Java cannot load classes from it.
bool checkProblemticPathJava(const QDir& folder);

/// Backs up an unreadable file before it is replaced. Returns true also when there is no file.
bool backUpDamagedFile(const QString& path);

/// Gives the owner read and write permission for a whole tree, which may come from a read-only disk. Skips links.
void makeWritable(const QFileInfo& tree);

/// Stops at the first file that cannot be removed.
bool removeFiles(const QStringList& paths);

/// Renames or, across devices, copies and then deletes. On errors, the source is unchanged and no new destination is
/// left. A folder cannot be moved into or onto itself.
bool move(const QString& source, const QString& destination);
bool moveByCopy(const QString& source, const QString& destination);

/// Removes a file, a link or a whole tree, including write-protected folders. Returns true when nothing is there.
bool deletePath(const QString& path);
/// Frees the path of a temporary file or tree at once, and deletes the content on a worker thread. The launcher does
/// not wait for that when it exits, so the next user of the folder has to clean up first.
void deleteInBackground(const QString& path);
bool deleteContents(const QString& folder);

bool trash(const QString& path, QString* pathInTrash = nullptr);
/// Fails when `path` exists.
bool restoreFromTrash(const QString& pathInTrash, const QString& path);

} // namespace FS
