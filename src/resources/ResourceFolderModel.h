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

/// What sets the lists of one kind of resource apart.
struct ResourceKind
{
    QString id;                                         ///< in the names of the settings for its columns
    std::function<QList<ResourceColumn>()> makeColumns; ///< in the language of the moment
    ResourceFactory make;                               ///< such as `&makeResource<Mod>`
    /// Null for resources that are not read.
    std::function<ParseTask*(const Resource& resource)> createParseTask = {};
};

template <typename Kind>
std::unique_ptr<Resource> makeResource(const QFileInfo& file)
{
    return std::make_unique<Kind>(file);
}

/// The list of what lies in one folder of an instance, such as its mods. It looks through the folder and reads new
/// files on the thread pool. Files that others change meanwhile are read again; all others keep their `Resource`.
///
/// A resource whose file is gone or has changed is deleted once control is back in the event loop. Who waits longer
/// than that keeps its `internalId()`, or a `QPointer`.
class ResourceFolderModel : public QAbstractListModel
{
    Q_OBJECT

public:
    /// `instance` may be null. An indexed folder has records of where its files came from.
    ResourceFolderModel(ResourceKind kind, const QDir& folder, BaseInstance* instance, bool isIndexed,
                        bool createFolder, QObject* parent = nullptr);
    ~ResourceFolderModel() override;

    QString id() const { return m_kind.id; }
    QDir dir() const { return m_folder; }
    BaseInstance* instance() const;
    /// Where the records of its files lie.
    virtual QDir indexDir() const;

    int size() const { return int(m_resources.size()); }
    Resource& at(int row) const { return *m_resources.at(row); }
    /// By its `internalId()`; null when there is none.
    shared_qobject_ptr<Resource> find(const QString& id) const;
    QList<Resource*> allResources() const;
    /// One for each row, from the indexes in the first column.
    QList<Resource*> selectedResources(const QModelIndexList& indexes) const;

    // Resources are known by their ids while the player is asked something, as rows change meanwhile.
    QStringList idsOf(const QModelIndexList& indexes) const;
    /// In the first column; invalid when there is none.
    QModelIndex indexOf(const QString& id) const;

    // While the folder is shown. Each start forgets the records of files that are gone.
    bool startWatching();
    bool stopWatching();

    /// Looks through the folder. False when that goes on already: then it starts over after it. In both cases
    /// `updateFinished` comes when nothing is left to look at.
    bool update();
    /// Whether details of resources are still being read.
    bool hasPendingParseTasks() const { return !m_parseTasks.isEmpty(); }
    /// For those who give a resource of this list other metadata.
    void showMetadata(Resource& resource);

    // These change files. False when not all was done.

    /// Copies files and folders into the folder. They replace files of the same name, also disabled ones that are the
    /// same resource, but no folders. Results in those that could not be installed.
    std::unique_ptr<WorkerTask<QStringList>> createInstallTask(const QStringList& paths);
    virtual bool deleteResources(const QModelIndexList& indexes);
    void deleteMetadata(const QModelIndexList& indexes);
    /// Asks the player first when the game runs.
    virtual bool setResourceEnabled(const QModelIndexList& indexes, EnableAction action);
    /// The same without a question.
    bool enableResources(const QStringList& ids, EnableAction action);

    int rowCount(const QModelIndex& parent = {}) const override { return parent.isValid() ? 0 : size(); }
    int columnCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role = Qt::DisplayRole) const override;
    /// Any change of a check box toggles the resource, soon.
    bool setData(const QModelIndex& index, const QVariant& value, int role = Qt::EditRole) override;
    QVariant headerData(int section, Qt::Orientation orientation, int role = Qt::DisplayRole) const override;
    Qt::ItemFlags flags(const QModelIndex& index) const override;
    QStringList mimeTypes() const override { return {"text/uri-list"}; }
    Qt::DropActions supportedDropActions() const override { return Qt::CopyAction | Qt::MoveAction; }
    bool dropMimeData(const QMimeData* data, Qt::DropAction action, int row, int column,
                      const QModelIndex& parent) override;

    const QList<ResourceColumn>& columns() const { return m_columns; }
    /// The columns of all kinds of resources, for those that add none.
    static QList<ResourceColumn> plainColumns();
    /// After a change of language.
    void retranslate();

    // The views of the list. Each has a proxy from `createFilterProxyModel` in between, which sorts and filters.
    QSortFilterProxyModel* createFilterProxyModel(QObject* parent) const;
    /// Once for each view, before `saveColumns` or the menu.
    void loadColumns(QTreeView* tree);
    /// Gives the columns room for their texts in the view's font, unless the player has set them up.
    void fitColumns(QTreeView* tree) const;
    /// Whenever a width has changed.
    void saveColumns(QTreeView* tree);
    QMenu* createHeaderContextMenu(QTreeView* tree);

signals:
    /// The list is as the folder was, and nothing has changed in it since. Details may still be on their way.
    void updateFinished();
    /// The details of one resource were read, or could not be.
    void parseFinished();
    /// The receiver runs a `createInstallTask` with them.
    void filesDropped(const QStringList& paths);
    /// These files are not enabled or disabled as they should be.
    void toggleFailed(const QStringList& paths);

protected:
    /// Runs before each look through the folder; when it fails, the list stays as it was.
    virtual Task* createPreUpdateTask() { return nullptr; }
    /// Resources have come, gone or were replaced, or the last details have been read.
    virtual void resourcesChanged() {}

    /// False when the player does not want to change files of the running game, and when this list is gone by then.
    bool mayToggle();
    void announceRow(int row);

private:
    class ProxyModel;
    using ResourcePtr = shared_qobject_ptr<Resource>;

    /// Also drops the result of a look through the folder that is under way.
    void updateAnew() { m_isOutdated = !update(); }
    bool updateIfDue();
    void applyScan(ResourceMap found);
    bool keepsResource(int row, const Resource& found);
    void replaceResource(int row, std::unique_ptr<Resource> resource);
    void addResources(ResourceMap added);
    void removeResource(int row);
    void readDetails(Resource& resource);
    void stopReading(Resource& resource);
    void onParseEnded(int ticket);

    static bool copyIntoFolder(const QString& path, const QString& folder, const ResourceRecords& records,
                               const IsAborted& isAborted);

    QString rootPath() const;
    QVariant commonCell(SortType type, const Resource& resource, int role) const;
    QString nameToolTip(const Resource& resource) const;
    QString columnSetting(const QString& name) const;
    std::shared_ptr<Setting> hasOwnVisibility() const;
    std::shared_ptr<Setting> visibilityIn(SettingsObject* settings) const;
    std::shared_ptr<Setting> visibility() const;
    void showColumns(QTreeView* tree);
    int nameColumn() const;
    void markSortedNames(QTreeView* tree) const;
    QByteArray storedColumns() const;

    const ResourceKind m_kind;
    QList<ResourceColumn> m_columns;
    const QDir m_folder;
    const QPointer<BaseInstance> m_instance;
    const bool m_isIndexed;
    FolderWatch m_watch;

    QList<ResourcePtr> m_resources;

    Task::Ptr m_updateTask;     ///< null while nobody looks through the folder
    bool m_isUpdateDue = false; ///< once more
    bool m_isOutdated = false;  ///< what it finds has changed since
    bool m_isFirstUpdate = true;

    QHash<int, shared_qobject_ptr<ParseTask>> m_parseTasks; ///< by ticket
    int m_nextTicket = 0;

    bool m_isShowingColumns = false;
};
