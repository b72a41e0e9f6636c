// SPDX-License-Identifier: GPL-3.0-or-later
#include "Bench.h"
#include "SlowDisk.h"

#include "core/FileTree.h"
#include "core/INISettingsObject.h"
#include "instances/InstanceCopyPrefs.h"
#include "instances/InstanceCopyTask.h"
#include "instances/NullInstance.h"
#include "kit/TestWorld.h"
#include "resources/WorldList.h"
#include "tasks/RunToEnd.h"
#include "tasks/Task.h"

#include <QEventLoop>

namespace {

// Times copying, measuring and listing of folders against cp, du and ls. Trees of 10,000 small
// files are made before the timed work, and both sides then read the same tree, while copies go
// into the new folder of each run. The launcher's side also checks its result, as far as the
// called code reports one. For the list of worlds, both sides work on a slowed disk: the launcher
// through an object in this process, ls through a preloaded library.
constexpr int folders = 100;
constexpr int filesInEach = 100;

/// A tree like that of an instance: many small files in some folders.
void makeTree(const QString& tree)
{
    for (int folder = 0; folder < folders; ++folder) {
        const QString path = QString("%1/config/%2").arg(tree).arg(folder);
        QDir().mkpath(path);
        // The sizes grow from 100 bytes for file 0 to 8,020 for file 99, which makes about 40 MB
        // for the whole tree.
        for (int file = 0; file < filesInEach; ++file)
            writeFile(QString("%1/%2.json").arg(path).arg(file), QByteArray(100 + 80 * file, 'x'));
    }
}

Work copyByTool(const QString& tree)
{
    // The relative name puts the copy into the folder of the run. That folder has to be new: if
    // "copy" existed, cp would put the tree inside it.
    return [tree](const QDir& folder) { runTool("cp", {"-r", tree, "copy"}, folder); };
}

} // namespace

Comparison copyTree(const QDir& input)
{
    const QString tree = input.filePath("tree");
    makeTree(tree);
    return {
        .tool = "cp -r",
        .byLauncher =
            [tree](const QDir& folder) {
                FS::copy copy(tree, folder.filePath("copy"));
                // The copy runs in the first call, so the count may be read only after it. It has
                // to be 100 * 100 = 10,000.
                require(copy() && copy.copiedCount() == folders * filesInEach, "copying");
            },
        .byTool = copyByTool(tree),
    };
}

Comparison copyInstance(const QDir& input)
{
    const QString root = input.filePath("instance");
    makeTree(root + "/minecraft");
    return {
        .tool = "cp -r",
        .byLauncher =
            [root](const QDir& folder) {
                NullInstance source(nullptr, std::make_unique<INISettingsObject>(root + "/instance.cfg"), root);
                InstanceCopyPrefs prefs;
                prefs.enableCopySaves(false); // makes the task filter the files
                InstanceCopyTask task(&source, prefs);
                task.setStagingFolder(folder.filePath("copy"));
                QEventLoop loop;
                QObject::connect(&task, &Task::finished, &loop, &QEventLoop::quit);
                task.start();
                loop.exec();
                // The progress has to end at 10,001, one more than the number of files that
                // makeTree() wrote. A filter that dropped some of them would fail here.
                require(task.wasSuccessful() && task.getProgress() == folders * filesInEach + 1, "copying an instance");
            },
        .byTool = copyByTool(root),
    };
}

Comparison copyWorld(const QDir& input)
{
    const QString world = input.filePath("world");
    makeTree(world);
    // Works on the folder that makeTree() has filled, so the world has the 10,000 files besides
    // its own.
    makeWorld(world, "World");
    return {
        .tool = "cp -r",
        .byLauncher =
            [world](const QDir& folder) {
                // Stays alive until the task it created has ended.
                WorldList worlds(folder.path(), nullptr);
                const auto task = worlds.createInstallTask({QFileInfo(world)}, "Copy");
                runToEnd(*task);
                require(task->wasSuccessful(), "copying a world");
            },
        .byTool = copyByTool(world),
    };
}

Comparison sizeOfWorld(const QDir& input)
{
    const QString world = input.filePath("world");
    makeTree(world);
    // The two sums are not compared, as du counts the blocks used on the disk by default.
    return {
        .tool = "du -s",
        .byLauncher = [world](const QDir&) { require(calculateWorldSize(QFileInfo(world)) > 0, "counting"); },
        .byTool = [world](const QDir& folder) { runTool("du", {"-s", world}, folder); },
    };
}

Comparison listWorlds(const QDir& input)
{
    constexpr int worlds = 500;
    const QString saves = input.filePath("saves");
    for (int world = 0; world < worlds; ++world)
        makeWorld(QString("%1/%2").arg(saves).arg(world), "World");
    return {
        .tool = "ls -l",
        .byLauncher =
            [saves](const QDir&) {
                // Lasts until the end of the run, so that it covers the whole search.
                const SlowDisk disk(saves.toStdString());
                require(findWorlds(saves, saves).worlds.size() == worlds, "listing worlds");
            },
        .byTool =
            [saves](const QDir& folder) {
                // Set through env, the variables apply to ls and not to the benchmark itself.
                const QStringList slow{"LD_PRELOAD=" + slowDiskLibrary(), "SLOW_FOLDER=" + saves};
                runTool("env", slow + QStringList{"ls", "-lR", saves}, folder);
            },
    };
}
