// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/FolderWatch.h"
#include "instances/BaseInstance.h"
#include "instances/InstanceGroups.h"

#include <QAbstractListModel>
#include <QFileInfo>
#include <QHash>
#include <QTimer>

#include <functional>
#include <vector>

class InstanceName;
class InstanceTask;
class Setting;

/// The list of all instances: one for each folder with an "instance.cfg" in the instances folder. The list watches that
/// folder, so a trashed or deleted instance stays listed until the watch reports the change.
///
/// All functions accept the id or the uuid of an instance.
class InstanceList : public QAbstractListModel
{
    Q_OBJECT

public:
    enum AdditionalRoles {
        InstanceGroupRole = Qt::UserRole,
        InstancePointerRole = 0x34B1CB48, ///< a `void*`
        InstanceIdRole = 0x34B1CB49
    };

    using InstanceFactory = std::function<std::unique_ptr<BaseInstance>(
        SettingsObject* globalSettings, std::unique_ptr<SettingsObject> settings, const QString& rootDir)>;

    /// Call `loadList` to load the instances. Without `makeGameInstance`, each one is a `NullInstance`.
    InstanceList(SettingsObject* globalSettings, const QString& instancesFolder, QObject* parent = nullptr,
                 InstanceFactory makeGameInstance = {});
    ~InstanceList() override;

    /// Whether this value of the setting "InstanceType" means a game. Other versions of the launcher have other types.
    static bool isGame(const QString& type) { return type.isEmpty() || type == "OneSix"; }

    QString folder() const { return m_folder; }
    /// Updates the list from the folder. Does not reload instances that are already listed.
    int loadList();
    /// Saves all instances before they are deleted. Their games keep running.
    void saveNow();

    int count() const { return int(m_instances.size()); }
    BaseInstance* at(int row) const { return m_instances[row].get(); }
    /// Returns null for an unknown instance.
    BaseInstance* getInstanceById(const QString& id) const;
    /// Returns an instance of a modpack, or null. Prefers the one that was played last, then the original of a copy.
    /// `type` is the kind of pack; empty for any.
    BaseInstance* getInstanceByManagedName(const QString& managedName, const QString& type = {}) const;
    QModelIndex getInstanceIndexById(const QString& id) const;
    /// The ids of the instances that link to files of this one.
    QStringList getLinkedInstancesById(const QString& id) const;
    /// In seconds.
    int getTotalPlayTime() const;

    /// Moves the instance and its shortcuts to the trash of the system.
    bool trashInstance(const QString& id);
    bool trashedSomething() const { return !m_trashHistory.empty(); }
    /// Restores the last trashed instance, under a new id if the old one is taken.
    bool undoTrashInstance();
    /// Deletes an instance and its shortcuts. If that fails, the instance stays complete.
    bool deleteInstance(const QString& id);

    QString getInstanceGroup(const QString& id) const;
    void setInstanceGroup(const QString& id, const QString& group);
    QStringList getGroups() const { return m_groups.names(); }
    void deleteGroup(const QString& name);
    void renameGroup(const QString& from, const QString& to);
    bool isGroupCollapsed(const QString& name) const { return m_groups.isCollapsed(name); }
    void loadGroupList();
    void saveGroupList();

    /// Returns a task that runs `task` in a staging folder, and then puts the instance into the list.
    std::unique_ptr<Task> wrapInstanceTask(std::unique_ptr<InstanceTask> task);
    /// Creates a staging folder. Returns an empty path on errors.
    QString getStagedInstancePath();
    /// Whether the staging folder is in the current instances folder, which players can change at any time.
    bool isStagedHere(const QString& stagingFolder) const { return QFileInfo(stagingFolder).path() == stagingArea(); }
    /// Saves the instance that is to be updated, and returns its folder, or an empty path when that is missing. Called
    /// before `InstanceUpdate::place`.
    QString saveExistingInstance(const QString& stagingFolder, const InstanceTask& task);
    /// Puts a new instance into the list, or finishes an update whose files are in place.
    bool commitStagedInstance(const QString& stagingFolder, const InstanceName& name, QString group,
                              const InstanceTask& task);

    /// Delays reloads until `resumeWatch`.
    void suspendWatch() { --m_watchLevel; }
    void resumeWatch();

    QModelIndex index(int row, int column = 0, const QModelIndex& parent = {}) const override;
    int rowCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role = Qt::DisplayRole) const override;
    bool setData(const QModelIndex& index, const QVariant& value, int role = Qt::EditRole) override;
    QStringList mimeTypes() const override;
    QMimeData* mimeData(const QModelIndexList& indexes) const override;
    bool canDropMimeData(const QMimeData* data, Qt::DropAction action, int row, int column,
                         const QModelIndex& parent) const override;
    bool dropMimeData(const QMimeData* data, Qt::DropAction action, int row, int column,
                      const QModelIndex& parent) override;
    Qt::DropActions supportedDropActions() const override { return Qt::MoveAction; }
    Qt::DropActions supportedDragActions() const override { return Qt::MoveAction; }
    Qt::ItemFlags flags(const QModelIndex& index) const override;

signals:
    /// Emitted when the folder or the instances in it have changed. The list then reloads itself.
    void instancesChanged();
    /// Emitted when a task has created or updated the instance.
    void instanceCommitted(QString id);
    /// Asks the views to select a new or updated instance. Not emitted for tasks in the background.
    void instanceSelectRequest(QString id);

public slots:
    /// Follows the setting "InstanceDir". Returns false and keeps the old folder when the new one cannot be used.
    bool on_InstFolderChanged(const Setting& setting, QVariant value);
    void on_GroupStateChanged(const QString& group, bool collapsed);

private slots:
    void propertiesChanged(BaseInstance* instance);
    void providerUpdated();

private:
    struct TrashedShortcut
    {
        ShortcutData shortcut;
        QString trashPath;
    };
    struct TrashRecord
    {
        QString id;
        QString rootPath;
        QString trashPath;
        QString group;
        QList<TrashedShortcut> shortcuts;
    };

    void resetFolderState();
    /// Whether the instances folder exists, and was not replaced since the last reload.
    bool isFolderStillPresent() const;
    void syncWithFolder();
    void ignoreOwnWrites();
    QStringList findInstances();
    QStringList discoverInstances();
    bool hasUnknownChanges();
    std::unique_ptr<BaseInstance> loadInstance(const QString& id);
    void assignUuidsToCopies(const std::vector<std::unique_ptr<BaseInstance>>& newInstances);
    bool isOriginal(const BaseInstance& instance, const BaseInstance& other) const;
    void appendInstances(std::vector<std::unique_ptr<BaseInstance>> instances);
    void removeFromList(QList<int> rows);
    int rowOf(const BaseInstance* instance) const;
    bool isListed(const QModelIndex& index) const;

    QString stagingArea() const;
    QString unusedStagingPath() const;
    QString folderToUpdate(const QString& stagingFolder, const InstanceTask& task) const;
    bool moveFromStaging(const QString& stagingFolder, const QString& id, const QString& group);
    bool finishUpdate(const QString& stagingFolder, const QString& id);
    /// Deletes staging folders of killed launchers, after finishing or undoing their updates.
    void tidyStagingArea() const;

    static bool restoreShortcuts(const TrashRecord& record, const QString& formerRootPath);

    void commitGroupChange(const QSet<QString>& ids);

    SettingsObject* const m_globalSettings;
    const InstanceFactory m_makeGameInstance;
    QString m_path;     ///< as the player chose it; links in it may change
    QString m_folder;   ///< the canonical path of `m_path`
    QString m_identity; ///< identifies the folder; empty while that is missing
    InstanceGroups m_groups;
    FolderWatch m_watch;
    QTimer m_folderRetryTimer;           ///< looks for the folder while it is missing
    FolderWatch m_incompleteFolderWatch; ///< watches folders without settings, as their files may still arrive
    QTimer m_settingsRetryTimer;         ///< looks again for settings that are still being written
    int m_watchLevel = 1;                ///< reloads are only allowed at 1
    bool m_dirty = false;
    bool m_isLoading = false;

    std::vector<std::unique_ptr<BaseInstance>> m_instances;
    mutable QHash<QString, BaseInstance*> m_instancesById; ///< by id and uuid; filled when it is needed
    QSet<QString> m_discoveredIds;
    bool m_instancesProbed = false; ///< whether the folder was read; the group file is not written before

    std::vector<TrashRecord> m_trashHistory;
};
