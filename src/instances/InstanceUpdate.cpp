// SPDX-License-Identifier: GPL-3.0-or-later
#include "instances/InstanceUpdate.h"

#include "core/FileSystem.h"
#include "core/FileTree.h"
#include "core/Json.h"

namespace {

/// Paths relative to the instance.
struct ChangedFiles
{
    QStringList old;
    QStringList added;
};

QString recordOf(const QString& stagingFolder)
{
    return stagingFolder + ".update";
}

/// Beside the file, so that it is renamed on its own disk.
QString asideOf(const QString& path)
{
    return path + ".before-update";
}

bool isThere(const QString& path)
{
    const QFileInfo entry(path);
    return entry.exists() || entry.isSymLink();
}

ChangedFiles compare(const QString& stagingFolder, const QDir& root, const QStringList& obsolete)
{
    ChangedFiles files;
    FS::copy listing(stagingFolder, root.path());
    QObject::connect(&listing, &FS::copy::fileCopied,
                     [&](const QString& path) { (isThere(root.filePath(path)) ? files.old : files.added) += path; });
    listing.setLinkedFolders(FS::LinkedFolders::Enter)(true);

    for (const QString& path : obsolete) {
        if (isThere(path))
            files.old += root.relativeFilePath(path);
    }
    files.old.removeDuplicates();
    return files;
}

bool writeRecord(const QString& stagingFolder, const QDir& root, const ChangedFiles& files)
{
    try {
        Json::write({{"instance", root.dirName()},
                     {"old", QJsonArray::fromStringList(files.old)},
                     {"new", QJsonArray::fromStringList(files.added)}},
                    recordOf(stagingFolder));
        return true;
    } catch (const Exception& e) {
        qCritical() << e.what();
        return false;
    }
}

bool setAside(const QString& path)
{
    const QFileInfo file(path);
    const bool isFolder = file.isDir() && !file.isSymLink();
    if (!isFolder && FS::move(path, asideOf(path)))
        return true;
    qCritical() << "Could not remove" << path;
    return false;
}

/// The record stays when the old version is not whole, for the next start to try again.
bool putBack(const QString& stagingFolder, const QDir& root, const ChangedFiles& files)
{
    for (const QString& file : files.added)
        QFile::remove(root.filePath(file));
    bool isWhole = true;
    for (const QString& file : files.old) {
        const QString path = root.filePath(file);
        if (!isThere(asideOf(path)) || FS::move(asideOf(path), path))
            continue;
        qCritical() << "Could not put back" << path;
        isWhole = false;
    }
    if (isWhole)
        QFile::remove(recordOf(stagingFolder));
    return isWhole;
}

} // namespace

bool InstanceUpdate::apply(const QString& stagingFolder, const QString& instanceRoot, const QStringList& obsolete)
{
    const QDir root(instanceRoot);
    const ChangedFiles files = compare(stagingFolder, root, obsolete);
    if (!writeRecord(stagingFolder, root, files))
        return false;
    const bool isInPlace = std::all_of(files.old.begin(), files.old.end(),
                                       [&](const auto& file) { return setAside(root.filePath(file)); }) &&
                           FS::overrideFolder(instanceRoot, stagingFolder, true);
    // Without the record, the next version counts.
    if (!isInPlace || !QFile::remove(recordOf(stagingFolder))) {
        putBack(stagingFolder, root, files);
        return false;
    }
    for (const QString& file : files.old)
        FS::deletePath(asideOf(root.filePath(file)));
    FS::deleteInBackground(stagingFolder); // its files have a second name there, and would count as linked elsewhere
    return true;
}

bool InstanceUpdate::undo(const QString& stagingFolder)
{
    QFile file(recordOf(stagingFolder));
    if (!file.open(QIODevice::ReadOnly))
        return !file.exists();
    const QJsonDocument record = QJsonDocument::fromJson(file.readAll());
    const QDir instances(QDir::cleanPath(stagingFolder + "/../.."));
    const QString id = record["instance"].toString();
    if (!FS::isInside(instances.path(), id))
        return true;

    // The instances folder may come from elsewhere, with a record that names any file.
    const QDir root(instances.filePath(id));
    const auto filesUnder = [&](const char* key) {
        QStringList files = record[key].toVariant().toStringList();
        files.removeIf([&root](const QString& path) { return !FS::isInside(root.path(), path); });
        return files;
    };
    return putBack(stagingFolder, root, {filesUnder("old"), filesUnder("new")});
}
