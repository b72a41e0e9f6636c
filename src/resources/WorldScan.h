// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "resources/World.h"
#include "tasks/WorkerTask.h"

#include <QStringList>

#include <vector>

/// What the list of worlds asks of the disk. It may take long, so this runs on any thread.

struct FoundWorld
{
    enum Link { None, Symbolic, Hard };

    World world;
    Link link = None; ///< whether other places share its files
};

struct FoundWorlds
{
    std::vector<FoundWorld> worlds; ///< in the order of their folders' names
    QStringList otherFolders;       ///< such as worlds that are still being copied
};

struct WorldSize
{
    QString folder;
    qint64 bytes = 0;
};

/// Looks at all folders right in the saves folder.
FoundWorlds findWorlds(const QString& savesFolder, const QString& instanceFolder);

/// Only the names of the folders with worlds, in the same order, which takes no time.
QStringList findWorldNames(const QString& savesFolder);

/// The bytes of an archive, or of all files below a folder, without linked folders; -1 for anything else.
qint64 calculateWorldSize(const QFileInfo& world, const IsAborted& isAborted = {});
