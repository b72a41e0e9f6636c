// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/FileIgnoreProxy.h"

#include "core/FileSystem.h"
#include "core/StringUtils.h"

#include <QFileSystemModel>

#include <algorithm>

// Turns rows of the source model into paths relative to the root, and keeps the unchecked ones in
// a prefix tree, where a blocked folder covers all that is below it. Check states are computed
// from that tree whenever a view asks, so a change to it has to be announced by signals. Separate
// ignore lists hide rows altogether. The export test combines both, and the blocked paths are
// stored as text with one path per line.
FileIgnoreProxy::FileIgnoreProxy(const QString& root, QObject* parent)
    : QSortFilterProxyModel(parent), m_root(QDir(root).absolutePath())
{
}

QVariant FileIgnoreProxy::data(const QModelIndex& index, int role) const
{
    if (role != Qt::CheckStateRole || index.column() != 0 || !files())
        return QSortFilterProxyModel::data(index, role);
    const QString path = pathOf(mapToSource(index));
    // With "mods/a.jar" blocked, that file is unchecked, "mods" is partially checked, and "config"
    // is checked.
    if (m_blocked.isCovered(path))
        return int(Qt::Unchecked);
    return int(m_blocked.hasNode(path) ? Qt::PartiallyChecked : Qt::Checked);
}

bool FileIgnoreProxy::setData(const QModelIndex& index, const QVariant& value, int role)
{
    if (role == Qt::CheckStateRole && index.column() == 0)
        return setFilterState(index, value.toInt());
    return QSortFilterProxyModel::setData(index, value, role);
}

Qt::ItemFlags FileIgnoreProxy::flags(const QModelIndex& index) const
{
    if (!index.isValid())
        return Qt::NoItemFlags;
    Qt::ItemFlags flags = QSortFilterProxyModel::flags(index);
    if (index.column() == 0) {
        flags |= Qt::ItemIsUserCheckable;
        // Asks the source model, which knows that a folder can have children before it has listed
        // them.
        if (sourceModel()->hasChildren(mapToSource(index)))
            flags |= Qt::ItemIsAutoTristate;
    }
    return flags;
}

QString FileIgnoreProxy::relPath(const QString& path) const
{
    // The size is tested first, so that the index is in range. With the root "/i/a",
    // "/i/a/mods/x.jar" becomes "mods/x.jar". "/i/ab" has no slash after the root, so QDir turns
    // it into "../ab".
    const bool isInside = path.size() > m_root.size() && path[m_root.size()] == '/' && path.startsWith(m_root);
    return isInside ? path.mid(m_root.size() + 1) : QDir(m_root).relativeFilePath(path);
}

bool FileIgnoreProxy::setFilterState(const QModelIndex& index, int state)
{
    if (!files())
        return false;
    const QModelIndex sourceIndex = mapToSource(index);
    switch (state) {
    case Qt::Unchecked:
        m_blocked.insert(pathOf(sourceIndex));
        break;
    case Qt::PartiallyChecked:
    case Qt::Checked:
        unblock(sourceIndex);
        break;
    default:
        return true;
    }

    // The folders above may become partially or fully checked by this change, so their boxes are
    // refreshed as well.
    for (QModelIndex row = index; row.isValid(); row = row.parent())
        emit dataChanged(row, row, {Qt::CheckStateRole});
    emitDescendantsChanged(index);
    return true;
}

/// Unblocks a row. If its folder was blocked, the other rows of the folder are now blocked one by one.
void FileIgnoreProxy::unblock(const QModelIndex& sourceIndex)
{
    const QString target = pathOf(sourceIndex);
    m_blocked.erase(target);
    // Example: "config" is blocked, and "config/a/b.txt" gets checked. "config" is erased, then
    // the siblings of "b.txt" and those of "a" are blocked, so that the rest of "config" stays
    // left out. The loop repeats because a folder further up may be blocked, too.
    while (const auto cover = m_blocked.coveringPath(target)) {
        qDebug() << "Blocked by cover" << *cover;
        m_blocked.erase(*cover);
        for (QModelIndex row = sourceIndex; row.isValid() && pathOf(row) != *cover; row = row.parent())
            blockSiblings(row);
    }
}

/// Includes ignored files, as another kind of export may offer them.
void FileIgnoreProxy::blockSiblings(const QModelIndex& sourceIndex)
{
    const QModelIndex folder = sourceIndex.parent();
    for (int row = 0; row < sourceModel()->rowCount(folder); ++row) {
        if (row != sourceIndex.row())
            m_blocked.insert(pathOf(sourceModel()->index(row, 0, folder)));
    }
}

// Sends one signal for each folder, as a range of changed rows must have a single parent. A folder
// that is not listed yet has no rows, which ends the recursion.
void FileIgnoreProxy::emitDescendantsChanged(const QModelIndex& folder)
{
    const int rows = hasChildren(folder) ? rowCount(folder) : 0;
    if (rows == 0)
        return;
    emit dataChanged(index(0, 0, folder), index(rows - 1, 0, folder), {Qt::CheckStateRole});
    for (int row = 0; row < rows; ++row)
        emitDescendantsChanged(index(row, 0, folder));
}

bool FileIgnoreProxy::shouldExpand(const QModelIndex& index) const
{
    return files() && m_blocked.hasPathsBelow(pathOf(mapToSource(index)));
}

void FileIgnoreProxy::setBlockedPaths(const QStringList& paths)
{
    // A reset makes attached views forget their root and their expanded folders. ExportFileTree
    // therefore loads the paths before it attaches the view.
    beginResetModel();
    m_blocked.removeAll();
    for (const QString& path : paths)
        m_blocked.insert(path);
    endResetModel();
}

void FileIgnoreProxy::loadBlockedPathsFromFile(const QString& fileName)
{
    if (!QFile::exists(fileName))
        return;
    try {
        // Reading comes first: if it throws, the current choice is kept.
        setBlockedPaths(QString::fromUtf8(FS::read(fileName)).split('\n', Qt::SkipEmptyParts));
    } catch (const FS::FileSystemException& error) {
        qWarning() << error.what();
    }
}

void FileIgnoreProxy::saveBlockedPathsToFile(const QString& fileName) const
{
    try {
        FS::write(fileName, m_blocked.listPaths().join('\n').toUtf8());
    } catch (const FS::FileSystemException& error) {
        // The failure is only logged, so callers do not learn of it.
        qWarning() << error.what();
    }
}

bool FileIgnoreProxy::filterFile(const QFileInfo& file) const
{
    // Uses the path on disk instead of a row, so this also works for files that the model has not
    // listed.
    const QString path = relPath(file.absoluteFilePath());
    return m_blocked.isCovered(path) || isIgnored(file.fileName(), path);
}

bool FileIgnoreProxy::isIgnored(const QString& name, const QString& path) const
{
    // Names and suffixes are compared with the last part of the path only, and case matters. That
    // is why ExportFileTree adds both "thumbs.db" and "Thumbs.db".
    const auto endsName = [&name](const QString& suffix) { return name.endsWith(suffix); };
    return m_ignoredNames.contains(name) || std::any_of(m_ignoredSuffixes.begin(), m_ignoredSuffixes.end(), endsName) ||
           m_ignoredPaths.isCovered(path);
}

bool FileIgnoreProxy::filterAcceptsRow(int sourceRow, const QModelIndex& sourceParent) const
{
    if (!files())
        return true;
    const QModelIndex row = sourceModel()->index(sourceRow, 0, sourceParent);
    // Blocked files stay visible, so that they can be checked again.
    return !isIgnored(files()->fileName(row), pathOf(row));
}

/// Shows names and sizes, but neither types nor dates.
bool FileIgnoreProxy::filterAcceptsColumn(int sourceColumn, const QModelIndex&) const
{
    return sourceColumn < 2 || sourceColumn > 3;
}

/// Keeps folders first in both sort orders. Files of the same size are always sorted by ascending name.
bool FileIgnoreProxy::lessThan(const QModelIndex& left, const QModelIndex& right) const
{
    const QFileSystemModel* model = files();
    if (!model)
        return QSortFilterProxyModel::lessThan(left, right);

    const bool isAscending = sortOrder() == Qt::AscendingOrder;
    const bool isFolder = model->isDir(left);
    // A descending sort reverses the result, so a folder has to count as the greater one there.
    // For a folder on the left and a file on the right, this is true when ascending and false when
    // descending, and the folder comes first both times.
    if (isFolder != model->isDir(right))
        return isFolder == isAscending;

    const auto nameOf = [model](const QModelIndex& index) { return model->fileName(index.siblingAtColumn(0)); };
    const auto isNameLess = [nameOf](const QModelIndex& a, const QModelIndex& b) {
        return StringUtils::naturalCompare(nameOf(a), nameOf(b), Qt::CaseInsensitive) < 0;
    };
    switch (left.column()) {
    case 0:
        return isNameLess(left, right);
    case 1:
        if (!isFolder && model->size(left) != model->size(right))
            return model->size(left) < model->size(right);
        // Reached for folders and for files of equal size. Swapping the arguments cancels the
        // reversal of a descending sort, so "a" stays before "b".
        return isAscending ? isNameLess(left, right) : isNameLess(right, left);
    default:
        return QSortFilterProxyModel::lessThan(left, right);
    }
}

const QFileSystemModel* FileIgnoreProxy::files() const
{
    return qobject_cast<const QFileSystemModel*>(sourceModel());
}

QString FileIgnoreProxy::pathOf(const QModelIndex& sourceIndex) const
{
    // The source model has to be a file system model. The public methods that lead here check this
    // first.
    return relPath(files()->filePath(sourceIndex));
}
