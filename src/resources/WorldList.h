// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/FolderWatch.h"
#include "resources/WorldScan.h"

#include <QAbstractListModel>
#include <QDir>
#include <QFutureWatcher>
#include <QPointer>

class BaseInstance;
class Task;

/// The worlds in the saves folder of an instance. Reads them and calculates their sizes on worker threads; only
/// `update` waits until the worlds are read.
class WorldList : public QAbstractListModel
{
    Q_OBJECT

public:
    enum Column { NameColumn, GameModeColumn, LastPlayedColumn, SizeColumn, InfoColumn, ColumnCount };

    enum Role {
        SortRole = Qt::UserRole,
        WorldPointerRole, ///< a `World*` as `void*`, valid until the rows change
        FolderPathRole,
        SeedRole,
        LevelNameRole,
        LastPlayedRole = Qt::UserRole + 6,
        SizeRole,
        IconFileRole,
    };

    /// Creates the folder. `instance` may be null, and may be deleted before this object.
    WorldList(const QString& savesFolder, const BaseInstance* instance);

    QDir dir() const { return QDir(m_folder); }
    /// Whether the folder can be read.
    bool isValid() const;

    /// Reads the worlds synchronously. Returns false and keeps the rows when the folder cannot be read.
    bool update();
    /// Also starts to read the worlds, without waiting for the result.
    void startWatching();
    void stopWatching();

    /// Creates a task that copies folders and extracts archives with worlds. An empty `newName` keeps the worlds'
    /// names. Leaves nothing of a world that cannot be installed, and names it in the error message. The list only
    /// scans the folder again when the task has ended.
    std::unique_ptr<Task> createInstallTask(const QFileInfoList& worlds, const QString& newName = {});
    bool deleteWorld(int row) { return deleteWorlds(row, row); }
    /// Returns true when all were deleted. The others keep their rows.
    bool deleteWorlds(int first, int last);
    bool resetIcon(int row);

    int rowCount(const QModelIndex& parent = {}) const override;
    int columnCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role = Qt::DisplayRole) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role = Qt::DisplayRole) const override;
    Qt::ItemFlags flags(const QModelIndex& index) const override;

    QStringList mimeTypes() const override { return {"text/uri-list"}; }
    QMimeData* mimeData(const QModelIndexList& indexes) const override;
    /// Emits `worldsDropped`, whose receiver installs the worlds.
    bool dropMimeData(const QMimeData* data, Qt::DropAction action, int row, int column,
                      const QModelIndex& parent) override;
    Qt::DropActions supportedDropActions() const override { return Qt::CopyAction | Qt::MoveAction; }
    Qt::DropActions supportedDragActions() const override { return Qt::MoveAction; }

signals:
    /// Emitted after worlds were deleted.
    void changed();
    void worldsDropped(const QFileInfoList& worlds);

private:
    void directoryChanged();
    void scanIfDue();
    bool isInstalling() const;
    bool isScanning() const { return m_scan.future().isValid(); } ///< until the result is taken
    void startScan();
    void setWorlds(FoundWorlds found);
    void loadWorldsAsync();
    void setWorldSize(const WorldSize& size);
    static QVariant cellContent(const FoundWorld& row, int column);
    static QString warning(const FoundWorld& row);

    const QString m_folder;
    const QPointer<const BaseInstance> m_instance;
    const QString m_instanceFolder; ///< without an instance, the saves folder
    std::vector<FoundWorld> m_worlds;
    FolderWatch m_watch;
    QFutureWatcher<FoundWorlds> m_scan;
    bool m_isScanDue = false; ///< scan again after the running scan, installation or update
    QList<QPointer<Task>> m_installTasks;
    QFutureWatcher<WorldSize> m_sizes;
    std::shared_ptr<bool> m_countingToken; ///< deleting this stops the calculation of sizes
};
