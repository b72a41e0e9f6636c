// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/FolderWatch.h"
#include "resources/ResourceColumn.h"
#include "resources/ResourceFolderLoadTask.h"
#include "tasks/SharedQObjectPtr.h"

#include <QAbstractListModel>
#include <QPointer>

class ParseTask;
class QMenu;
class QSortFilterProxyModel;
class QTreeView;
class ResourceRecords;
class Setting;
class SettingsObject;

/// The differences between lists of mods, resource packs and so on.
struct ResourceKind
{
    QString id;                                         ///< part of the ids of its column settings
    std::function<QList<ResourceColumn>()> makeColumns; ///< with titles in the current language
    ResourceFactory make;                               ///< such as `&makeResource<Mod>`
    /// Creates the task that reads the details of a file. Null when there are none.
    std::function<ParseTask*(const Resource& resource)> createParseTask = {};
};

template <typename Kind>
std::unique_ptr<Resource> makeResource(const QFileInfo& file)
{
    return std::make_unique<Kind>(file);
}

/// The list of the resources in a folder of an instance, such as its mods. Scans the folder and reads new files on
/// worker threads. A file gets a new `Resource` when its content changes.
///
/// After its file was deleted or changed, a resource is deleted from the event loop. To keep track of one for longer,
/// use its `internalId()` or a `QPointer`.
class ResourceFolderModel : public QAbstractListModel
{
    Q_OBJECT

public:
    /// `instance` may be null. `isIndexed` enables metadata files.
    ResourceFolderModel(ResourceKind kind, const QDir& folder, BaseInstance* instance, bool isIndexed,
                        bool createFolder, QObject* parent = nullptr);
    ~ResourceFolderModel() override;

    QString id() const { return m_kind.id; }
    QDir dir() const { return m_folder; }
    BaseInstance* instance() const;
    /// The folder of the metadata files.
    virtual QDir indexDir() const;

    int size() const { return int(m_resources.size()); }
    Resource& at(int row) const { return *m_resources.at(row); }
    /// Finds a resource by its `internalId()`. Returns null when there is none.
    shared_qobject_ptr<Resource> find(const QString& id) const;
    QList<Resource*> allResources() const;
    /// All resources, without those whose file is missing.
    QList<Resource*> installedResources() const;
    /// The resources of the indexes in the first column, so that each row counts once.
    QList<Resource*> selectedResources(const QModelIndexList& indexes) const;

    // Use ids while the player is being asked something, as rows may change meanwhile.
    QStringList idsOf(const QModelIndexList& indexes) const;
    /// Returns an index in the first column, or an invalid one when there is no such resource.
    QModelIndex indexOf(const QString& id) const;

    // Called when the folder is shown or hidden. Each start deletes the metadata of missing files.
    bool startWatching();
    bool stopWatching();

    /// Scans the folder. If a scan is already running, returns false, and scans again after that one. In both cases,
    /// `updateFinished` is emitted after the last scan.
    bool update();
    /// Whether details of resources are still being read.
    bool hasPendingParseTasks() const { return !m_parseTasks.isEmpty(); }
    /// Updates the row of a resource whose metadata was changed.
    void onMetadataChanged(Resource& resource);

    // These change files. They return false unless all of it succeeds.

    /// Creates a task that copies files and folders into this folder. Replaces files of the same name, and disabled
    /// ones that are the same resource, but no folders. Replaced files go to the trash. The result is the list of paths
    /// that failed.
    std::unique_ptr<WorkerTask<QStringList>> createInstallTask(const QStringList& paths);
    virtual bool deleteResources(const QModelIndexList& indexes);
    void deleteMetadata(const QModelIndexList& indexes);
    /// Asks the player first when the game runs.
    virtual bool setResourceEnabled(const QModelIndexList& indexes, EnableAction action);
    /// Enables or disables resources without asking the player.
    bool enableResources(const QStringList& ids, EnableAction action);

    int rowCount(const QModelIndex& parent = {}) const override { return parent.isValid() ? 0 : size(); }
    int columnCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role = Qt::DisplayRole) const override;
    /// Any change of a check box toggles the resource, from the event loop.
    bool setData(const QModelIndex& index, const QVariant& value, int role = Qt::EditRole) override;
    QVariant headerData(int section, Qt::Orientation orientation, int role = Qt::DisplayRole) const override;
    Qt::ItemFlags flags(const QModelIndex& index) const override;
    QStringList mimeTypes() const override { return {"text/uri-list"}; }
    Qt::DropActions supportedDropActions() const override { return Qt::CopyAction | Qt::MoveAction; }
    bool dropMimeData(const QMimeData* data, Qt::DropAction action, int row, int column,
                      const QModelIndex& parent) override;

    const QList<ResourceColumn>& columns() const { return m_columns; }
    /// The columns that all kinds of resources have.
    static QList<ResourceColumn> commonColumns();
    /// Called after the language was changed.
    void retranslate();

    // For the views of the list. Each one needs a proxy from `createFilterProxyModel`, which sorts and filters.
    QSortFilterProxyModel* createFilterProxyModel(QObject* parent) const;
    /// Called once for each view, before `saveColumns` and `createHeaderContextMenu`.
    void loadColumns(QTreeView* tree);
    /// Adapts the column widths to the view's font, unless the player has changed them.
    void setDefaultColumnWidths(QTreeView* tree) const;
    /// Called when the width of a column has changed.
    void saveColumns(QTreeView* tree);
    QMenu* createHeaderContextMenu(QTreeView* tree);

signals:
    /// Emitted when the list matches the folder. Details may still be missing.
    void updateFinished();
    /// Emitted when the details of a resource were read, or could not be.
    void parseFinished();
    /// Emitted for dropped files. The receiver installs them with `createInstallTask`.
    void filesDropped(const QStringList& paths);
    /// Emitted with the files that could not be enabled or disabled.
    void toggleFailed(const QStringList& paths);

protected:
    /// Creates a task that runs before each scan, or null. If it fails, the list stays as it was.
    virtual Task* createPreUpdateTask() { return nullptr; }
    /// Called when resources were added, removed or replaced, and when all details were read.
    virtual void onResourcesChanged() {}

    /// Asks the player if the game is running. Returns false if the player refuses, or this list was deleted meanwhile.
    bool confirmToggle();
    void emitRowChanged(int row);

private:
    class ProxyModel;
    using ResourcePtr = shared_qobject_ptr<Resource>;

    /// Scans the folder. Discards the result of a scan that is already running.
    void restartUpdate() { m_isScanOutdated = !update(); }
    bool updateIfDue();
    void applyScan(ResourceMap found);
    bool refreshIfUnchanged(int row, const Resource& found);
    void replaceResource(int row, std::unique_ptr<Resource> resource);
    void addResources(ResourceMap added);
    void removeResource(int row);
    void startReadingDetails(Resource& resource);
    void stopReading(Resource& resource);
    void onParseEnded(int ticket);

    static bool copyIntoFolder(const QString& path, const QString& folder, const ResourceRecords& records,
                               const IsAborted& isAborted);

    QString rootPath() const;
    QVariant commonCell(SortType type, const Resource& resource, int role) const;
    QString nameToolTip(const Resource& resource) const;
    QString columnsSettingKey(const QString& name) const;
    std::shared_ptr<Setting> columnsOverrideSetting() const;
    std::shared_ptr<Setting> visibilitySetting(SettingsObject* settings) const;
    std::shared_ptr<Setting> visibility() const;
    void applyColumnVisibility(QTreeView* tree);
    int nameColumn() const;
    void moveSortToNameColumn(QTreeView* tree) const;
    QByteArray savedHeaderState() const;

    const ResourceKind m_kind;
    QList<ResourceColumn> m_columns;
    const QDir m_folder;
    const QPointer<BaseInstance> m_instance;
    const bool m_isIndexed;
    FolderWatch m_watch;

    QList<ResourcePtr> m_resources;

    Task::Ptr m_updateTask;        ///< null while no scan is running
    bool m_isUpdateDue = false;    ///< scan again after the running scan
    bool m_isScanOutdated = false; ///< discard the result of the running scan
    bool m_isFirstUpdate = true;

    QHash<int, shared_qobject_ptr<ParseTask>> m_parseTasks; ///< by ticket
    int m_nextTicket = 0;

    bool m_isApplyingColumns = false;
};
