// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/FileSystem.h"

#include "core/AppServices.h"

#include <QDirIterator>
#include <QPromise>
#include <QStandardPaths>
#include <QTemporaryFile>
#include <QThreadPool>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

// `QSaveFile` writes to a temporary file named after the target plus a dot and random letters, so
// "/data/a.json" registers the prefix "/data/a.json.". The folder must exist by now, as
// `canonicalPath` is empty for a missing one and the prefix would match nothing. The string is
// kept as a member so that the destructor removes exactly what was added here, even if links have
// changed since.
PSaveFile::PSaveFile(const QString& path)
    : QSaveFile(path)
    , m_registeredPrefix(QFileInfo(path).dir().canonicalPath() + '/' + QFileInfo(path).fileName() + '.')
{
    if (auto* app = AppServices::instance())
        app->addQSavePath(m_registeredPrefix);
}

PSaveFile::~PSaveFile()
{
    if (auto* app = AppServices::instance())
        app->removeQSavePath(m_registeredPrefix);
}

bool PSaveFile::commit()
{
    // On a full disk, the first `flush` writes a part and sets no error; the second one sets it.
    if (!flush() && !flush()) {
        // Read before the two calls below, which can change the error, and put back afterwards, so
        // that callers such as `write` report the real cause.
        const QString reason = errorString();
        cancelWriting();
        QSaveFile::commit(); // after `cancelWriting`, only removes the temporary file
        setErrorString(reason);
        return false;
    }
    return QSaveFile::commit();
}

// Hard-links the finished temporary file to the final name. `linkat` refuses a name that exists,
// so replacing an old file falls through to `commit`, as does any earlier write error. After a
// successful link the `QSaveFile` stays uncommitted: its destructor drops the temporary name, and
// the data lives on under the new one.
bool PSaveFile::commitWithoutSync()
{
    return (error() == NoError && flush() && link(fileName())) || commit();
}

// A hard link cannot replace a file, but a rename can, atomically: "a.jar" is first linked as
// "a.jar.new" and then renamed over the old "a.jar". This path does not flush or look at errors,
// so `sync` must have been called after the last write and have reported success. A leftover
// ".new" makes the link fail and leads to the slower `commit`.
bool PSaveFile::commitAlreadySynced()
{
    // `QSaveFile::commit` would sync again, so it is only the fallback, as for the target of a link.
    const QString newName = fileName() + ".new";
    if (QFileInfo(fileName()).isSymLink() || !link(newName))
        return commit();
    if (::rename(QFile::encodeName(newName), QFile::encodeName(fileName())) == 0)
        return true;
    QFile::remove(newName);
    return commit();
}

/// Creates a hard link to the temporary file, whose own name is removed with this object.
bool PSaveFile::link(const QString& name) const
{
    // This entry is itself a symbolic link to the open file, so `AT_SYMLINK_FOLLOW` is needed to
    // link the file and not the entry in "/proc".
    const QByteArray content = "/proc/self/fd/" + QByteArray::number(handle());
    return ::linkat(AT_FDCWD, content, AT_FDCWD, QFile::encodeName(name), AT_SYMLINK_FOLLOW) == 0;
}

// Flushes on the calling thread, then hands a duplicate of the descriptor to a worker, which runs
// `check` and, if that finds no fault, syncs. The worker never touches this object, which is why
// the object may be deleted. When flushing or duplicating fails, the returned future is already
// finished and holds the error.
QFuture<QString> PSaveFile::sync(const std::function<QString(const QString& path)>& check)
{
    static QThreadPool threads; // separate from the global pool, as these threads only wait
    threads.setMaxThreadCount(16);

    // `QPromise` cannot be copied, so this function and the worker share one.
    const auto promise = std::make_shared<QPromise<QString>>();
    promise->start();
    // Two attempts, for the same reason as in `commit`.
    const bool isFlushed = flush() || flush();
    // Close-on-exec, as a game started meanwhile would keep the file open for writing, and nobody could execute it.
    const int file = isFlushed ? ::fcntl(handle(), F_DUPFD_CLOEXEC, 0) : -1;
    if (file >= 0) {
        threads.start([promise, file, check] {
            const QString fault = check ? check("/proc/self/fd/" + QString::number(file)) : QString();
            promise->addResult(fault.isEmpty() ? FS::syncToDisk(file) : fault);
            ::close(file);
            promise->finish();
        });
    } else {
        promise->addResult(isFlushed ? qt_error_string(errno) : errorString());
        promise->finish();
    }
    return promise->future();
}

namespace FS {

namespace {

// Differs from the list below only in allowing both slashes, so that a path keeps its separators.
constexpr QStringView badPathChars = u"<>:\"|?*\r\n!";
constexpr QStringView badFilenameChars = u"<>:\"|?*\r\n!\\/";

QString replaceBadChars(QString text, QStringView bad, QChar replacement)
{
    for (QChar& c : text) {
        // Each UTF-16 unit is tested alone. Halves of a surrogate pair are not printable, so an
        // emoji outside the basic plane becomes two replacements. The length in units never
        // changes.
        if (c < QChar(32) || !c.isPrint() || bad.contains(c))
            c = replacement;
    }
    return text;
}

/// File systems allow 255 bytes. The default leaves room for a number or the suffix of a temporary file.
QString cleanFileName(const QString& text, qsizetype maxSize = 240)
{
    // The first cut counts UTF-16 units, the loop counts encoded bytes: 240 times "é" passes the
    // cut but takes 480 bytes in UTF-8, so the loop removes 120 of them.
    QString name = RemoveInvalidFilenameChars(text.left(maxSize));
    while (QFile::encodeName(name).size() > maxSize)
        name.chop(1);
    return name;
}

} // namespace

QString syncToDisk(int file)
{
    const bool failed = ::fdatasync(file) != 0 && errno != EINVAL; // EINVAL: the file does not support syncing
    return failed ? qt_error_string(errno) : QString();
}

void ensureExists(const QDir& folder)
{
    if (!QDir().mkpath(folder.absolutePath()))
        throw FileSystemException("Unable to create folder " + folder.dirName() + " (" + folder.absolutePath() + ")");
}

// Creates the folder first, as `PSaveFile` resolves it in its constructor. Each error throws
// before the commit has succeeded, so the temporary file is discarded and an old file keeps its
// content.
void write(const QString& path, const QByteArray& data)
{
    ensureExists(QFileInfo(path).dir());
    PSaveFile file(path);
    if (!file.open(QIODevice::WriteOnly))
        throw FileSystemException("Couldn't open " + path + " for writing: " + file.errorString());
    if (!writeAll(file, data))
        throw FileSystemException("Error writing data to " + path + ": " + file.errorString());
    if (!file.commit())
        throw FileSystemException("Error while committing data to " + path + ": " + file.errorString());
}

void writeReplacingLink(const QString& path, const QByteArray& data)
{
    // `QSaveFile` would write through the link to its target. `isSymLink` is also true for a
    // dangling link.
    if (QFileInfo(path).isSymLink() && !QFile::remove(path))
        throw FileSystemException("Couldn't replace the link " + path);
    write(path, data);
}

QByteArray read(const QString& path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly | QIODevice::Unbuffered))
        throw FileSystemException("Unable to open " + path + " for reading: " + file.errorString());
    return read(file);
}

// Expects the file to be at its start: a read that returns less than the full size throws, also
// when the file shrinks meanwhile. The limit is checked before the memory is allocated, and the
// uninitialized bytes are returned only when all of them have been overwritten.
QByteArray read(QFile& openFile)
{
    const qint64 size = openFile.size();
    if (size > maxReadSize)
        throw FileSystemException(openFile.fileName() + " is too large");
    QByteArray data(size, Qt::Uninitialized);
    if (openFile.read(data.data(), size) != size)
        throw FileSystemException("Error reading data from " + openFile.fileName() + ": " + openFile.errorString());
    return data;
}

bool writeAll(QIODevice& device, QByteArrayView data)
{
    while (!data.isEmpty()) {
        const qint64 written = device.write(data.data(), data.size());
        // Zero counts as an error, too, as the loop would otherwise never end on a device that
        // accepts nothing.
        if (written <= 0)
            return false;
        data = data.sliced(written);
    }
    return true;
}

// Creating a file can succeed on a full disk, so 64 KiB are written and flushed as well. The probe
// deletes itself when it goes out of scope.
QString whyNotWritable(const QString& folder)
{
    QTemporaryFile probe(PathCombine(folder, "XXXXXX"));
    const bool isWritten = probe.open() && writeAll(probe, QByteArray(64 * 1024, ' ')) && probe.flush();
    return isWritten ? QString() : probe.errorString();
}

bool updateTimestamp(const QString& path)
{
    return utimensat(AT_FDCWD, QFile::encodeName(path).constData(), nullptr, 0) == 0;
}

bool ensureFilePathExists(QString path)
{
    // "a/b/c.txt" creates "a/b". With a slash at the end, as in "a/b/", the last folder is
    // created, too.
    return QDir().mkpath(QFileInfo(path).path());
}

bool ensureFolderPathExists(const QFileInfo& folder)
{
    return folder.exists() || QDir().mkpath(folder.filePath());
}

bool ensureFolderPathExists(const QString& folder)
{
    return ensureFolderPathExists(QFileInfo(folder));
}

QString PathCombine(const QString& path1, const QString& path2)
{
    if (path1.isEmpty())
        return path2;
    if (path2.isEmpty())
        return path1;
    // An absolute second part does not replace the first: "/a" and "/b" give "/a/b". But ".." is
    // resolved, so "a/b" and "../c" give "a/c"; use `isInside` to keep a name within its folder.
    return QDir::cleanPath(path1 + '/' + path2);
}

QString PathCombine(const QString& path1, const QString& path2, const QString& path3)
{
    return PathCombine(PathCombine(path1, path2), path3);
}

QString PathCombine(const QString& path1, const QString& path2, const QString& path3, const QString& path4)
{
    return PathCombine(PathCombine(path1, path2, path3), path4);
}

bool isInside(const QString& folder, const QString& path)
{
    if (path.contains(QChar::Null))
        return false; // the system would cut the path there
    const QString root = QDir::cleanPath(QDir(folder).absolutePath());
    const QString target = QDir::cleanPath(QDir(root).absoluteFilePath(path));
    // The slash at the end keeps "/data/pack2" from counting as inside "/data/pack". The size
    // comparison matters for the root folder, where prefix and target are both "/".
    const QString prefix = root.endsWith('/') ? root : root + '/';
    return target.size() > prefix.size() && target.startsWith(prefix);
}

bool isFileName(const QString& text)
{
    // `isInside` rejects "", "." and ".."; the folder given here need not exist.
    return !text.contains('/') && !text.contains('\\') && isInside("/folder", text);
}

QString ResolveExecutable(QString path)
{
    if (path.isEmpty())
        return {};
    // Only a bare name is searched for in the `PATH`. If nothing is found, the path is empty and
    // fails the check below.
    if (!path.contains('/'))
        path = QStandardPaths::findExecutable(path);
    const QFileInfo file(path);
    return file.isFile() && file.isExecutable() ? file.absoluteFilePath() : QString();
}

QString NormalizePath(QString path)
{
    const QDir current = QDir::current();
    const QString absolute = QDir(path).absolutePath();
    return absolute.startsWith(current.absolutePath()) ? current.relativeFilePath(path) : absolute;
}

QString RemoveInvalidFilenameChars(QString text, QChar replacement)
{
    return replaceBadChars(std::move(text), badFilenameChars, replacement);
}

QString RemoveInvalidPathChars(QString text, QChar replacement)
{
    return replaceBadChars(std::move(text), badPathChars, replacement);
}

QString FileNameFromString(const QString& text, const QString& ending)
{
    // The ending shares the limit: with ".json", 235 bytes are left for the name.
    QString name = cleanFileName(text, 240 - ending.size());
    // The replacement covers both cases: "" becomes "-", and ".hidden" becomes "-hidden".
    if (name.isEmpty() || name.startsWith('.')) // which would hide the file
        name.replace(0, 1, '-');
    return name + ending;
}

// Tries "Pack", "Pack(1)", "Pack(2)" and so on up to 9000. A text like ".." is never free itself
// and becomes "..(1)". The folder is not created here, so the name is unused only at the time of
// the check.
QString DirNameFromString(const QString& text, const QString& parent)
{
    const QString base = cleanFileName(text);
    QString name = base;
    const auto isFree = [&] { // `isInside` rejects "." and "..", even if the parent does not exist yet
        const QFileInfo entry(PathCombine(parent, name));
        // `exists` follows links and is false for a dangling one, which still occupies the name.
        return isInside(parent, name) && !entry.exists() && !entry.isSymLink();
    };
    for (int n = 1; !isFree(); ++n) {
        if (n > 9000)
            return {};
        name = base + '(' + QString::number(n) + ')';
    }
    return name;
}

bool checkProblemticPathJava(const QDir& folder)
{
    return folder.absolutePath().contains('!');
}

bool backUpDamagedFile(const QString& path)
{
    const QFileInfo file(path);
    if (!file.exists())
        return true;
    // Gives "a.json.damaged", then "a.json.damaged(1)", so earlier backups are kept. If no name is
    // free, the destination is the folder itself; `QFile::copy` never overwrites, so it fails and
    // the caller learns that nothing was saved.
    const QString copy = PathCombine(file.path(), DirNameFromString(file.fileName() + ".damaged", file.path()));
    if (!QFile::copy(path, copy)) {
        qCritical() << "Nothing is saved to" << path << "as the damaged file there can't be copied to" << copy;
        return false;
    }
    qWarning() << "Kept the damaged file" << path << "as" << copy;
    return true;
}

/// Changes a folder before its entries, which may be inaccessible until then.
void makeWritable(const QFileInfo& entry)
{
    // Changing permissions would affect the target of the link, which may lie outside the tree.
    if (entry.isSymLink())
        return;
    QFile::Permissions needed = QFile::ReadOwner | QFile::WriteOwner;
    // A folder cannot be entered without the execute permission, so its entries would stay out of
    // reach.
    needed.setFlag(QFile::ExeOwner, entry.isDir());
    if (!entry.permission(needed)) {
        if (QFile::setPermissions(entry.filePath(), entry.permissions() | needed))
            qDebug() << "Fixed" << entry.filePath();
        else
            qWarning() << "Could not fix the permissions of" << entry.filePath();
    }
    if (!entry.isDir())
        return;
    QDirIterator entries(entry.filePath(), QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot);
    while (entries.hasNext())
        makeWritable(entries.nextFileInfo());
}

bool removeFiles(const QStringList& paths)
{
    // A missing file counts as a failure; an empty list succeeds.
    return std::all_of(paths.begin(), paths.end(), [](const QString& path) { return QFile::remove(path); });
}

} // namespace FS
