// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/ResourceFolderModel.h"

#include "core/AppServices.h"
#include "core/FileSystem.h"
#include "core/SettingsObject.h"
#include "instances/BaseInstance.h"
#include "resources/ParseTask.h"
#include "tasks/ConcurrentTask.h"

namespace {

/// Takes the metadata from a new scan, which can differ even if the file has not changed. Returns false when it is the
/// same.
bool adoptMetadata(Resource& resource, const Resource& found)
{
    const auto old = resource.metadata();
    const auto record = found.metadata();
    // Two records are compared by content. If either is null, the pointers are compared instead,
    // which are equal when both are null, so a gained or lost record counts as a change.
    if (old && record ? *old == *record : old == record)
        return false;
    resource.setMetadata(record);
    resource.setStatus(found.status());
    return true;
}

} // namespace

// The columns are built from m_kind, into which the parameter has been moved by then, so m_kind
// must stay declared before m_columns.
ResourceFolderModel::ResourceFolderModel(ResourceKind kind, const QDir& folder, BaseInstance* instance, bool isIndexed,
                                         bool createFolder, QObject* parent)
    : QAbstractListModel(parent)
    , m_kind(std::move(kind))
    , m_columns(m_kind.makeColumns())
    , m_folder(folder.absolutePath())
    , m_instance(instance)
    , m_isIndexed(isIndexed)
{
    if (createFolder)
        FS::ensureFolderPathExists(m_folder.path());
    if (const auto* app = AppServices::instance()) {
        // Zero, which is also the result for a value that is no number, and negative numbers leave
        // the thread count as it is.
        if (const int width = app->settings()->get("NumberOfConcurrentTasks").toInt(); width > 0)
            ParseTask::threads()->setMaxThreadCount(width);
    }
    // The change is noted before the attempt to scan. If the instance is being updated, the flag
    // stays set, and the scan follows when runningStatusChanged arrives.
    connect(&m_watch, &FolderWatch::changed, this, [this] {
        m_isUpdateDue = true;
        updateIfDue();
    });
    if (instance)
        connect(instance, &BaseInstance::runningStatusChanged, this, &ResourceFolderModel::updateIfDue);
}

/// Does not wait for running tasks, as they use neither this list nor its resources.
ResourceFolderModel::~ResourceFolderModel()
{
    // Disconnects before aborting, so that a signal sent by the abort can neither start another
    // scan nor change m_parseTasks during the loop below.
    if (m_updateTask) {
        m_updateTask->disconnect(this);
        m_updateTask->abort();
    }
    for (const auto& task : std::as_const(m_parseTasks)) {
        task->disconnect(this);
        task->abort();
    }
}

BaseInstance* ResourceFolderModel::instance() const
{
    return m_instance;
}

QDir ResourceFolderModel::indexDir() const
{
    return m_folder.filePath(".index");
}

shared_qobject_ptr<Resource> ResourceFolderModel::find(const QString& id) const
{
    const QModelIndex index = indexOf(id);
    return index.isValid() ? m_resources.at(index.row()) : ResourcePtr();
}

QList<Resource*> ResourceFolderModel::allResources() const
{
    QList<Resource*> resources;
    for (const ResourcePtr& resource : m_resources)
        resources.append(resource.get());
    return resources;
}

QList<Resource*> ResourceFolderModel::installedResources() const
{
    QList<Resource*> resources = allResources();
    resources.removeIf([](const Resource* it) { return it->type() == ResourceType::UNKNOWN; });
    return resources;
}

QList<Resource*> ResourceFolderModel::selectedResources(const QModelIndexList& indexes) const
{
    QList<Resource*> resources;
    for (const QModelIndex& index : indexes) {
        // A selected row with three columns gives three indexes, of which the one in column 0
        // counts. Invalid indexes have column -1 and are skipped, as are rows beyond the end of a
        // list that has shrunk.
        if (index.column() == 0 && index.row() < size())
            resources.append(&at(index.row()));
    }
    return resources;
}

QStringList ResourceFolderModel::idsOf(const QModelIndexList& indexes) const
{
    QStringList ids;
    for (const Resource* resource : selectedResources(indexes))
        ids.append(resource->internalId());
    return ids;
}

QModelIndex ResourceFolderModel::indexOf(const QString& id) const
{
    const auto found = std::ranges::find_if(m_resources, [&id](const auto& it) { return it->internalId() == id; });
    return found == m_resources.end() ? QModelIndex() : index(int(found - m_resources.begin()));
}

void ResourceFolderModel::emitRowChanged(int row)
{
    emit dataChanged(index(row, 0), index(row, columnCount() - 1));
}

bool ResourceFolderModel::startWatching()
{
    // Makes the next scan delete orphaned metadata. This must precede update(), which passes the
    // flag on and clears it. If a scan is already running, the flag waits for the one after it.
    m_isFirstUpdate = true;
    if (!m_watch.start({indexDir().path(), m_folder.path()}))
        return false;
    qDebug() << "Started watching" << m_folder.path();
    update();
    return true;
}

bool ResourceFolderModel::stopWatching()
{
    if (!m_watch.stop())
        return false;
    qDebug() << "Stopped watching" << m_folder.path();
    return true;
}

bool ResourceFolderModel::update()
{
    if (m_updateTask) {
        m_isUpdateDue = true;
        return false;
    }
    // Cleared before the scan starts, so that a change reported while it runs sets the flag again
    // and leads to another scan.
    m_isUpdateDue = m_isScanOutdated = false;
    const ResourceFolderLoadTask::Folder folder{m_folder.path(), indexDir().path(),
                                                std::exchange(m_isFirstUpdate, false), m_isIndexed};
    const auto scan = makeShared<ResourceFolderLoadTask>(folder, m_kind.make);
    m_updateTask = scan;
    if (Task* before = createPreUpdateTask()) {
        const auto sequence = makeShared<SequentialTask>("ResourceFolderModel::update");
        sequence->addTask(Task::Ptr(before));
        sequence->addTask(scan);
        m_updateTask = sequence;
    }
    // Captures a raw pointer, as a shared one in a connection of the scan itself would make the
    // scan keep itself alive.
    connect(m_updateTask.get(), &Task::succeeded, this, [this, scan = scan.get()] {
        // After restartUpdate() during a scan, update() has marked another one as due and returned
        // false, which made this one outdated. Its result is dropped here, and the handler below
        // starts the next scan.
        if (!m_isScanOutdated)
            applyScan(std::move(scan->result()));
    });
    connect(m_updateTask.get(), &Task::finished, this, [this] {
        // Must come before updateIfDue(), as update() would otherwise take this task for a running
        // scan and just mark another one as due.
        m_updateTask.reset();
        if (!updateIfDue())
            emit updateFinished();
    });
    m_updateTask->start();
    return true;
}

/// Does nothing during an update of the instance: its new files are hard links until then, and would get a warning.
bool ResourceFolderModel::updateIfDue()
{
    // While this holds, m_isUpdateDue is kept, so the scan is postponed and not lost. Without an
    // instance, nothing postpones it.
    const bool isBeingUpdated = m_instance && m_instance->isBeingUpdated();
    return m_isUpdateDue && !isBeingUpdated && update();
}

void ResourceFolderModel::applyScan(ResourceMap found)
{
    QStringList folders; // files may still arrive in them
    for (const auto& [id, resource] : found) {
        if (resource->type() == ResourceType::FOLDER)
            folders.append(resource->fileInfo().absoluteFilePath());
    }
    m_watch.watchSubfolders(folders);

    // Replacing or removing resources can stop the last reading tasks, whose disconnected signals
    // no longer reach onParseEnded(). In that case parseFinished is emitted at the end of this
    // method.
    const bool wasReading = hasPendingParseTasks();
    // Removing a row shifts those after it. If rows 1 and 3 are gone, the list is 3, 1, and
    // removing row 3 first leaves row 1 in place.
    QList<int> gone; // in descending order
    for (int row = 0; row < size(); ++row) {
        const auto it = found.find(at(row).internalId());
        if (it == found.end()) {
            gone.prepend(row);
            continue;
        }
        if (!refreshIfUnchanged(row, *it->second))
            replaceResource(row, std::move(it->second));
        // What remains in the map after the loop are the resources that have no row yet.
        found.erase(it);
    }
    for (const int row : std::as_const(gone))
        removeResource(row);
    addResources(std::move(found));
    onResourcesChanged();
    if (wasReading && !hasPendingParseTasks())
        emit parseFinished();
}

/// Returns false if the file has changed. Otherwise updates the metadata and the issues.
bool ResourceFolderModel::refreshIfUnchanged(int row, const Resource& found)
{
    Resource& resource = at(row);
    const auto isMissing = [](const Resource& it) { return it.status() == ResourceStatus::NOT_INSTALLED; };
    if (found.modifiedTime() != resource.modifiedTime() || found.sizeValue() != resource.sizeValue() ||
        found.type() != resource.type() || isMissing(found) != isMissing(resource))
        return false;
    const bool hasNewRecord = m_isIndexed && adoptMetadata(resource, found);
    const bool hadIssues = !resource.issues().isEmpty();
    resource.updateIssues(m_instance);
    // The two sides are equal when issues have appeared or vanished: with issues before and none
    // now, both are true. With issues before and after, they are true and false, and the row is
    // not redrawn for that.
    if (hasNewRecord || hadIssues == resource.issues().isEmpty())
        emitRowChanged(row);
    startReadingDetails(resource); // does nothing if they are known
    return true;
}

void ResourceFolderModel::replaceResource(int row, std::unique_ptr<Resource> resource)
{
    // The running task reads the old file. Its ticket would also no longer match a resource in the
    // list once the row is replaced.
    stopReading(at(row));
    m_resources[row] = ResourcePtr(resource.release());
    at(row).updateIssues(m_instance);
    startReadingDetails(at(row));
    emitRowChanged(row);
}

void ResourceFolderModel::removeResource(int row)
{
    stopReading(at(row));
    beginRemoveRows({}, row, row);
    m_resources.removeAt(row);
    endRemoveRows();
}

void ResourceFolderModel::addResources(ResourceMap added)
{
    // An empty range must not be announced: with 5 rows and none added, it would run from 5 to 4.
    // With two added, it runs from 5 to 6.
    if (added.empty())
        return;
    const int first = size();
    beginInsertRows({}, first, first + int(added.size()) - 1);
    for (auto& [id, resource] : added) {
        resource->updateIssues(m_instance);
        m_resources.append(ResourcePtr(resource.release()));
    }
    endInsertRows();
    // Reading starts after endInsertRows(), so that a task that ends at once cannot change or
    // remove rows in the middle of the insertion.
    for (int row = first; row < size(); ++row)
        startReadingDetails(at(row));
}

void ResourceFolderModel::startReadingDetails(Resource& resource)
{
    const bool isThere = resource.type() != ResourceType::UNKNOWN;
    if (!m_kind.createParseTask || !isThere || resource.isResolving() || resource.isResolved())
        return;
    const shared_qobject_ptr<ParseTask> task(m_kind.createParseTask(resource));
    // The ticket links the task to its resource, as the row can shift while the file is being
    // read.
    const int ticket = m_nextTicket++;
    resource.setResolving(true, ticket);
    // The ticket is set and the task stored before the start, since onParseEnded() looks up both.
    m_parseTasks.insert(ticket, task);
    connect(task.get(), &Task::finished, this, [this, ticket] { onParseEnded(ticket); });
    task->start();
}

void ResourceFolderModel::stopReading(Resource& resource)
{
    if (!resource.isResolving())
        return;
    if (const auto task = m_parseTasks.take(resource.resolutionTicket())) {
        // Without this, the aborted task could reach onParseEnded(), which removes the row of a
        // resource whose reading did not succeed.
        task->disconnect(this);
        task->abort();
    }
    resource.setResolving(false, 0);
}

void ResourceFolderModel::onParseEnded(int ticket)
{
    // Taken out first, so that hasPendingParseTasks() is already false for the receivers of
    // parseFinished when this was the last task. The local pointer keeps the task alive until the
    // method ends.
    const auto task = m_parseTasks.take(ticket);
    // Finds a row, as replaceResource() and removeResource() disconnect the task of a resource
    // through stopReading() before it leaves the list.
    const auto found = std::ranges::find_if(
        m_resources, [ticket](const auto& it) { return it->isResolving() && it->resolutionTicket() == ticket; });
    const int row = int(found - m_resources.begin());
    // If the file was only missing for a moment, the next scan adds it again.
    const bool isRead = task->wasSuccessful() && task->result()->type() != ResourceType::UNKNOWN;
    if (isRead) {
        at(row).setFile(task->result()->fileInfo()); // the file may have changed since the scan
        task->applyTo(at(row));
        at(row).setResolved();
        emitRowChanged(row);
    } else {
        // The resource still counts as being read, so stopReading() runs once more, but finds no
        // task for the ticket and just clears the state.
        removeResource(row);
    }
    // When 100 files are read successfully in one go, this is called once, after the last. A
    // removed row is reported immediately, as the list itself has changed.
    if (m_parseTasks.isEmpty() || !isRead)
        onResourcesChanged();
    emit parseFinished();
}
