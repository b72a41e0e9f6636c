// SPDX-License-Identifier: GPL-3.0-or-later
// The functions of `ResourceFolderModel` that change files.
#include "core/DisabledName.h"
#include "core/DroppedFiles.h"
#include "core/FileCopy.h"
#include "core/FileSystem.h"
#include "core/FileTree.h"
#include "instances/BaseInstance.h"
#include "instances/InstanceQuestions.h"
#include "modplatform/ResourceRecords.h"
#include "resources/ResourceFolderModel.h"
#include "resources/SameResource.h"

namespace {

/// Copies a folder. Leaves nothing behind on errors.
bool copyFolder(const QString& source, const QString& target, const IsAborted& isAborted)
{
    // The copy is built under a temporary name in the target's folder and then renamed, so the
    // target name only appears once the whole tree is there. `QFile::rename` fails when the target
    // exists, so nothing is overwritten.
    const QString temporaryPath = FS::PathCombine(QFileInfo(target).path(), FS::temporaryCopyName());
    if (FS::copy(source, temporaryPath).setAbort(isAborted)() && QFile::rename(temporaryPath, target))
        return true;
    FS::deletePath(temporaryPath);
    return false;
}

/// Copies a file over one of the same name. Deletes a disabled file of that name if it is the same resource, and the
/// metadata if it belongs to neither file. Deleted files go to the trash, unless the new one has the same content.
std::error_code copyReplacingExisting(const QString& source, const QString& target, const ResourceRecords& records,
                                      const IsAborted& isAborted)
{
    const PSaveFile placeholder(target); // otherwise a folder scan would give the disabled file another name
    const QString temporaryPath = FS::PathCombine(QFileInfo(target).path(), FS::temporaryCopyName());
    std::error_code error = FS::copyFile(source, temporaryPath, {.isAborted = isAborted});
    if (error)
        return error;
    QString trashed;
    // With identical content the old file stays in place and is simply replaced by the rename
    // below. Otherwise it goes to the trash first, and `trashed` receives what is needed to bring
    // it back.
    if (QFileInfo(target).isFile() && !FS::haveSameContent(target, temporaryPath))
        FS::trash(target, &trashed);
    // `std::filesystem::rename` replaces an existing file, which `QFile::rename` would refuse to
    // do.
    std::filesystem::rename(FS::toFilesystemPath(temporaryPath), FS::toFilesystemPath(target), error);
    if (error) {
        FS::deletePath(temporaryPath);
        // The name is free again after the failed rename, so the old file can return to it.
        if (!trashed.isEmpty())
            FS::restoreFromTrash(trashed, target);
        return error;
    }
    const QString twin = toggledName(target);
    // The target already holds the new content here, so the twin is compared with the new file.
    // When an enabled file is installed, the twin is the disabled one. When a disabled file is
    // installed, the twin would be the enabled one, which is left alone. The twin is deleted
    // directly if its content is identical, or if moving it to the trash fails.
    if (!isDisabledName(target) && QFileInfo(twin).isFile() && hasSameContentOrMods(twin, target) &&
        (FS::haveSameContent(target, twin) || !FS::trash(twin)))
        FS::deletePath(twin);
    const QString name = QFileInfo(target).fileName();
    const ResourceRecords::Record record = records.find(name);
    // The record stays if its hash matches the new file or a twin that is still there. Otherwise
    // it would describe a file that this copy has replaced.
    if (record.isValid() && !ResourceRecords::hasRecordedHash(record, target) &&
        !ResourceRecords::hasRecordedHash(record, twin))
        records.remove(name);
    return {};
}

} // namespace

std::unique_ptr<WorkerTask<QStringList>> ResourceFolderModel::createInstallTask(const QStringList& paths)
{
    // Captures plain strings instead of `this`, so the work does not use the model while it runs.
    // The model only hears of the result through `finished`, which starts a new scan.
    const auto install = [paths, folder = m_folder.path(), index = indexDir().path()](const IsAborted& isAborted) {
        QDir().mkdir(folder); // no parent folders: when they are missing, the instance was deleted
        QStringList failed;
        for (const QString& path : paths) {
            // Once aborted, the remaining paths are listed as failed without being copied. With
            // three paths and an abort right after the first, the result holds the second and
            // third.
            if (isAborted() || !copyIntoFolder(path, folder, ResourceRecords(index), isAborted))
                failed.append(path);
        }
        return failed;
    };
    auto task = std::make_unique<WorkerTask<QStringList>>(install);
    task->setStatus(tr("Copying files..."));
    task->setProgress(0, 0); // the total is unknown
    connect(task.get(), &Task::finished, this, &ResourceFolderModel::update);
    return task;
}

bool ResourceFolderModel::copyIntoFolder(const QString& path, const QString& folder, const ResourceRecords& records,
                                         const IsAborted& isAborted)
{
    const QFileInfo source(FS::NormalizePath(path));
    if (!source.exists() || !source.isReadable()) {
        qWarning() << "Caught attempt to install non-existing file or file-like object:" << path;
        return false;
    }
    qDebug() << "Installing:" << source.absoluteFilePath();
    const Resource resource(source);
    if (!resource.valid()) {
        qWarning() << source.filePath() << "is not a valid resource. Ignoring it.";
        return false;
    }
    const QFileInfo target(FS::PathCombine(folder, source.fileName()));
    // Canonical paths have their symbolic links resolved, so this also notices a source that leads
    // to the target through a link.
    if (target.exists() && target.canonicalFilePath() == source.canonicalFilePath()) {
        qWarning() << "Overwriting the mod (" << source.filePath() << ") with itself makes no sense...";
        return false;
    }

    // A folder never replaces an existing target, while a file does so through
    // `copyReplacingExisting`.
    if (resource.type() == ResourceType::FOLDER) {
        if (target.exists()) {
            qDebug() << "Ignoring folder '" << source.filePath() << "', it would merge with" << target.filePath();
            return false;
        }
        if (!copyFolder(source.absoluteFilePath(), target.filePath(), isAborted)) {
            qWarning() << "Copy of folder from" << source.filePath() << "to" << target.filePath()
                       << "has (potentially partially) failed.";
            return false;
        }
    } else if (const auto error = copyReplacingExisting(source.filePath(), target.filePath(), records, isAborted)) {
        qCritical() << "Copy from" << source.filePath() << "to" << target.filePath()
                    << "has failed:" << error.message().c_str();
        return false;
    }
    return true;
}

bool ResourceFolderModel::deleteResources(const QModelIndexList& indexes)
{
    bool areDeleted = true;
    // `destroy` stands left of `&&`, so a failure does not keep the remaining resources from being
    // deleted. The folder is scanned again in either case.
    for (Resource* resource : selectedResources(indexes))
        areDeleted = resource->destroy(indexDir()) && areDeleted;
    restartUpdate();
    return areDeleted;
}

void ResourceFolderModel::deleteMetadata(const QModelIndexList& indexes)
{
    for (Resource* resource : selectedResources(indexes)) {
        resource->destroyMetadata(indexDir());
        onMetadataChanged(*resource);
    }
    restartUpdate();
}

void ResourceFolderModel::onMetadataChanged(Resource& resource)
{
    resource.updateIssues(m_instance);
    // A resource that is no longer in the list has no row to repaint.
    if (const QModelIndex index = indexOf(resource.internalId()); index.isValid())
        emitRowChanged(index.row());
    if (m_updateTask) // the running scan may have read the old metadata
        restartUpdate();
}

bool ResourceFolderModel::setResourceEnabled(const QModelIndexList& indexes, EnableAction action)
{
    // Rows can change while the question is open, so the selection is turned into ids first. An
    // empty selection counts as done, and a refused question returns false without changing a
    // file.
    const QStringList ids = idsOf(indexes);
    return ids.isEmpty() || (confirmToggle() && enableResources(ids, action));
}

bool ResourceFolderModel::confirmToggle()
{
    if (!m_instance || !m_instance->isRunning())
        return true;
    // The pointer becomes null if the list is deleted while the question is open. The result is
    // then false, which keeps `setResourceEnabled` from calling `enableResources` on a deleted
    // object.
    const QPointer<ResourceFolderModel> list = this;
    return InstanceQuestions::current().askIfShouldToggleWhileRunning() && list;
}

bool ResourceFolderModel::enableResources(const QStringList& ids, EnableAction action)
{
    bool areAllDone = true;
    QStringList failed;
    for (const QString& id : ids) {
        // The row is looked up again for each id. A resource that has vanished is skipped and does
        // not count as a failure.
        const QModelIndex index = indexOf(id);
        if (!index.isValid())
            continue;
        Resource& resource = at(index.row());
        if (!resource.enable(action)) {
            areAllDone = false;
            const QString path = resource.fileInfo().absoluteFilePath();
            // `ENABLE` on an enabled resource, for example, makes the result false but is not
            // reported in `toggleFailed`, as the file is already in the wanted state. `TOGGLE` has
            // no such state, so its failures are reported whenever the file still exists.
            const bool wasAlreadySet =
                action != EnableAction::TOGGLE && resource.enabled() == (action == EnableAction::ENABLE);
            if (!wasAlreadySet && QFileInfo::exists(path))
                failed.append(path);
            continue;
        }
        // The file has a new name if another disabled file had that name already. Its metadata needs the new name, too.
        if (const auto record = resource.metadata(); record && record->filename != resource.enabledFileName()) {
            // Only the copy gets the new name, so `record` still has the old one to pass to
            // `write`.
            ResourceRecords::Record own = *record;
            own.filename = resource.enabledFileName();
            ResourceRecords(indexDir()).write(own, record->filename);
            resource.setMetadata(own);
        }
        // A scan of the folder or a task that reads the file may have seen the old name.
        if (m_updateTask)
            m_isScanOutdated = m_isUpdateDue = true;
        stopReading(resource);
        startReadingDetails(resource);
        emitRowChanged(index.row());
    }
    // Emitted once after the loop, so that receivers get all failed paths together and cannot
    // change the list during the iteration.
    if (!failed.isEmpty())
        emit toggleFailed(failed);
    return areAllDone;
}

bool ResourceFolderModel::dropMimeData(const QMimeData* data, Qt::DropAction action, int, int, const QModelIndex&)
{
    // The drop position is ignored. Accepted files are only announced with `filesDropped`, and
    // nothing is installed here.
    return takeDroppedFiles(data, action, supportedDropActions(),
                            [this](const QStringList& files) { emit filesDropped(files); });
}
