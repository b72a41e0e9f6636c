// SPDX-License-Identifier: GPL-3.0-or-later
// Moving, deleting and trashing of `FileSystem.h`.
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

/// Where an entry really lies. Links on the way are resolved; the entry itself may be a link, or not be there yet.
QString realLocation(const QString& path)
{
    const QFileInfo entry(QDir::cleanPath(path));
    std::error_code error;
    const fs::path folder = fs::weakly_canonical(nativePath(entry.absolutePath()), error);
    return PathCombine(QFile::decodeName(folder.c_str()), entry.fileName());
}

/// The copy would lie in the source, wholly or in part, and be deleted with it.
bool wouldDeleteItsCopy(const QString& source, const QString& destination)
{
    const QString from = realLocation(source);
    QString to = realLocation(destination);
    if (QFileInfo(from).isDir() && QFileInfo(to).isDir())
        to = QFileInfo(to).canonicalFilePath(); // the copy would go through a link
    const bool comesBack = isInside(to, from) && QFileInfo::exists(PathCombine(from, QDir(to).relativeFilePath(from)));
    if (from != to && !isInside(from, to) && !comesBack)
        return false;
    qWarning() << "Refused to move" << source << "into itself:" << destination;
    return true;
}

/// Adds what `copy` leaves out: folders without files, links to folders and links to nothing.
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
            // `copy` has taken the links whose targets this user may not look at.
            if (fs::read_symlink(target, ignored) != fs::read_symlink(entry->path(), ignored))
                fs::copy_symlink(entry->path(), target, error);
        } else if (entry->is_directory(ignored)) {
            fs::create_directories(target, error);
            folders.emplace_back(target, entry->status(ignored).permissions());
        }
        if (error)
            return error;
    }
    // Permissions come last, as some folders let nothing in. A memory stick has none and refuses them.
    std::error_code ignored;
    for (const auto& [folder, permissions] : folders)
        fs::permissions(folder, permissions, ignored);
    return error;
}

bool copyWhole(const QString& source, const QString& destination)
{
    if (source.isEmpty() || destination.isEmpty())
        return false; // `copy` would take the working directory
    const QFileInfo info(source);
    std::error_code error;
    if (info.isSymLink() || !info.isDir()) {
        ensureFilePathExists(destination);
        error = copyFile(source, destination, {.followLinks = false, .overwrite = true});
    } else {
        if (!copy(source, destination).setFollowSymlinks(false)())
            return false;
        error = copyFoldersAndLinks(nativePath(source), nativePath(destination));
    }
    if (error)
        qWarning() << "Failed to copy files, folders or links:" << error.message().c_str();
    return !error;
}

/// Nothing can be removed from a folder that its owner may not change, and archives hold such folders.
void unlockFolders(const fs::path& path)
{
    std::error_code ignored;
    if (!fs::is_directory(fs::symlink_status(path, ignored)))
        return;
    fs::permissions(path, fs::perms::owner_all, fs::perm_options::add, ignored);
    for (fs::directory_iterator entry(path, ignored), end; entry != end; entry.increment(ignored))
        unlockFolders(entry->path());
}

std::error_code removeTree(const fs::path& path)
{
    std::error_code error;
    fs::remove_all(path, error);
    if (error == std::errc::permission_denied) {
        unlockFolders(path);
        fs::remove_all(path, error);
    }
    return error;
}

/// Removes entry by entry, as far as it gets until `isOver`.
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

/// The whole tree leaves its place in one step: what cannot be removed stays as it was.
bool removeAtOnce(const QString& path)
{
    const QFileInfo entry(QDir::cleanPath(path));
    const QString aside = PathCombine(entry.path(), ".moved-" + QUuid::createUuid().toString(QUuid::Id128));
    std::error_code error;
    fs::rename(nativePath(entry.filePath()), nativePath(aside), error);
    if (error)
        qWarning() << "Failed to remove files:" << error.message().c_str();
    else
        deletePath(aside);
    return !error;
}

/// Qt tries for ever when it cannot write down where an item came from: the name is too long with the ending for that,
/// the disk is full, or the folder for it belongs to somebody else.
bool canBeRecordedInTrash(const QString& path, const QString& dataFolder)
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

/// When no trash can be made in the home folder, Qt takes the working directory for one.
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
    if (wouldDeleteItsCopy(source, destination))
        return false;

    ensureFilePathExists(destination);
    std::error_code error;
    fs::rename(nativePath(source), nativePath(destination), error);
    if (!error || moveByCopy(source, destination))
        return true;

    qDebug() << "Move of" << source << "to" << destination << "failed!";
    qWarning() << "Failed to move file:" << error.message().c_str() << error.value();
    return false;
}

bool moveByCopy(const QString& source, const QString& destination)
{
    if (wouldDeleteItsCopy(source, destination))
        return false;

    const QFileInfo target(QDir::cleanPath(destination));
    const bool isNew = !target.exists() && !target.isSymLink();
    const bool isCopied = copyWhole(source, destination);
    if (isCopied && removeAtOnce(source))
        return true;
    qDebug() << (isCopied ? "Deletion of" : "Copy of") << source << "to" << destination << "failed!";
    if (isNew)
        deletePath(destination);
    return false;
}

bool deletePath(const QString& path)
{
    const QString entry = QDir::cleanPath(path); // "link/" would be the folder behind the link
    const std::error_code error = removeTree(nativePath(entry));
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
    fs::rename(nativePath(current), nativePath(old), error);
    if (error)
        deletePath(current); // the ".old" of an earlier run is still there
    QThreadPool::globalInstance()->start([old, services = AppServices::instance()] {
        const auto isOver = [services] { return AppServices::instance() != services; };
        removeUntil(nativePath(old), isOver);
        if (!isOver())
            deletePath(old); // what is left tells why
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
    for (fs::directory_iterator entry(nativePath(folder), listing), end; entry != end; entry.increment(listing)) {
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
    ensureFolderPathExists(dataFolder); // Qt makes the trash folder, but none above it
    QString trashed;
    if (!canBeRecordedInTrash(path, dataFolder) || !QFile::moveToTrash(path, &trashed))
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
    // File managers show all items that are recorded here, also those that are gone.
    const QFileInfo item(pathInTrash);
    QFile::remove(item.path() + "/../info/" + item.fileName() + ".trashinfo");
    return true;
}

} // namespace FS
