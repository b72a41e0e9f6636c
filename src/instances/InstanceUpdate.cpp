// SPDX-License-Identifier: GPL-3.0-or-later
#include "instances/InstanceUpdate.h"

#include "core/FileCopy.h"
#include "core/FileSystem.h"
#include "core/FileTree.h"
#include "core/Json.h"

namespace {

namespace fs = std::filesystem;

/// The paths of the files are relative to the instance.
struct UpdatedFiles
{
    QString stagingFolder;
    QDir root;
    QStringList old;
    QStringList added;

    QString path(const QString& file) const { return root.filePath(file); }
    /// Beside the file, so that it is renamed on its own disk.
    QString pathAside(const QString& file) const
    {
        return path(file) + ".before-" + QFileInfo(stagingFolder).fileName();
    }
};

/// This file exists as long as the old version is the one to keep.
QString recordOfUpdate(const QString& stagingFolder)
{
    return stagingFolder + ".update";
}

/// This file exists while old files are deleted.
QString recordOfCleanup(const QString& stagingFolder)
{
    return stagingFolder + ".cleanup";
}

bool isThere(const QString& path)
{
    std::error_code ignored;
    return fs::exists(fs::symlink_status(FS::nativePath(path), ignored));
}

bool isFolder(const QString& path)
{
    const QFileInfo entry(path);
    return entry.isDir() && !entry.isSymLink();
}

UpdatedFiles compare(const QString& stagingFolder, const QString& root, const QStringList& obsolete)
{
    UpdatedFiles files{stagingFolder, root, {}, {}};
    FS::copy listing(stagingFolder, root);
    QObject::connect(&listing, &FS::copy::fileCopied,
                     [&](const QString& file) { (isThere(files.path(file)) ? files.old : files.added) += file; });
    listing.setLinkedFolders(FS::LinkedFolders::Enter)(true);

    for (const QString& path : obsolete) {
        if (isThere(path) && !isFolder(path)) // somebody else has made a folder in its place
            files.old += files.root.relativeFilePath(path);
    }
    files.old.removeDuplicates();
    return files;
}

bool writeRecord(const UpdatedFiles& files)
{
    try {
        Json::write({{"instance", files.root.dirName()},
                     {"old", QJsonArray::fromStringList(files.old)},
                     {"new", QJsonArray::fromStringList(files.added)}},
                    recordOfUpdate(files.stagingFolder));
        return true;
    } catch (const Exception& e) {
        qCritical() << e.what();
        return false;
    }
}

/// The instances folder may come from elsewhere, with a record that names any file.
std::optional<UpdatedFiles> parseRecord(const QByteArray& text, const QString& stagingFolder)
{
    const QJsonDocument record = QJsonDocument::fromJson(text);
    const QDir instances(QDir::cleanPath(stagingFolder + "/../.."));
    const QString id = record["instance"].toString();
    if (!FS::isInside(instances.path(), id))
        return {};
    const QDir root(instances.filePath(id));
    const auto filesUnder = [&](const char* key) {
        QStringList files = record[key].toVariant().toStringList();
        files.removeIf([&root](const QString& file) { return !FS::isInside(root.path(), file); });
        return files;
    };
    return UpdatedFiles{stagingFolder, root, filesUnder("old"), filesUnder("new")};
}

bool setAside(const UpdatedFiles& files, const QString& file)
{
    const QString path = files.path(file);
    if (!isThere(path)) // it has just gone, or was listed by two names that the disk takes for one
        return true;
    if (!isFolder(path) && FS::move(path, files.pathAside(file)))
        return true;
    qCritical() << "Could not remove" << path;
    return false;
}

/// Links in folders that come from elsewhere may lead to any other file.
bool isOfUpdate(const UpdatedFiles& files, const QString& file)
{
    const QFileInfo staged(files.stagingFolder + '/' + file);
    const QString stagingFolder = QFileInfo(files.stagingFolder).canonicalFilePath();
    return FS::isInside(stagingFolder, staged.canonicalFilePath()) &&
           staged.size() == QFileInfo(files.path(file)).size();
}

bool putBack(const UpdatedFiles& files)
{
    for (const QString& file : files.added) {
        if (isOfUpdate(files, file))
            QFile::remove(files.path(file));
    }
    bool isWhole = true;
    for (const QString& file : files.old) {
        if (!isThere(files.pathAside(file)) || FS::move(files.pathAside(file), files.path(file)))
            continue;
        qCritical() << "Could not put back" << files.path(file);
        isWhole = false;
    }
    return isWhole && QFile::remove(recordOfUpdate(files.stagingFolder));
}

bool deleteOld(const UpdatedFiles& files)
{
    bool allDeleted = true;
    for (const QString& file : files.old)
        allDeleted &= FS::deletePath(files.pathAside(file));
    return allDeleted && QFile::remove(recordOfCleanup(files.stagingFolder));
}

} // namespace

bool InstanceUpdate::apply(const QString& stagingFolder, const QString& instanceRoot, const QStringList& obsolete)
{
    if (!settle(stagingFolder)) // an earlier attempt
        return false;
    const UpdatedFiles files = compare(stagingFolder, instanceRoot, obsolete);
    if (!writeRecord(files))
        return false;
    const bool isInPlace =
        std::all_of(files.old.begin(), files.old.end(), [&](const auto& file) { return setAside(files, file); }) &&
        FS::overrideFolder(instanceRoot, stagingFolder, true);
    // Once the record is renamed, the next version is the one to keep.
    if (!isInPlace || std::rename(FS::nativePath(recordOfUpdate(stagingFolder)).c_str(),
                                  FS::nativePath(recordOfCleanup(stagingFolder)).c_str()) != 0) {
        putBack(files);
        return false;
    }
    if (deleteOld(files))
        FS::deleteInBackground(stagingFolder); // its files have a second name, and would count as linked elsewhere
    return true;
}

bool InstanceUpdate::settle(const QString& stagingFolder)
{
    const bool isInPlace = QFile::exists(recordOfCleanup(stagingFolder));
    QFile record(isInPlace ? recordOfCleanup(stagingFolder) : recordOfUpdate(stagingFolder));
    if (!record.open(QIODevice::ReadOnly))
        return !record.exists();
    const auto files = parseRecord(record.readAll(), stagingFolder);
    if (!files)
        return record.remove();
    if (!files->root.exists()) // it may lie on a disk that comes back
        return false;
    return isInPlace ? deleteOld(*files) : putBack(*files);
}
