// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/WorldListProxyModel.h"

#include "core/ForeignPicture.h"
#include "resources/WorldList.h"

namespace {

/// Returns a null icon when the file has no picture, or one that is too large.
QIcon worldIconFrom(const QString& path)
{
    constexpr qint64 largestFile = 1024 * 1024; // the game writes some KiB; reading blocks the main thread
    const QSize size = ForeignPicture::sizeOfFile(path);
    if (size != size.boundedTo({2048, 2048}) || QFileInfo(path).size() > largestFile)
        return {};
    return QPixmap::fromImage(ForeignPicture::readFile(path, ForeignPicture::Formats::Pixels, {128, 128}));
}

} // namespace

WorldListProxyModel::WorldListProxyModel(QObject* parent) : QSortFilterProxyModel(parent)
{
    setSortCaseSensitivity(Qt::CaseInsensitive);
    setSortRole(WorldList::SortRole);
    connect(this, &QAbstractItemModel::modelReset, this, [this] { m_icons.clear(); });
}

QVariant WorldListProxyModel::data(const QModelIndex& index, int role) const
{
    if (role != Qt::DecorationRole || index.column() != WorldList::NameColumn)
        return QSortFilterProxyModel::data(index, role);
    const QString file = QSortFilterProxyModel::data(index, WorldList::IconFileRole).toString();
    if (!file.isEmpty() && !m_icons.contains(file))
        m_icons.insert(file, worldIconFrom(file));
    const QIcon icon = m_icons.value(file);
    return icon.isNull() ? QIcon::fromTheme("unknown_server") : icon;
}
