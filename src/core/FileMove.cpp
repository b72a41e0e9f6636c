// SPDX-License-Identifier: GPL-3.0-or-later
// The functions of `FileSystem.h` that move, delete and trash files.
#include "core/AppServices.h"
#include "core/DesktopServices.h"
#include "core/FileCopy.h"
#include "core/FileSystem.h"
#include "core/FileTree.h"

#include <QDebug>
#include <QStandardPaths>
#include <QStorageInfo>
#include <QTemporaryFile>
#include <QThreadPool>
#include <QUuid>

#include <climits>
#include <functional>
#include <vector>

#include <unistd.h>

namespace FS {

namespace {

namespace fs = std::filesystem;

/// Resolves the symbolic links in a path, except for its last part, which may be a link itself or not exist yet.
QString resolveParentLinks(const QString& path)
{
    const QFileInfo entry(QDir::cleanPath(path));
    std::error_code error;
    const fs::path folder = fs::weakly_canonical(toFilesystemPath(entry.absolutePath()), error);
    return PathCombine(QFile::decodeName(folder.c_str()), entry.fileName());
}

/// Whether the copy would lie inside the source, wholly or in part, and be deleted with it.
bool isMoveIntoItself(const QString& source, const QString& destination)
{
    const QString from = resolveParentLinks(source);
    QString to = resolveParentLinks(destination);
    if (QFileInfo(from).isDir() && QFileInfo(to).isDir())
        to = QFileInfo(to).canonicalFilePath(); // a copy would end up in the target of a link
    const bool comesBack = isInside(to, from) && QFileInfo::exists(PathCombine(from, QDir(to).relativeFilePath(from)));
    if (from != to && !isInside(from, to) && !comesBack)
        return false;
    qWarning() << "Refused to move" << source << "into itself:" << destination;
    return true;
}

/// Adds what `copy` leaves out: empty folders, links to folders and dangling links.
std::error_code copyFoldersAndLinks(const fs::path& source, const fs::path& destination)
{
    std::error_code error;
    fs::create_directories(destination, error);
    if (error)
        return error;
    std::vector<std::pair<fs::path, fs::perms>> folders{{destination, fs::status(source, error).permissions()}};
    for (fs::recursive_directory_iterator entry(source, error), end; !error && entry != end; entry.increment(error)) {
        std::error_code ignored;
        const fs::path target = destination / entry->path().lexically_relative(source);
        if (entry->is_regular_file(ignored))
            continue;
        if (entry->is_symlink(ignored)) {
            // `copy` has already copied links to inaccessible targets.
            if (fs::read_symlink(target, ignored) != fs::read_symlink(entry->path(), ignored))
                fs::copy_symlink(entry->path(), target, error);
        } else if (entry->is_directory(ignored)) {
            fs::create_directories(target, error);
            folders.emplace_back(target, entry->status(ignored).permissions());
        }
        if (error)
            return error;
    }
    // Set permissions last, as some folders are read-only. File systems without permissions, such as FAT, refuse this.
    std::error_code ignored;
    for (const auto& [folder, permissions] : folders)
        fs::permissions(folder, permissions, ignored);
    return error;
}

bool copyFileOrFolder(const QString& source, const QString& destination)
{
    if (source.isEmpty() || destination.isEmpty())
        return false; // `copy` treats an empty path as the working directory
    const QFileInfo info(source);
    std::error_code error;
    if (info.isSymLink() || !info.isDir()) {
        ensureFilePathExists(destination);
        error = copyFile(source, destination, {.followLinks = false, .overwrite = true});
    } else {
        if (!copy(source, destination).setFollowSymlinks(false)())
            return false;
        error = copyFoldersAndLinks(toFilesystemPath(source), toFilesystemPath(destination));
    }
    if (error)
        qWarning() << "Failed to copy files, folders or links:" << error.message().c_str();
    return !error;
}

/// Makes all folders writable, so that their entries can be removed: archives may contain read-only folders.
void makeFoldersWritable(const fs::path& path)
{
    std::error_code ignored;
    if (!fs::is_directory(fs::symlink_status(path, ignored)))
        return;
    fs::permissions(path, fs::perms::owner_all, fs::perm_options::add, ignored);
    for (fs::directory_iterator entry(path, ignored), end; entry != end; entry.increment(ignored))
        makeFoldersWritable(entry->path());
}

std::error_code removeTree(const fs::path& path)
{
    std::error_code error;
    fs::remove_all(path, error);
    if (error == std::errc::permission_denied) {
        makeFoldersWritable(path);
        fs::remove_all(path, error);
    }
    return error;
}

/// Removes a tree entry by entry, until `isOver` returns true.
void removeUntil(const fs::path& path, const std::function<bool()>& isOver)
{
    std::error_code ignored;
    if (fs::is_directory(fs::symlink_status(path, ignored))) {
        fs::permissions(path, fs::perms::owner_all, fs::perm_options::add, ignored);
        for (fs::directory_iterator entry(path, ignored), end; !isOver() && entry != end; entry.increment(ignored))
            removeUntil(entry->path(), isOver);
    }
    if (!isOver())
        fs::remove(path, ignored);
}

/// Renames the tree before deleting it: if that fails, the tree is still complete.
bool removeAtomically(const QString& path)
{
    const QFileInfo entry(QDir::cleanPath(path));
    const QString aside = PathCombine(entry.path(), ".moved-" + QUuid::createUuid().toString(QUuid::Id128));
    std::error_code error;
    fs::rename(toFilesystemPath(entry.filePath()), toFilesystemPath(aside), error);
    if (error)
        qWarning() << "Failed to remove files:" << error.message().c_str();
    else
        deletePath(aside);
    return !error;
}

/// Whether a ".trashinfo" file can be written. If not, `moveToTrash` never returns: the name with this ending is too
/// long, the disk is full, or the trash belongs to another user.
bool canWriteTrashInfo(const QString& path, const QString& dataFolder)
{
    const QString name = QFileInfo(QDir::cleanPath(path)).fileName();
    if (QFile::encodeName(name + "-0000.trashinfo").size() > NAME_MAX)
        return false;

    const QString volume = QStorageInfo(path).rootPath();
    const QString user = QString::number(::getuid());
    for (const QString& trash : {dataFolder + "/Trash", volume + "/.Trash/" + user, volume + "/.Trash-" + user}) {
        const QString records = trash + "/info";
        if (QFileInfo::exists(records) && !QTemporaryFile(records + "/XXXXXX").open())
            return false;
    }
    return true;
}

/// Undoes `moveToTrash`, which uses the working directory when it cannot create a trash in the home folder.
void restoreFromWorkingDirectory(const QString& trashed, const QString& path)
{
    QFile::rename(trashed, path);
    QFile::remove("info/" + QFileInfo(trashed).fileName() + ".trashinfo");
    QDir().rmdir("files");
    QDir().rmdir("info");
}

} // namespace

bool move(const QString& source, const QString& destination)
{
    if (isMoveIntoItself(source, destination))
        return false;

    ensureFilePathExists(destination);
    std::error_code error;
    fs::rename(toFilesystemPath(source), toFilesystemPath(destination), error);
    if (!error || moveByCopy(source, destination))
        return true;

    qDebug() << "Move of" << source << "to" << destination << "failed!";
    qWarning() << "Failed to move file:" << error.message().c_str() << error.value();
    return false;
}

bool moveByCopy(const QString& source, const QString& destination)
{
    if (isMoveIntoItself(source, destination))
        return false;

    const QFileInfo target(QDir::cleanPath(destination));
    const bool isNew = !target.exists() && !target.isSymLink();
    const bool isCopied = copyFileOrFolder(source, destination);
    if (isCopied && removeAtomically(source))
        return true;
    qDebug() << (isCopied ? "Deletion of" : "Copy of") << source << "to" << destination << "failed!";
    if (isNew)
        deletePath(destination);
    return false;
}

bool deletePath(const QString& path)
{
    const QString entry = QDir::cleanPath(path); // "link/" would be the folder behind the link
    const std::error_code error = removeTree(toFilesystemPath(entry));
    if (error)
        qWarning() << "Failed to remove files:" << error.message().c_str();
    return !error;
}

void deleteInBackground(const QString& path)
{
    if (path.isEmpty())
        return; // an empty path would mean the working directory
    const QString current = QDir::cleanPath(QDir::current().absoluteFilePath(path));
    const QString old = current + ".old";
    std::error_code error;
    fs::rename(toFilesystemPath(current), toFilesystemPath(old), error);
    if (error)
        deletePath(current); // the ".old" of an earlier run is still there
    QThreadPool::globalInstance()->start([old, services = AppServices::instance()] {
        const auto isOver = [services] { return AppServices::instance() != services; };
        removeUntil(toFilesystemPath(old), isOver);
        if (!isOver())
            deletePath(old); // logs why anything is left
    });
}

bool deleteContents(const QString& folder)
{
    const QFileInfo info(folder);
    if (!info.exists())
        return true;
    if (!info.isDir()) {
        qWarning() << "Attempted to delete contents of non-directory path:" << folder;
        return false;
    }

    bool allDeleted = true;
    std::error_code listing;
    for (fs::directory_iterator entry(toFilesystemPath(folder), listing), end; entry != end; entry.increment(listing)) {
        if (const std::error_code error = removeTree(entry->path())) {
            qWarning().nospace() << "Could not delete directory entry " << entry->path().c_str() << ": "
                                 << error.message().c_str();
            allDeleted = false;
        }
    }
    if (listing)
        qWarning() << "Could not list" << folder << ":" << listing.message().c_str();
    return allDeleted && !listing;
}

bool trash(const QString& path, QString* pathInTrash)
{
    if (DesktopServices::isFlatpak())
        return false;
    const QString dataFolder = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation);
    ensureFolderPathExists(dataFolder); // Qt creates the trash folder, but not its parents
    QString trashed;
    if (!canWriteTrashInfo(path, dataFolder) || !QFile::moveToTrash(path, &trashed))
        return false;
    if (QDir::isRelativePath(trashed)) {
        restoreFromWorkingDirectory(trashed, path);
        return false;
    }
    if (pathInTrash)
        *pathInTrash = trashed;
    return true;
}

bool restoreFromTrash(const QString& pathInTrash, const QString& path)
{
    if (!QFile::rename(pathInTrash, path))
        return false;
    // File managers list every item with a ".trashinfo" file, even when the item is gone.
    const QFileInfo item(pathInTrash);
    QFile::remove(item.path() + "/../info/" + item.fileName() + ".trashinfo");
    return true;
}

} // namespace FS
