// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/FolderWatch.h"
#include "instances/BaseInstance.h"
#include "instances/InstanceGroups.h"

#include <QAbstractListModel>
#include <QHash>
#include <QTimer>

#include <functional>
#include <vector>

class InstanceName;
class InstanceTask;
class Setting;

/// All instances: one for each folder with an "instance.cfg" in the instances folder. The list follows that folder
/// on the disk, so an instance that is trashed or deleted leaves its row when the watch has reported it.
///
/// Callers may name an instance by its id or its uuid.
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

    /// Loads nothing yet. Without `makeGameInstance`, the folders of game instances get a `NullInstance` too.
    InstanceList(SettingsObject* globalSettings, const QString& instancesFolder, QObject* parent = nullptr,
                 InstanceFactory makeGameInstance = {});
    ~InstanceList() override;

    /// Whether the setting "InstanceType" tells of a game. Other kinds come from other versions of the launcher.
    static bool isGame(const QString& type) { return type.isEmpty() || type == "OneSix"; }

    QString folder() const { return m_folder; }
    /// Brings the list in line with the folder. Instances that stay are not read again.
    int loadList();
    /// To be called before the instances are deleted. Their games go on.
    void saveNow();

    int count() const { return int(m_instances.size()); }
    BaseInstance* at(int row) const { return m_instances[row].get(); }
    /// Null when there is none.
    BaseInstance* getInstanceById(const QString& id) const;
    /// Of several instances of a pack the one that was played last, or else the first. `type` is the kind of pack; any
    /// will do when that is empty.
    BaseInstance* getInstanceByManagedName(const QString& managedName, const QString& type = {}) const;
    QModelIndex getInstanceIndexById(const QString& id) const;
    /// The ids of the instances that link files of this one.
    QStringList getLinkedInstancesById(const QString& id) const;
    /// In seconds.
    int getTotalPlayTime() const;

    /// Moves the instance and its shortcuts to the trash of the system.
    bool trashInstance(const QString& id);
    bool trashedSomething() const { return !m_trashHistory.empty(); }
    /// Brings back what was trashed last, under a new id when the old one is taken.
    bool undoTrashInstance();
    /// An instance that cannot be deleted stays whole.
    bool deleteInstance(const QString& id);

    QString getInstanceGroup(const QString& id) const;
    void setInstanceGroup(const QString& id, const QString& group);
    QStringList getGroups() const { return m_groups.names(); }
    void deleteGroup(const QString& name);
    void renameGroup(const QString& from, const QString& to);
    bool isGroupCollapsed(const QString& name) const { return m_groups.isCollapsed(name); }
    void loadGroupList();
    void saveGroupList();

    /// A task that runs the given one in a staging folder, then puts the instance into the list.
    std::unique_ptr<Task> wrapInstanceTask(std::unique_ptr<InstanceTask> task);
    /// A new folder; null when none could be made.
    QString getStagedInstancePath();
    /// Whether the folder lies where a new one would. The player can choose another folder for the instances any time.
    bool isStagedHere(const QString& stagingFolder) const { return QFileInfo(stagingFolder).path() == stagingArea(); }
    /// The folder of the instance to update, with all saved that was to be; empty when it is not there. This comes
    /// before `InstanceUpdate::place`.
    QString prepareUpdate(const QString& stagingFolder, const InstanceTask& task);
    /// Puts a new instance into the list, or finishes an update whose files are in place.
    bool commitStagedInstance(const QString& stagingFolder, const InstanceName& name, QString group,
                              const InstanceTask& task);

    /// Puts off reloads until `resumeWatch`.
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
    /// The folder or the set of instances in it changed. The list reloads itself on this.
    void instancesChanged();
    /// By a task, which made it or brought it up to date.
    void instanceCommitted(QString id);
    /// The player has waited for this instance.
    void instanceSelectRequest(QString id);

public slots:
    /// For the setting "InstanceDir". False when the new folder cannot be used, so that the old one stays.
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

    void enterFolder();
    /// False also when another one has taken its place, and the list has not seen that yet.
    bool isFolderThere() const;
    void followFolder();
    void forgetOwnWrites();
    QStringList findInstances();
    QStringList discoverInstances();
    bool hasUnknownChanges();
    std::unique_ptr<BaseInstance> loadInstance(const QString& id);
    void separateCopies(const std::vector<std::unique_ptr<BaseInstance>>& newInstances);
    bool isOriginal(const BaseInstance& instance, const BaseInstance& other) const;
    void appendInstances(std::vector<std::unique_ptr<BaseInstance>> instances);
    void removeInstances(QList<int> rows);
    int rowOf(const BaseInstance* instance) const;
    bool isListed(const QModelIndex& index) const;

    QString stagingArea() const;
    QString freeStagingPath() const;
    QString folderToUpdate(const QString& stagingFolder, const InstanceTask& task) const;
    bool moveIn(const QString& stagingFolder, const QString& id, const QString& group);
    bool finishUpdate(const QString& stagingFolder, const QString& id);
    /// Finishes what killed launchers left half done.
    void tidyStagingArea() const;

    static bool restoreShortcuts(const TrashRecord& record, const QString& formerRootPath);

    void membersMoved(const QSet<QString>& ids);

    SettingsObject* const m_globalSettings;
    const InstanceFactory m_makeGameInstance;
    QString m_path;     ///< as it was chosen: links in it may lead elsewhere some day
    QString m_folder;   ///< where it leads, canonical
    QString m_identity; ///< of that folder; empty while it is away
    InstanceGroups m_groups;
    FolderWatch m_watch;
    QTimer m_returnTimer;   ///< runs while the folder is away
    FolderWatch m_arrivals; ///< watches folders that may become instances: large ones are copied for minutes
    QTimer m_arrivalTimer;  ///< runs while the settings of such a folder are being written
    int m_watchLevel = 1;   ///< the list follows its folder at 1 only
    bool m_dirty = false;
    bool m_isLoading = false;

    std::vector<std::unique_ptr<BaseInstance>> m_instances;
    mutable QHash<QString, BaseInstance*> m_instancesById; ///< by id and uuid; empty until it is needed
    QSet<QString> m_discoveredIds;
    bool m_instancesProbed = false; ///< before the first look at the folder, the group file is not written

    std::vector<TrashRecord> m_trashHistory;
};
