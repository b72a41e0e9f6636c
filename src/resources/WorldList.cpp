// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/WorldList.h"

#include "core/FileSystem.h"
#include "core/StringUtils.h"
#include "formats/ArchiveReader.h"
#include "instances/BaseInstance.h"

#include <QDebug>
#include <QtConcurrentMap>
#include <QtConcurrentRun>

namespace {

// Keeps a list of worlds in step with a saves folder, and installs and deletes worlds there. A
// change reported by the folder watch marks a scan as due. The scan runs on a worker thread, and
// its result replaces the rows, starts the calculation of sizes and may start the next due scan.
// Installing is a separate task, whose end marks a scan as due again. The workers get copies of
// the paths and do not touch the rows, which change only in the methods of the list.
class InstallTask : public WorkerTask<QStringList>
{
    Q_DECLARE_TR_FUNCTIONS(WorldList)

public:
    // The birth time is taken when the task is created, not when it runs. An instance folder that
    // was deleted and created again under the same path has another one, so copying stops then
    // too.
    InstallTask(const QString& savesFolder, const QString& instanceFolder, const QFileInfoList& worlds,
                const QString& newName)
        : WorkerTask([=, birth = QFileInfo(instanceFolder).birthTime()](const IsAborted& isAborted) {
            // Stop if the instance was deleted, as copying would recreate a part of it.
            const auto isStopped = [&] { return isAborted() || QFileInfo(instanceFolder).birthTime() != birth; };
            const auto install = [&](const World& world) { return world.install(savesFolder, newName, isStopped); };
            QStringList failed;
            for (const QFileInfo& file : worlds) {
                // Once stopped, each remaining file gives an empty list and counts as failed, so
                // the loop ends without copying more.
                const QList<World> found = isStopped() ? QList<World>() : World::allIn(file);
                // `all_of` is true for an empty list, hence the check before it. It ends at the
                // first failure, so later worlds of the same file are not tried.
                if (!found.isEmpty() && std::ranges::all_of(found, install))
                    continue;
                const QString reason = file.isDir() ? QString() : BWRZip::whyUnreadable(file.filePath());
                failed += StringUtils::withReason(file.fileName(), reason);
            }
            return failed;
        })
    {
    }

private:
    void executeTask() override
    {
        setStatus(tr("Copying worlds..."));
        setProgress(0, 0); // the total is unknown
        WorkerTask::executeTask();
    }

    // One failed file makes the whole task fail, even if the other worlds were copied.
    void finishWork() override
    {
        if (result().isEmpty())
            emitSucceeded();
        else
            emitFailed(tr("These worlds could not be copied:\n%1").arg(result().join('\n')));
    }
};

} // namespace

// `m_instanceFolder` may be copied from `m_folder`, which must therefore stay declared before it.
WorldList::WorldList(const QString& savesFolder, const BaseInstance* instance)
    : m_folder(QDir(savesFolder).absolutePath())
    , m_instance(instance)
    , m_instanceFolder(instance ? QDir(instance->instanceRoot()).absolutePath() : m_folder)
{
    FS::ensureFolderPathExists(m_folder);
    connect(&m_watch, &FolderWatch::changed, this, &WorldList::directoryChanged);
    if (instance)
        connect(instance, &BaseInstance::runningStatusChanged, this, &WorldList::scanIfDue);
    connect(&m_scan, &QFutureWatcherBase::finished, this, [this] {
        // The empty future that `update` sets counts as canceled and finished, and has no result
        // to take. Taking a result makes the future invalid, so `isScanning` is false once
        // `setWorlds` looks for a due scan.
        if (!m_scan.isCanceled())
            setWorlds(m_scan.future().takeResult());
    });
    connect(&m_sizes, &QFutureWatcherBase::resultReadyAt, this, [this](int i) { setWorldSize(m_sizes.resultAt(i)); });
}

bool WorldList::isValid() const
{
    const QFileInfo folder(m_folder);
    return folder.isDir() && folder.isReadable();
}

bool WorldList::update()
{
    if (!isValid())
        return false;
    // Drops a running scan, whose older result would replace the rows read here. This must come
    // before `setWorlds`, which may start a scan that has to be kept.
    m_scan.setFuture({});
    setWorlds(findWorlds(m_folder, m_instanceFolder));
    return true;
}

void WorldList::startWatching()
{
    if (!m_watch.start({m_folder}))
        return;
    qDebug() << "Started watching" << m_folder;
    startScan();
}

void WorldList::stopWatching()
{
    if (!m_watch.stop())
        return;
    qDebug() << "Stopped watching" << m_folder;
}

bool WorldList::isInstalling() const
{
    // The pointers become null when their tasks are deleted.
    return std::any_of(m_installTasks.begin(), m_installTasks.end(),
                       [](const QPointer<Task>& task) { return task && task->isRunning(); });
}

void WorldList::directoryChanged()
{
    // The mark stays while a scan has to wait, so several changes share one later scan.
    m_isScanDue = true;
    scanIfDue();
}

/// Does nothing during an update of the instance: its new worlds are hard links until then, and would get a warning.
void WorldList::scanIfDue()
{
    const bool isBeingUpdated = m_instance && m_instance->isBeingUpdated();
    if (m_isScanDue && m_watch.isWatching() && !isScanning() && !isInstalling() && !isBeingUpdated)
        startScan();
}

/// Starts a scan. Discards the result of a running one.
void WorldList::startScan()
{
    // Cleared before the scan begins, so that a change during the scan marks another one as due.
    m_isScanDue = false;
    if (isValid())
        m_scan.setFuture(QtConcurrent::run(findWorlds, m_folder, m_instanceFolder));
}

void WorldList::setWorlds(FoundWorlds found)
{
    beginResetModel();
    m_worlds = std::move(found.worlds);
    endResetModel();
    loadWorldsAsync();

    m_watch.watchSubfolders(found.otherFolders); // other programs may still be copying worlds into them
    // Takes up a change that was reported while the scan was running.
    scanIfDue();
}

void WorldList::loadWorldsAsync()
{
    static QThreadPool threads; // separate from the global pool, so that launches don't wait
    threads.setMaxThreadCount(2);
    QStringList folders;
    for (const FoundWorld& row : m_worlds)
        folders << row.world.container().filePath();

    // The workers hold only weak pointers, so replacing the token ends the counting for the former
    // rows. Their partial results are not shown, as `m_sizes` gets a new future below.
    m_countingToken = std::make_shared<bool>(true);
    const auto count = [token = std::weak_ptr(m_countingToken)](const QString& folder) {
        const auto isAborted = [&token] { return token.expired(); };
        return WorldSize{folder, isAborted() ? 0 : calculateWorldSize(QFileInfo(folder), isAborted)};
    };
    m_sizes.setFuture(QtConcurrent::mapped(&threads, std::move(folders), count));
}

/// Does nothing if the row of the world was removed meanwhile.
void WorldList::setWorldSize(const WorldSize& size)
{
    // Searches by path, as results do not follow the rows: after the first of three worlds is
    // deleted, the result with index 2 belongs to row 1.
    const auto row = std::find_if(m_worlds.begin(), m_worlds.end(), [&size](const FoundWorld& row) {
        return row.world.container().filePath() == size.folder;
    });
    if (row == m_worlds.end())
        return;
    row->world.setSize(size.bytes);
    const QModelIndex cell = index(int(row - m_worlds.begin()), SizeColumn);
    emit dataChanged(cell, cell, {Qt::DisplayRole, SortRole, SizeRole});
}

std::unique_ptr<Task> WorldList::createInstallTask(const QFileInfoList& worlds, const QString& newName)
{
    auto task = std::make_unique<InstallTask>(m_folder, m_instanceFolder, worlds, newName);
    m_installTasks.removeAll(nullptr);
    // The caller owns the task. The list keeps only a guarded pointer, and drops those of deleted
    // tasks above.
    m_installTasks.append(task.get());
    const auto rescan = [this] {
        // Without watching, no scan needs to be marked, as `startWatching` scans anyway.
        if (m_watch.isWatching())
            directoryChanged();
    };
    connect(task.get(), &Task::finished, this, rescan);
    connect(task.get(), &QObject::destroyed, this, rescan); // may be deleted while running
    return task;
}

bool WorldList::deleteWorlds(int first, int last)
{
    if (first < 0 || last >= rowCount())
        return false;
    const int oldCount = rowCount();
    // Goes backwards, so that removing a row does not shift the ones still to be visited.
    for (int row = last; row >= first; row--) {
        if (!m_worlds[row].world.destroy())
            continue;
        beginRemoveRows({}, row, row);
        m_worlds.erase(m_worlds.begin() + row);
        endRemoveRows();
    }
    const int deleted = oldCount - rowCount();
    if (deleted > 0)
        emit changed();
    if (isScanning()) // the running scan may have found the deleted worlds
        startScan();
    // For rows 2 to 4, three deletions are expected; if one world cannot be deleted, two are
    // counted and the result is false.
    return deleted == last - first + 1;
}

bool WorldList::resetIcon(int row)
{
    // The bounds are checked first, as the last condition already accesses the row.
    if (row < 0 || row >= rowCount() || !m_worlds[row].world.resetIcon())
        return false;
    emit dataChanged(index(row, NameColumn), index(row, NameColumn), {IconFileRole});
    return true;
}
