// SPDX-License-Identifier: GPL-3.0-or-later
// The functions of `WorldList` for its views, and for drag and drop.
#include "resources/WorldList.h"

#include "core/DroppedFiles.h"
#include "core/FileSystem.h"

#include <QDebug>
#include <QLocale>
#include <QMimeData>
#include <QUrl>

// Gives views the rows and columns of the world list, and handles worlds dragged out of it and
// files dropped onto it. The list is flat, so a valid parent has neither rows nor columns.
// Displaying and sorting share the same cell values, except for sizes, while the other roles give
// the same value in each column of a row. Nothing here changes the rows: a drop only emits a
// signal with the files to install.
int WorldList::rowCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : int(m_worlds.size());
}

int WorldList::columnCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : ColumnCount;
}

QVariant WorldList::headerData(int section, Qt::Orientation, int role) const
{
    // `QT_TR_NOOP` only marks the texts for translation. They are translated by `tr` below at each
    // call, so the static table can keep the plain ones.
    static constexpr std::pair<const char*, const char*> titles[ColumnCount] = {
        {QT_TR_NOOP("Name"), QT_TR_NOOP("The name of the world.")},
        {QT_TR_NOOP("Game Mode"), QT_TR_NOOP("Game mode of the world.")},
        {QT_TR_NOOP("Last Played"), QT_TR_NOOP("Date and time the world was last played.")},
        {QT_TR_NOOP("Size"), QT_TR_NOOP("Size of the world on disk.")},
        {QT_TR_NOOP("Info"), QT_TR_NOOP("Information and warnings about the world.")},
    };
    if (section < 0 || section >= ColumnCount || (role != Qt::DisplayRole && role != Qt::ToolTipRole))
        return {};
    const auto& [title, toolTip] = titles[section];
    return tr(role == Qt::DisplayRole ? title : toolTip);
}

QVariant WorldList::cellContent(const FoundWorld& row, int column)
{
    switch (column) {
    case NameColumn:
        return row.world.name();
    case GameModeColumn:
        return row.world.gameType().toTranslatedString();
    case LastPlayedColumn:
        return row.world.lastPlayed();
    case SizeColumn:
        // Uses binary units and two decimals: 1536 bytes become "1.50 KiB" in an English locale.
        return QLocale().formattedDataSize(row.world.size(), 2, QLocale::DataSizeIecFormat);
    default:
        return row.link == FoundWorld::Symbolic ? tr("This world is symbolically linked from elsewhere.")
               : row.link == FoundWorld::Hard   ? tr("\nThis world is hard linked elsewhere.")
                                                : QString();
    }
}

// Must only be called for a linked world, as anything but a hard link gets the text for symbolic
// links. `data` checks this.
QString WorldList::warning(const FoundWorld& row)
{
    if (row.link == FoundWorld::Hard)
        return tr("Warning: This world is hard linked elsewhere. Editing it will also change the original.");
    return tr("Warning: This world is symbolically linked from elsewhere. Editing it will also change the original."
              "\nCanonical Path: %1")
        .arg(row.world.container().canonicalFilePath());
}

QVariant WorldList::data(const QModelIndex& index, int role) const
{
    // Also rejects rows out of range and indexes of other models, so the access below stays within
    // the vector.
    if (!checkIndex(index, CheckIndexOption::IndexIsValid))
        return {};
    const FoundWorld& row = m_worlds[index.row()];
    const World& world = row.world;
    switch (role) {
    case Qt::DisplayRole:
        return cellContent(row, index.column());
    case Qt::ToolTipRole:
        return index.column() == InfoColumn && row.link != FoundWorld::None ? warning(row) : world.folderName();
    case SortRole:
        // Sizes are sorted by their bytes, as the text "10.00 MiB" would come before "9.00 KiB".
        return index.column() == SizeColumn ? world.size() : cellContent(row, index.column());
    case WorldPointerRole:
        // Points into the vector of rows. A change made through it does not emit `dataChanged`.
        return QVariant::fromValue<void*>(const_cast<World*>(&world));
    case FolderPathRole:
        return QDir::toNativeSeparators(dir().absoluteFilePath(world.folderName()));
    case SeedRole:
        return world.seed();
    case LevelNameRole:
        return world.name();
    case LastPlayedRole:
        return world.lastPlayed();
    case SizeRole:
        return world.size();
    case IconFileRole:
        // Without an icon, the variant is invalid rather than an empty path.
        return world.iconFile().isEmpty() ? QVariant() : world.iconFile();
    default:
        return {};
    }
}

Qt::ItemFlags WorldList::flags(const QModelIndex& index) const
{
    // The invalid index accepts drops too, so that files can be dropped onto the empty area beside
    // the rows. Only rows can be dragged.
    const Qt::ItemFlags all = QAbstractListModel::flags(index) | Qt::ItemIsDropEnabled;
    return index.isValid() ? all | Qt::ItemIsDragEnabled | Qt::ItemIsUserCheckable : all;
}

QMimeData* WorldList::mimeData(const QModelIndexList& indexes) const
{
    QList<QUrl> urls;
    for (const QModelIndex& index : indexes) {
        // A selected row may come with one index for each column; using only the name column adds
        // each world once.
        if (index.column() != NameColumn || !checkIndex(index, CheckIndexOption::IndexIsValid))
            continue;
        const QString path = m_worlds[index.row()].world.container().absoluteFilePath();
        qDebug() << path;
        urls.append(QUrl::fromLocalFile(path));
    }
    // The caller takes ownership. Without a usable index, the object holds an empty list of URLs.
    auto* data = new QMimeData;
    data->setUrls(urls);
    return data;
}

bool WorldList::dropMimeData(const QMimeData* data, Qt::DropAction action, int, int, const QModelIndex&)
{
    return takeDroppedFiles(data, action, supportedDropActions(), [this](const QStringList& files) {
        const QFileInfoList entries = dir().entryInfoList(QDir::AllEntries | QDir::NoDotAndDotDot);
        QFileInfoList worlds;
        for (const QString& file : files) {
            // Skips what is already in the saves folder, such as a world dragged from this list.
            // With the saves folder "/s", dropping "/s/A" and "/d/B" reports only "/d/B".
            if (!entries.contains(QFileInfo(file)))
                worlds += QFileInfo(file);
        }
        if (!worlds.isEmpty())
            emit worldsDropped(worlds);
    });
}
