// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/WorldScan.h"

#include "core/FileCopy.h"

#include <QDir>
#include <QtConcurrentMap>

namespace {

// Finds the worlds in a saves folder and measures their sizes. The folder names are listed in
// order first, then the folders are read in parallel, each worker filling only its own list
// element. This needs no lock and keeps the order when the results are divided into worlds and
// other folders.
QStringList foldersIn(const QDir& saves)
{
    return saves.entryList(QDir::Dirs | QDir::NoDotAndDotDot, QDir::Name | QDir::IgnoreCase | QDir::LocaleAware);
}

struct ReadFolder
{
    QFileInfo folder;
    std::optional<FoundWorld> found;
};

void readWorld(ReadFolder& read, const QString& instanceFolder)
{
    const World world(read.folder);
    if (!world.isValid())
        return;
    // The symbolic link is checked first, so it decides when both kinds apply.
    read.found = {world, world.isSymLinkUnder(instanceFolder) ? FoundWorld::Symbolic
                         : world.isMoreThanOneHardLink()      ? FoundWorld::Hard
                                                              : FoundWorld::None};
}

} // namespace

FoundWorlds findWorlds(const QString& savesFolder, const QString& instanceFolder)
{
    const QDir saves(savesFolder);
    QList<ReadFolder> folders;
    for (const QString& name : foldersIn(saves))
        folders.append({QFileInfo(saves.filePath(name)), {}});

    static QThreadPool threads; // more threads than processors, as they mostly wait for the disk
    threads.setMaxThreadCount(16);
    // Waits until each folder is read, so the references in the lambda stay valid.
    QtConcurrent::blockingMap(&threads, folders, [&](ReadFolder& read) { readWorld(read, instanceFolder); });

    FoundWorlds result;
    for (const auto& [folder, found] : std::as_const(folders)) {
        if (found)
            result.worlds.push_back(*found);
        else
            result.otherFolders << folder.filePath();
    }
    return result;
}

QStringList findWorldFolderNames(const QString& savesFolder)
{
    const QDir saves(savesFolder);
    QStringList names = foldersIn(saves);
    // Only checks that the file exists, not that the world is valid.
    names.removeIf([&saves](const QString& name) { return !saves.exists(name + "/level.dat"); });
    return names;
}

qint64 calculateWorldSize(const QFileInfo& world, const IsAborted& isAborted)
{
    namespace fs = std::filesystem;
    if (world.isFile() && world.suffix() == "zip")
        return world.size();
    if (!world.isDir())
        return -1;

    qint64 size = 0;
    std::error_code error;
    fs::recursive_directory_iterator entry(FS::toFilesystemPath(world.filePath()),
                                           fs::directory_options::skip_permission_denied, error);
    // On an error, the iterator becomes the end iterator. The sum so far is then returned, as it
    // is after an abort.
    for (; entry != fs::end(entry) && !(isAborted && isAborted()); entry.increment(error)) {
        // A separate error, so that an entry without a size is skipped without affecting the
        // iteration.
        std::error_code noFile;
        const auto bytes = entry->file_size(noFile);
        if (!noFile)
            size += qint64(bytes);
    }
    return size;
}
