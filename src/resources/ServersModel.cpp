// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/ServersModel.h"

#include "core/AppServices.h"
#include "core/FileSystem.h"
#include "core/SettingsObject.h"
#include "launch/ServerPingTask.h"
#include "tasks/ConcurrentTask.h"

#include <QIcon>
#include <QSet>

using namespace std::chrono_literals;

// Keeps the servers of "servers.dat" in a table model and writes edits back after a delay, while
// the game may change the same file. An edit changes `m_entries`, emits the model signals and
// calls `requestSave()`; the timer then leads to `save_internal()`, which merges servers that are
// new in the file before it overwrites it. `m_file` holds the bytes last read or written, and
// comparing against it tells outside changes from own writes. `m_locked` blocks edits and saves
// while the game runs. Nothing can be saved before `reload()` has set `m_loaded`.
ServersModel::ServersModel(const QString& gameFolder, QObject* parent) : QAbstractListModel(parent), m_path(gameFolder)
{
    connect(&m_watch, &FolderWatch::changed, this, &ServersModel::readChanges);
    m_saveTimer.setSingleShot(true);
    m_saveTimer.setInterval(5s);
    connect(&m_saveTimer, &QTimer::timeout, this, &ServersModel::save_internal);
}

// Aborts the pings while the entries still exist, because their handlers capture this object.
// Unsaved edits are not written here.
ServersModel::~ServersModel()
{
    stopQuery();
}

QString ServersModel::filePath() const
{
    return FS::PathCombine(m_path, "servers.dat");
}

/// Returns an empty array when the file cannot be read.
QByteArray ServersModel::readFile() const
{
    // 128 MiB, or 134217728 bytes. A larger file is treated like one that cannot be opened.
    constexpr qint64 largest = 128 * 1024 * 1024;
    QFile file(filePath());
    return file.size() <= largest && file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

void ServersModel::reload()
{
    // Unsaved edits are dropped. The timer must stop too, or it would write the list that was just
    // read.
    m_dirty = false;
    m_saveTimer.stop();
    // Remembers the counts by address rather than by row, as the file may list the servers in
    // another order.
    QHash<QString, std::optional<int>> online;
    for (const ServerEntry& entry : m_entries) {
        if (entry.onlinePlayers) // a second entry for the server may have no answer yet
            online.insert(entry.address.trimmed(), entry.onlinePlayers);
    }

    beginResetModel();
    m_file = readFile();
    auto [servers, isWhole] = ServerList::fromNbt(m_file);
    m_entries = std::move(servers);
    m_isWhole = isWhole;
    for (ServerEntry& entry : m_entries)
        entry.onlinePlayers = online.value(entry.address);
    m_loaded = true;
    endResetModel();
}

/// Reads the changes of the game, which the next edit would overwrite. Does nothing while edits are unsaved.
void ServersModel::readChanges()
{
    const QByteArray file = readFile();
    // Equal bytes mean that nothing changed or that the change was this object's own write, so the
    // views keep their selection.
    if (!m_loaded || m_dirty || file == m_file)
        return;
    // An empty list has nothing to lose, so it is reloaded whatever the file contains.
    const bool isUnreadable = !m_entries.empty() && !ServerList::fromNbt(file).isReadable();
    if (isUnreadable && m_locked)
        return; // the game is writing the file
    // The save finds bytes that differ from `m_file`, marks them as not whole, and so backs up the
    // damaged file before replacing it. A deleted file is not restored but reloaded.
    if (isUnreadable && QFile::exists(filePath()))
        requestSave(); // restores a file that a crash has damaged
    else
        reload();
}

void ServersModel::setPageOpen(bool open)
{
    // The first opening loads the file; later ones only look for changes. Closing leaves a
    // scheduled save in place.
    m_observed = open;
    updateWatch();
    if (!open)
        return;
    if (m_loaded)
        readChanges();
    else
        reload();
}

void ServersModel::setGameRunning(bool running)
{
    if (running == m_locked)
        return;
    // Must come before `m_locked` is set, as `save_internal()` does nothing once the list is
    // locked.
    if (running && m_dirty)
        save_internal();
    m_locked = running;
    updateWatch();
    if (running)
        return;
    if (m_dirty) // saving failed before the game started
        requestSave();
    else
        readChanges();
}

void ServersModel::updateWatch()
{
    // Watching is needed only while the game can write and someone looks. Other changes are found
    // when the page opens, when the game ends, or by the merge before a save.
    if (m_observed && m_locked) {
        if (m_watch.start({m_path}))
            qDebug() << "Started watching" << m_path;
    } else if (m_watch.stop()) {
        qDebug() << "Stopped watching" << m_path;
    }
}

void ServersModel::requestSave()
{
    if (!m_loaded) {
        qDebug() << "Server list should never save if it didn't successfully load, path:" << m_path;
        return;
    }
    if (!m_dirty) {
        m_dirty = true;
        qDebug() << "Server list save is scheduled for" << m_path;
    }
    // Restarts a running timer, so a series of edits is saved once, 5 seconds after the last one.
    m_saveTimer.start();
}

void ServersModel::save_internal()
{
    if (m_locked)
        return;
    // Cleared first, since `requestSave()` sets it again if writing fails.
    m_dirty = false;
    m_saveTimer.stop();
    qDebug() << "Server list about to be saved to" << filePath();
    mergeServersFromFile();
    if (writeFile())
        return;
    qDebug() << "Failed to save server list:" << filePath() << "Will try again.";
    requestSave();
}

/// Adds new servers from the file, which a game that was started elsewhere may have saved since it was last read.
void ServersModel::mergeServersFromFile()
{
    const QByteArray file = readFile();
    if (file == m_file)
        return;
    // Servers of the last known file count as known even if they were removed here. Example: the
    // file had A and B, B was removed here, and the file now has A, B and C. Only C is added, and
    // B does not come back.
    QSet<std::pair<QString, QString>> known;
    for (const ServerEntry& entry : ServerList::fromNbt(m_file).servers)
        known.insert(entry.identity());
    for (const ServerEntry& entry : m_entries)
        known.insert(entry.identity());

    auto [servers, isWhole] = ServerList::fromNbt(file);
    m_file = file;
    // Must follow the new content, as `writeFile()` decides by it whether to back up the file.
    m_isWhole = isWhole;
    std::erase_if(servers, [&known](const ServerEntry& entry) { return known.contains(entry.identity()); });
    if (servers.empty())
        return;
    // The last row is inclusive: 3 rows and 2 new servers give rows 3 to 4.
    beginInsertRows({}, rowCount(), rowCount() + int(servers.size()) - 1);
    std::move(servers.begin(), servers.end(), std::back_inserter(m_entries));
    endInsertRows();
}

bool ServersModel::writeFile()
{
    // Don't create parent folders, as the instance may have been deleted.
    if (!QFileInfo::exists(m_path) && !QDir().mkdir(m_path))
        return false;
    // Parts that could not be read are missing from `m_entries`, so overwriting the file without a
    // backup would lose them.
    if (!m_isWhole && !FS::backUpDamagedFile(filePath()))
        return false;
    // Set before writing, so that a retry after a failed write does not back up the same file
    // again.
    m_isWhole = true;
    try {
        const QByteArray file = ServerList::toNbt(m_entries);
        FS::write(filePath(), file);
        // Set only after a successful write, so that a failed one leaves the basis for the next
        // merge unchanged.
        m_file = file;
        return true;
    } catch (const FS::FileSystemException&) {
        return false;
    }
}

void ServersModel::stopQuery()
{
    if (m_currentQuery && m_currentQuery->isRunning()) {
        m_currentQuery->abort();
        qDebug() << "Aborted previous server query task";
    }
}

void ServersModel::refreshStatus()
{
    stopQuery();
    const int width = AppServices::instance()->settings()->get("NumberOfConcurrentTasks").toInt();
    m_currentQuery = std::make_unique<ConcurrentTask>("Query servers status", width);
    for (int row = 0; row < rowCount(); ++row) {
        m_entries[row].onlinePlayers.reset();
        const MinecraftTarget target = m_entries[row].target();
        const auto ping = makeShared<ServerPingTask>(target.address, target.port);
        // The query is the context object, so replacing it also disconnects handlers of the old
        // pings. The raw pointer avoids a task that keeps itself alive through its own connection.
        connect(ping.get(), &Task::finished, m_currentQuery.get(), [this, row, ping = ping.get()] {
            if (hasRow(row) && !ping->wasAborted())
                setOnlinePlayers(row, ping->onlinePlayers());
        });
        m_currentQuery->addTask(ping);
    }
    if (rowCount() > 0) // a single signal, as views measure many rows after each
        emit dataChanged(index(0, OnlineColumn), index(rowCount() - 1, OnlineColumn));
    m_currentQuery->start();
}

void ServersModel::setOnlinePlayers(int row, std::optional<int> count)
{
    m_entries[row].onlinePlayers = count;
    emitRowChanged(row);
}

void ServersModel::emitRowChanged(int row)
{
    emit dataChanged(index(row, NameColumn), index(row, OnlineColumn));
}

const ServerEntry* ServersModel::entryAt(int row) const
{
    return hasRow(row) ? &m_entries[row] : nullptr;
}

int ServersModel::rowOf(const std::pair<QString, QString>& identity) const
{
    // Finds the first of several equal entries. Spaces around the name or address make no
    // difference.
    const auto entry = std::find_if(m_entries.begin(), m_entries.end(),
                                    [&identity](const ServerEntry& entry) { return entry.identity() == identity; });
    return entry == m_entries.end() ? -1 : int(entry - m_entries.begin());
}

int ServersModel::insertNewEntry(int position)
{
    if (m_locked)
        return -1;
    // With 3 rows, position 1 inserts before the second server, while -1 or 3 appends as row 3.
    const int row = hasRow(position) ? position : rowCount();
    beginInsertRows({}, row, row);
    m_entries.insert(m_entries.begin() + row, ServerEntry());
    endInsertRows();
    requestSave();
    return row;
}

bool ServersModel::removeEntry(int row)
{
    if (m_locked || !hasRow(row))
        return false;
    beginRemoveRows({}, row, row);
    m_entries.erase(m_entries.begin() + row);
    endRemoveRows();
    requestSave();
    return true;
}

bool ServersModel::moveEntryUp(int row)
{
    if (m_locked || row < 1 || !hasRow(row))
        return false;
    // Moving up lets the destination be simply the row above. `moveEntryDown()` uses this for the
    // row below; for the last row that one does not exist, and nothing happens.
    beginMoveRows({}, row, row, {}, row - 1);
    std::swap(m_entries[row], m_entries[row - 1]);
    endMoveRows();
    requestSave();
    return true;
}

template <class Value>
void ServersModel::setField(int row, Value ServerEntry::* field, const Value& value)
{
    // An equal value returns early, so that an editor which commits unchanged text causes no save.
    if (m_locked || !hasRow(row) || m_entries[row].*field == value)
        return;
    m_entries[row].*field = value;
    emitRowChanged(row);
    requestSave();
}

void ServersModel::setEntryName(int row, const QString& name)
{
    setField(row, &ServerEntry::name, name);
}

void ServersModel::setEntryAddress(int row, const QString& address)
{
    setField(row, &ServerEntry::address, address);
}

void ServersModel::setEntryPolicy(int row, int policy)
{
    // The number follows the order of the enum: 0 is Ask, 1 is Always, 2 is Never. Callers must
    // stay within these.
    setField(row, &ServerEntry::resourcePolicy, ResourcePolicy(policy));
}

int ServersModel::rowCount(const QModelIndex& parent) const
{
    // A table has no child rows, so a valid parent has none.
    return parent.isValid() ? 0 : int(m_entries.size());
}

int ServersModel::columnCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : ColumnCount;
}

QVariant ServersModel::headerData(int section, Qt::Orientation orientation, int role) const
{
    static constexpr const char* titles[ColumnCount] = {QT_TR_NOOP("Name"), QT_TR_NOOP("Address"),
                                                        QT_TR_NOOP("Online")};
    if (role == Qt::DisplayRole && section >= 0 && section < ColumnCount)
        return tr(titles[section]);
    return QAbstractListModel::headerData(section, orientation, role);
}

QVariant ServersModel::data(const QModelIndex& index, int role) const
{
    if (!checkIndex(index, CheckIndexOption::IndexIsValid))
        return {};
    const ServerEntry& entry = m_entries[index.row()];
    if (role == Qt::DisplayRole) {
        if (index.column() == NameColumn)
            return entry.name;
        if (index.column() == AddressColumn)
            return entry.address;
        // The dots stand for a server that has not answered, or whose ping returned no count.
        return entry.onlinePlayers ? QVariant(*entry.onlinePlayers) : "...";
    }
    if (index.column() != NameColumn)
        return {};
    if (role == Qt::DecorationRole)
        return entry.picture().isNull() ? QVariant(QIcon::fromTheme("unknown_server")) : entry.picture();
    // The cast is needed because this method is const. The pointer leads into the vector, so
    // inserting or removing rows invalidates it.
    if (role == EntryPointerRole)
        return QVariant::fromValue<void*>(const_cast<ServerEntry*>(&entry));
    return {};
}
