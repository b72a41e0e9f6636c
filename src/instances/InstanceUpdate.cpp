// SPDX-License-Identifier: GPL-3.0-or-later
#include "instances/InstanceUpdate.h"

#include "core/FileCopy.h"
#include "core/FileSystem.h"
#include "core/FileTree.h"
#include "core/Json.h"

#include <QSet>

#include <algorithm>

namespace {

namespace fs = std::filesystem;

constexpr char settingsFile[] = "instance.cfg";

/// The files that an update changes. Paths are relative to the instance.
struct UpdatedFiles
{
    QString stagingFolder;
    QDir root;
    QStringList old;
    QStringList added;

    QString path(const QString& file) const { return root.filePath(file); }
    /// The path that an update writes to. For a link to a shared file, this is the target. Other links are moved first.
    QString target(const QString& file) const
    {
        const QFileInfo entry(path(file));
        return entry.isSymLink() && entry.exists() ? entry.canonicalFilePath() : entry.filePath();
    }
    /// The temporary name of an old file, in the same folder, so that renaming it stays on the same disk.
    QString aside(const QString& path) const { return path + ".before-" + QFileInfo(stagingFolder).fileName(); }
};

/// The record of an unfinished update. While this file exists, `cleanUpOrRestore` restores the old version.
QString pathOfUpdateRecord(const QString& stagingFolder)
{
    return stagingFolder + ".update";
}

/// The record of a finished update. This file exists until the old files are deleted.
QString pathOfCleanupRecord(const QString& stagingFolder)
{
    return stagingFolder + ".cleanup";
}

bool isThere(const QString& path)
{
    std::error_code ignored;
    return fs::exists(fs::symlink_status(FS::toFilesystemPath(path), ignored));
}

bool isRealFolder(const QString& path)
{
    const QFileInfo entry(path);
    return entry.isDir() && !entry.isSymLink();
}

/// Whether the folder contains only obsolete files, so that it can be replaced.
bool hasOnlyObsoleteFiles(const QString& folder, const QDir& root, const QSet<QString>& obsolete)
{
    std::error_code error;
    std::error_code ignored;
    for (fs::recursive_directory_iterator entry(FS::toFilesystemPath(folder), error), end; !error && entry != end;
         entry.increment(error)) {
        const bool isFolder = entry->is_directory(ignored) && !entry->is_symlink(ignored);
        if (!isFolder && !obsolete.contains(root.relativeFilePath(FS::decodeName(entry->path()))))
            return false;
    }
    return !error;
}

/// What an update has to do. The paths are relative to the instance.
struct Plan
{
    UpdatedFiles files;
    FS::Tree next;          ///< without the settings
    QSet<QString> obsolete; ///< as the pack lists them
    QStringList gone;       ///< the obsolete files that exist
    QString blocker;
};

Plan makePlan(const QString& stagingFolder, const QDir& root, const QStringList& obsolete)
{
    Plan plan{
        {stagingFolder, root, {settingsFile}, {}}, FS::listTree(stagingFolder, FS::LinkedFolders::Enter), {}, {}, {}};
    plan.next.files.removeAll(settingsFile);
    for (const QString& path : obsolete) {
        const QString file = root.relativeFilePath(path);
        // A folder at this path is not from the pack.
        if (!plan.obsolete.contains(file) && isThere(path) && !isRealFolder(path))
            plan.gone += file;
        plan.obsolete += file;
    }

    UpdatedFiles& files = plan.files;
    for (const QString& folder : std::as_const(plan.next.folders)) {
        const QString path = files.path(folder);
        if (plan.blocker.isEmpty() && isThere(path) && !QFileInfo(path).isDir() && !plan.obsolete.contains(folder))
            plan.blocker = path;
    }
    for (const QString& file : std::as_const(plan.next.files)) {
        const QString path = files.path(file);
        const bool replacesFolder = QFileInfo(path).isDir();
        if (plan.blocker.isEmpty() && replacesFolder && !hasOnlyObsoleteFiles(path, root, plan.obsolete))
            plan.blocker = path;
        if (isThere(path))
            files.old += file;
        if (replacesFolder || !isThere(path)) // `putBack` must delete the new file before it restores a folder
            files.added += file;
        if (replacesFolder)
            plan.gone.removeIf([&](const QString& gone) { return gone.startsWith(file + '/'); });
    }
    files.old += plan.gone;
    files.old.removeDuplicates();
    return plan;
}

bool writeRecord(const UpdatedFiles& files)
{
    try {
        Json::write({{"instance", files.root.dirName()},
                     {"old", QJsonArray::fromStringList(files.old)},
                     {"new", QJsonArray::fromStringList(files.added)}},
                    pathOfUpdateRecord(files.stagingFolder));
        return true;
    } catch (const Exception& e) {
        qCritical() << e.what();
        return false;
    }
}

/// Leaves out paths outside of the instance, as the record may come from others with the instances folder.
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

/// Whether the file and a folder of the next version are links to another instance, as after a copy with links. The
/// update then also changes that instance's file, as its list of components has to match the shared mods.
bool isSharedWithOtherInstance(const Plan& plan, const QString& file)
{
    const auto isLinked = [&plan](const QString& entry) {
        return !entry.contains('/') && QFileInfo(plan.files.path(entry)).isSymLink();
    };
    return isLinked(file) && QFileInfo(plan.files.path(file)).isFile() &&
           std::ranges::any_of(plan.next.folders, isLinked);
}

bool setAside(const Plan& plan, const QString& file)
{
    const UpdatedFiles& files = plan.files;
    const QString path = files.path(file);
    if (!isThere(path)) // just deleted, or listed twice, as on a case-insensitive disk
        return true;
    bool isAside = false;
    if (isSharedWithOtherInstance(plan, file)) // a copy, as the link needs its target until the new file replaces that
        isAside = !FS::copyFile(path, files.aside(files.target(file)), {.overwrite = true});
    else if (!isRealFolder(path) || hasOnlyObsoleteFiles(path, files.root, plan.obsolete))
        isAside = FS::move(path, files.aside(path));
    if (!isAside)
        qCritical() << "Could not remove" << path;
    return isAside;
}

bool putInPlace(const UpdatedFiles& files, const QString& file)
{
    const std::error_code error =
        FS::copyFile(files.stagingFolder + '/' + file, files.target(file), {.overwrite = true, .hardLink = true});
    if (error)
        qCritical() << "Could not put" << files.path(file) << "in place:" << error.message().c_str();
    return !error;
}

/// First removes obsolete files, which may be in the way. Then replaces the others one by one.
bool carryOut(const Plan& plan, const IsAborted& isAborted, const ReportProgress& report)
{
    for (const QString& file : plan.gone) {
        if (!setAside(plan, file))
            return false;
    }
    std::error_code error;
    for (const QString& folder : plan.next.folders) {
        if (fs::create_directories(FS::toFilesystemPath(plan.files.path(folder)), error); error)
            return false;
    }
    qint64 done = 0;
    for (const QString& file : plan.next.files) {
        if (isAborted() || !setAside(plan, file) || !putInPlace(plan.files, file))
            return false;
        report({}, ++done, plan.next.files.size());
    }
    return true;
}

/// Whether the update has placed the file. Ignores links that lead out of the staging folder.
bool wasPlacedByUpdate(const UpdatedFiles& files, const QString& file)
{
    const QFileInfo staged(files.stagingFolder + '/' + file);
    const QString stagingFolder = QFileInfo(files.stagingFolder).canonicalFilePath();
    const QFileInfo placed(files.path(file));
    return FS::isInside(stagingFolder, staged.canonicalFilePath()) && placed.isFile() && staged.size() == placed.size();
}

/// Removes folders that the next version has created where the old one has a file.
void removeEmptyFolders(const QString& path)
{
    if (!isRealFolder(path))
        return;
    for (const QString& name : QDir(path).entryList(QDir::Dirs | QDir::Hidden | QDir::NoDotAndDotDot))
        removeEmptyFolders(path + '/' + name);
    QDir().rmdir(path);
}

bool putBack(const UpdatedFiles& files)
{
    for (const QString& file : files.added) {
        if (wasPlacedByUpdate(files, file))
            QFile::remove(files.path(file));
    }
    bool isWhole = true;
    for (const QString& file : files.old) {
        const QString path = files.target(file);
        if (!isThere(files.aside(path)))
            continue;
        removeEmptyFolders(path);
        if (FS::move(files.aside(path), path))
            continue;
        qCritical() << "Could not put back" << path;
        isWhole = false;
    }
    return isWhole && QFile::remove(pathOfUpdateRecord(files.stagingFolder));
}

bool deleteOld(const UpdatedFiles& files)
{
    bool allDeleted = true;
    for (const QString& file : files.old)
        allDeleted &= FS::deletePath(files.aside(files.target(file)));
    return allDeleted && QFile::remove(pathOfCleanupRecord(files.stagingFolder));
}

} // namespace

InstanceUpdate::Placement InstanceUpdate::place(const QString& stagingFolder, const QString& instanceRoot,
                                                const QStringList& obsolete, const IsAborted& isAborted,
                                                const ReportProgress& report)
{
    if (!cleanUpOrRestore(stagingFolder)) // undoes an earlier attempt
        return {};
    const Plan plan = makePlan(stagingFolder, instanceRoot, obsolete);
    if (!plan.blocker.isEmpty())
        return {false, plan.blocker};
    if (!writeRecord(plan.files))
        return {};
    if (carryOut(plan, isAborted, report))
        return {true, {}};
    putBack(plan.files);
    return {};
}

bool InstanceUpdate::finish(const QString& stagingFolder, const QString& instanceRoot)
{
    const UpdatedFiles files{stagingFolder, instanceRoot, {}, {}};
    const QString old = files.path(settingsFile);
    const QString aside = files.aside(old);
    if (isThere(old) && !FS::move(old, aside))
        return false;
    if (putInPlace(files, settingsFile) &&
        std::rename(FS::toFilesystemPath(pathOfUpdateRecord(stagingFolder)).c_str(),
                    FS::toFilesystemPath(pathOfCleanupRecord(stagingFolder)).c_str()) == 0)
        return true;
    if (isThere(aside)) // not left to `cleanUpOrRestore`, as the list removes instances without settings
        FS::move(aside, old);
    return false;
}

bool InstanceUpdate::cleanUpOrRestore(const QString& stagingFolder)
{
    const bool isInPlace = QFile::exists(pathOfCleanupRecord(stagingFolder));
    QFile record(isInPlace ? pathOfCleanupRecord(stagingFolder) : pathOfUpdateRecord(stagingFolder));
    if (!record.open(QIODevice::ReadOnly))
        return !record.exists();
    const auto files = parseRecord(record.readAll(), stagingFolder);
    if (!files)
        return record.remove();
    if (!files->root.exists()) // its disk may be connected again later
        return false;
    return isInPlace ? deleteOld(*files) : putBack(*files);
}
