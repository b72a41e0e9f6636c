// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/FolderWatch.h"
#include "resources/ServerEntry.h"

#include <QAbstractListModel>
#include <QTimer>

#include <memory>

class ConcurrentTask;

/// The server list of an instance. It is read-only while the game runs, which may rewrite the file at any time. Changes
/// are saved after a few seconds, so check `isDirty()` before deleting this object.
class ServersModel : public QAbstractListModel
{
    Q_OBJECT

public:
    enum Column { NameColumn, AddressColumn, OnlineColumn, ColumnCount };
    enum Role {
        EntryPointerRole = Qt::UserRole, ///< a `ServerEntry*` as `void*`, valid until the rows change
    };

    /// The file is read when the page is first opened.
    explicit ServersModel(const QString& gameFolder, QObject* parent = nullptr);
    ~ServersModel() override;

    void setPageOpen(bool open);
    void setGameRunning(bool running);

    void reload();
    void requestSave();
    bool isDirty() const { return m_dirty; }

    /// Queries all servers for their number of players.
    void refreshStatus();

    /// Null when there is no such row. Valid until the rows change.
    const ServerEntry* entryAt(int row) const;
    /// Returns -1 when the server is no longer listed.
    int rowOf(const std::pair<QString, QString>& identity) const;

    // These change nothing while the game runs.
    /// Inserts a new server at this row, or appends it when there is no such row. Returns its row, or -1.
    int insertNewEntry(int position);
    bool removeEntry(int row);
    bool moveEntryUp(int row);
    bool moveEntryDown(int row) { return moveEntryUp(row + 1); }
    void setEntryName(int row, const QString& name);
    void setEntryAddress(int row, const QString& address);
    void setEntryPolicy(int row, int policy);

    int rowCount(const QModelIndex& parent = {}) const override;
    int columnCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role = Qt::DisplayRole) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role = Qt::DisplayRole) const override;

public slots:
    /// Saves the list, unless the game is running. Tries again later on errors.
    void save_internal();

private:
    bool hasRow(int row) const { return row >= 0 && row < rowCount(); }
    QString filePath() const;
    QByteArray readFile() const;
    void readChanges();
    void updateWatch();
    void mergeServersFromFile();
    bool writeFile();
    void stopQuery();
    void emitRowChanged(int row);
    void setOnlinePlayers(int row, std::optional<int> count);
    template <class Value>
    void setField(int row, Value ServerEntry::* field, const Value& value);

    const QString m_path;
    std::vector<ServerEntry> m_entries;
    QByteArray m_file;     ///< the content of the file when it was last read or written
    bool m_isWhole = true; ///< whether the whole file could be read
    bool m_loaded = false;
    bool m_locked = false;   ///< the game is running
    bool m_observed = false; ///< the page is open
    bool m_dirty = false;
    FolderWatch m_watch;
    QTimer m_saveTimer{this};
    std::unique_ptr<ConcurrentTask> m_currentQuery;
};
