// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "resources/Resource.h"

#include <QHeaderView>
#include <QPixmap>

#include <functional>

/// A column in a list of resources. Most columns only have a sort key, which also determines what the cells show:
///
///     {"Size", tr("Size"), tr("The size of the mod."), SortType::SIZE}
struct ResourceColumn
{
    /// Returns the data of a cell for a `Qt::ItemDataRole`.
    using Cell = std::function<QVariant(Resource& resource, int role)>;

    QString name; ///< in English; identifies the column in settings
    QString title;
    QString toolTip = {}; ///< of the title
    SortType sortKey = SortType::NAME;
    Cell cell = {}; ///< only needed if `sortKey` does not determine the content
    bool isHideable = true;
    QHeaderView::ResizeMode resizeMode = QHeaderView::Interactive;
    QSize titleSize = {}; ///< the minimum size
};

/// Shows the text or number that a function of `Kind` returns: `textCell<Mod>(&Mod::version)`.
template <typename Kind, typename Function>
ResourceColumn::Cell textCell(Function get)
{
    return [get](Resource& resource, int role) {
        return role == Qt::DisplayRole ? QVariant(std::invoke(get, static_cast<Kind&>(resource))) : QVariant();
    };
}

/// Shows the `CachedImage` that a function of `Kind` returns: `pictureCell<Mod>(&Mod::icon)`.
template <typename Kind, typename Function>
ResourceColumn::Cell pictureCell(Function get)
{
    return [get](Resource& resource, int role) -> QVariant {
        if (role == Qt::SizeHintRole)
            return QSize(32, 32);
        if (role != Qt::DecorationRole)
            return {};
        return std::invoke(get, static_cast<Kind&>(resource), QSize(), Qt::KeepAspectRatio);
    };
}
