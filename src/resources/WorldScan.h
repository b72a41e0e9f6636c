// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "resources/World.h"
#include "tasks/WorkerTask.h"

#include <QStringList>

#include <vector>

/// Reads the worlds for `WorldList`. Slow, so meant for worker threads.

struct FoundWorld
{
    enum Link { None, Symbolic, Hard };

    World world;
    Link link = None; ///< whether its files are linked from elsewhere
};

struct FoundWorlds
{
    std::vector<FoundWorld> worlds; ///< sorted by folder name
    QStringList otherFolders;       ///< such as worlds that are still being copied
};

struct WorldSize
{
    QString folder;
    qint64 bytes = 0;
};

/// Reads all folders directly in the saves folder.
FoundWorlds findWorlds(const QString& savesFolder, const QString& instanceFolder);

/// Returns only the names of the folders with worlds, in the same order. Fast, as no world is read.
QStringList findWorldFolderNames(const QString& savesFolder);

/// The bytes of an archive, or of all files below a folder, without linked folders; -1 for anything else.
qint64 calculateWorldSize(const QFileInfo& world, const IsAborted& isAborted = {});
