// SPDX-License-Identifier: GPL-3.0-or-later
// The functions of `InstanceList` that trash, restore and delete instances, each with its shortcuts.
#include "instances/InstanceList.h"

#include "core/FileSystem.h"
#include "core/Shortcut.h"

#include <QDir>

namespace {

// The stream comes by value, so each caller picks the level with qDebug() or qWarning(). The line
// is written once the last copy of the stream is destroyed.
void logShortcut(QDebug log, const char* subject, const ShortcutData& shortcut, const QString& id, const char* outcome)
{
    log << subject << shortcut.name << "at path" << shortcut.filePath << "for instance" << id << outcome;
}

/// Leaves out files that are no shortcuts, as the settings may come from others and contain any path.
QList<ShortcutData> removableShortcuts(const BaseInstance& instance)
{
    // `auto` makes a local copy, so removeIf shortens only this list and not the one the instance
    // holds.
    auto shortcuts = instance.shortcuts();
    shortcuts.removeIf([&](const ShortcutData& shortcut) {
        if (FS::isShortcut(shortcut.filePath))
            return false;
        logShortcut(qWarning(), "Shortcut", shortcut, instance.id(), "is none and stays.");
        return true;
    });
    return shortcuts;
}

// Fails without a message, as the callers word their own warnings.
bool deleteShortcut(const ShortcutData& shortcut, const QString& id)
{
    if (!FS::deletePath(shortcut.filePath))
        return false;
    logShortcut(qDebug(), "Shortcut", shortcut, id, "has been deleted by the launcher.");
    return true;
}

/// Renames the folder before deleting it: if that fails, the instance is still complete. A later start deletes what is
/// left in the staging area. Works on a full disk.
bool deleteInstanceFolder(const QString& path, const QString& stagingPath)
{
    // Without a staging path there is nowhere to move the folder, so it stops before touching the
    // permissions or the folder.
    if (stagingPath.isEmpty())
        return false;
    // For a link, setPermissions would change the folder it points to, which may lie outside the
    // instances folder. The write permission is added to the existing ones, so the others stay.
    const QFileInfo folder(path);
    if (!folder.isSymLink()) // a write-protected folder cannot be moved
        QFile::setPermissions(path, folder.permissions() | QFile::WriteOwner);
    if (!QDir().rename(path, stagingPath))
        return false;
    // From here the instance counts as deleted. The result doesn't wait for the background work,
    // nor report how it ended.
    FS::deleteInBackground(stagingPath);
    return true;
}

} // namespace

bool InstanceList::trashInstance(const QString& id)
{
    BaseInstance* instance = getInstanceById(id);
    if (!instance) {
        qWarning() << "Cannot trash instance" << id << ". No such instance is present (deleted externally?).";
        return false;
    }

    // The group must be read here, before setInstanceGroup clears it below, or undoing could not
    // bring it back. The two empty fields, the trash path and the shortcuts, are filled in as
    // those steps succeed.
    TrashRecord record{instance->id(), instance->instanceRoot(), {}, getInstanceGroup(id), {}};
    qDebug() << "Will trash instance" << record.id;
    setInstanceGroup(record.id, {}); // notifies the views: those sorted by group would remove a wrong row
    instance->saveNow();             // the player may restore it
    if (!FS::trash(record.rootPath, &record.trashPath)) {
        qWarning() << "Trash of instance" << record.id << "has not been completely successful...";
        return false;
    }
    qDebug() << "Instance" << record.id << "has been trashed by the launcher.";

    // Shortcuts follow only after the folder is in the trash, so a failure above leaves them all
    // in place. Problems with a shortcut are only logged and don't change the result.
    for (const ShortcutData& shortcut : removableShortcuts(*instance)) {
        QString trashPath;
        if (FS::trash(shortcut.filePath, &trashPath)) {
            logShortcut(qDebug(), "Shortcut", shortcut, record.id, "has been trashed by the launcher.");
            // Only trashed shortcuts enter the record. One that had to be deleted instead has no
            // trash path, so undoing cannot restore it.
            record.shortcuts.append({shortcut, trashPath});
            continue;
        }
        logShortcut(qWarning(), "Trash of shortcut", shortcut, record.id,
                    "has not been successful, trying to delete it instead...");
        if (!deleteShortcut(shortcut, record.id))
            logShortcut(qWarning(), "Deletion of shortcut", shortcut, record.id,
                        "has not been successful, given up...");
    }
    // The record is stored only now, so the history holds no instance whose folder failed to reach
    // the trash.
    m_trashHistory.push_back(std::move(record));
    return true;
}

// Takes back the latest trashing first. An empty history counts as success, while a shortcut that
// could not be restored gives false even though the instance itself is back.
bool InstanceList::undoTrashInstance()
{
    if (m_trashHistory.empty()) {
        qWarning() << "Nothing to recover from trash.";
        return true;
    }

    // The record leaves the history before anything is restored, so each call uses up one record,
    // whatever the outcome.
    TrashRecord record = std::move(m_trashHistory.back());
    m_trashHistory.pop_back();
    // The loop below may change the root path, but the shortcuts still refer to the old one.
    const QString formerPath = record.rootPath;
    // Finds a free name if the old one has been taken meanwhile: with "Pack" and "Pack1" present,
    // the instance returns as "Pack11". Both strings grow together, so that the id still matches
    // the folder name.
    while (QFileInfo::exists(record.rootPath)) {
        record.id += '1';
        record.rootPath += '1';
    }
    if (!FS::restoreFromTrash(record.trashPath, record.rootPath)) {
        qWarning() << "Moving" << record.trashPath << "back to" << record.rootPath << "failed!";
        return false;
    }
    qDebug() << "Moving" << record.trashPath << "back to" << record.rootPath;
    const bool restoredAll = restoreShortcuts(record, formerPath);

    if (QFileInfo(record.rootPath).path() == m_folder) { // otherwise the player has changed the instances folder
        m_groups.setGroup(record.id, record.group);
        m_discoveredIds.insert(record.id);
        // The group is set and saved before the signal, so receivers already find it.
        saveGroupList();
        emit instancesChanged();
    }
    return restoredAll;
}

// Goes through all shortcuts even after a failure. One that fails makes the result false, but the
// others are still restored.
bool InstanceList::restoreShortcuts(const TrashRecord& record, const QString& formerRootPath)
{
    bool restoredAll = true;
    for (const auto& [shortcut, trashPath] : record.shortcuts) {
        if (QDir(shortcut.filePath).exists()) {
            qWarning() << "Shortcut" << trashPath << "original directory" << shortcut.filePath << "already exists!";
            restoredAll = false;
        } else if (!FS::restoreFromTrash(trashPath, shortcut.filePath)) {
            qWarning() << "Moving shortcut from" << trashPath << "back to" << shortcut.filePath << "failed!";
            restoredAll = false;
        } else {
            qDebug() << "Moving shortcut from" << trashPath << "back to" << shortcut.filePath;
            // Gets both roots, as the instance may have returned under another name, such as
            // "Pack1" instead of "Pack".
            FS::updateShortcutIconPath(shortcut.filePath, formerRootPath, record.rootPath);
        }
    }
    return restoredAll;
}

// Unlike trashInstance, this leaves no record, so undoTrashInstance cannot bring the instance
// back.
bool InstanceList::deleteInstance(const QString& id)
{
    const BaseInstance* instance = getInstanceById(id);
    if (!instance) {
        qWarning() << "Cannot delete instance" << id << ". No such instance is present (deleted externally?).";
        return false;
    }

    const QString folderName = instance->id();
    qDebug() << "Will delete instance" << folderName;
    // The folder goes first: if it cannot be moved away, the group and the shortcuts are still
    // untouched.
    if (!deleteInstanceFolder(instance->instanceRoot(), unusedStagingPath())) {
        qWarning() << "Deletion of instance" << folderName << "has not been completely successful...";
        return false;
    }
    setInstanceGroup(folderName, {});
    qDebug() << "Instance" << folderName << "has been deleted by the launcher.";

    for (const ShortcutData& shortcut : removableShortcuts(*instance)) {
        // A shortcut that stays behind is only logged, as the instance is already gone.
        if (!deleteShortcut(shortcut, folderName))
            logShortcut(qWarning(), "Deletion of shortcut", shortcut, folderName, "has not been successful...");
    }
    return true;
}
