// SPDX-License-Identifier: GPL-3.0-or-later
// The functions of `InstanceList` that add new and updated instances.
#include "instances/InstanceList.h"

#include "core/FileSystem.h"
#include "core/INISettingsObject.h"
#include "core/StagingLock.h"
#include "instances/InstanceStaging.h"
#include "instances/InstanceTask.h"
#include "instances/InstanceUpdate.h"
#include "instances/NullInstance.h"

#include <algorithm>

namespace {

/// Merges the settings of an updated instance: the player's, with the name and modpack of the new version. Writes them
/// to the staged file, so that they are replaced together with all other files, and a failed attempt can be repeated.
bool mergeIntoStagedSettings(const QString& staged, const QString& existing)
{
    INIFile settings;
    if (!settings.loadFile(existing)) // missing or damaged
        return FS::backUpDamagedFile(existing);
    INIFile next;
    next.loadFile(staged);
    for (const QString& id : BaseInstance::managedPackSettings + QStringList("name")) {
        if (next.contains(id))
            settings.set(id, next[id]);
        else
            settings.remove(id);
    }
    const QString dataPacks = "GlobalDataPacksEnabled"; // the new version may be the first one with data packs
    if (!settings.contains(dataPacks) && next.contains(dataPacks))
        settings.set(dataPacks, next[dataPacks]);
    return settings.saveFile(staged);
}

} // namespace

QString InstanceList::stagingArea() const
{
    return FS::PathCombine(m_folder, ".tmp");
}

void InstanceList::tidyStagingArea() const
{
    const QDir area(stagingArea());
    if (QFileInfo(area.path()).isSymLink()) // links that came with the folder may lead anywhere
        return;
    constexpr auto folders = QDir::Dirs | QDir::Hidden | QDir::NoDotAndDotDot | QDir::NoSymLinks;
    for (const QFileInfo& folder : area.entryInfoList(folders)) {
        const StagingLock lock(folder.filePath());
        if (!lock.isHeldElsewhere() && InstanceUpdate::cleanUpOrRestore(folder.filePath()))
            FS::deleteInBackground(folder.filePath());
    }
}

std::unique_ptr<Task> InstanceList::wrapInstanceTask(std::unique_ptr<InstanceTask> task)
{
    return std::make_unique<InstanceStaging>(this, std::move(task), m_globalSettings);
}

QString InstanceList::getStagedInstancePath()
{
    const QString path = unusedStagingPath();
    return !path.isEmpty() && QDir().mkdir(path) ? path : QString();
}

/// An unused path for a staging folder. Empty when there is no staging area.
QString InstanceList::unusedStagingPath() const
{
    if (!QFileInfo::exists(m_folder) || !FS::ensureFolderPathExists(stagingArea()))
        return {};
    for (int attempt = 0; attempt < 256; ++attempt) {
        const QString path = FS::PathCombine(stagingArea(), QUuid::createUuid().toString(QUuid::Id128).left(6));
        if (!QFileInfo::exists(path))
            return path;
    }
    return {};
}

QString InstanceList::saveExistingInstance(const QString& stagingFolder, const InstanceTask& task)
{
    const QString folder = folderToUpdate(stagingFolder, task);
    BaseInstance* const existing = getInstanceById(task.existingInstanceId());
    if (existing && !folder.isEmpty())
        existing->saveNow(); // pending changes belong to the old version
    return folder;
}

/// The folder of the instance to update. Empty when it is missing, or the player has changed the instances folder.
QString InstanceList::folderToUpdate(const QString& stagingFolder, const InstanceTask& task) const
{
    const QString folder = QDir::cleanPath(stagingFolder + "/../../" + task.existingInstanceId());
    // Without an id, `folder` is the instances folder itself, which `isInside` rejects.
    return FS::isInside(m_folder, folder) && QFileInfo::exists(folder) ? folder : QString();
}

bool InstanceList::commitStagedInstance(const QString& stagingFolder, const InstanceName& name, QString group,
                                        const InstanceTask& task)
{
    const bool overrides = task.overridesExisting();
    const QString id = overrides ? task.existingInstanceId() : FS::DirNameFromString(name.modifiedName(), m_folder);
    const bool hasPlace =
        overrides ? !folderToUpdate(stagingFolder, task).isEmpty() : !id.isEmpty() && QFileInfo::exists(m_folder);
    if (!hasPlace) {
        qWarning() << "There is no folder for the instance" << name.name();
        return false;
    }

    if (!(overrides ? finishUpdate(stagingFolder, id) : moveFromStaging(stagingFolder, id, group)))
        return false;
    m_discoveredIds.insert(id);
    emit instancesChanged();
    emit instanceCommitted(id);
    if (!task.keepsSelection())
        emit instanceSelectRequest(id);
    saveGroupList();
    return true;
}

bool InstanceList::moveFromStaging(const QString& stagingFolder, const QString& id, const QString& group)
{
    const QString destination = FS::PathCombine(m_folder, id);
    if (!FS::move(stagingFolder, destination)) {
        qWarning() << "Failed to move" << stagingFolder << "to" << destination;
        return false;
    }
    m_groups.load(); // otherwise the reload would read the file, and lose this group
    m_groups.setGroup(id, group);
    return true;
}

bool InstanceList::finishUpdate(const QString& stagingFolder, const QString& id)
{
    const QString destination = FS::PathCombine(m_folder, id);
    const QString config = FS::PathCombine(stagingFolder, "instance.cfg");
    NullInstance next(m_globalSettings, std::make_unique<INISettingsObject>(config), stagingFolder);
    if (!mergeIntoStagedSettings(config, FS::PathCombine(destination, "instance.cfg")) ||
        !InstanceUpdate::finish(stagingFolder, destination)) {
        qWarning() << "Failed to override" << stagingFolder << "to" << destination;
        return false;
    }
    if (BaseInstance* const existing = getInstanceById(id)) {
        existing->reloadSettings();
        existing->copyManagedPack(next);
        existing->setName(next.name());
        // Copies with links share the files with their original and with each other.
        const QStringList changed = existing->getLinkedInstances() + QStringList(id);
        for (const auto& instance : m_instances) {
            const QStringList used = instance->getLinkedInstances() + QStringList(instance->id());
            if (std::ranges::any_of(used, [&](const QString& other) { return changed.contains(other); }))
                instance->reloadComponents();
        }
    }
    return true;
}
