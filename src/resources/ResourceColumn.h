// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "resources/Resource.h"

#include <QHeaderView>
#include <QPixmap>

#include <functional>

/// One column of a list of resources. Most only say by what they sort, and their cells then show that, in the same way
/// in all lists:
///
///     {"Size", tr("Size"), tr("The size of the mod."), SortType::SIZE}
struct ResourceColumn
{
    /// What a cell shows for a role of `Qt::ItemDataRole`.
    using Cell = std::function<QVariant(Resource& resource, int role)>;

    QString name; ///< in English, by which settings know the column
    QString title;
    QString toolTip = {}; ///< of the title
    SortType sortKey = SortType::NAME;
    Cell cell = {}; ///< only for what `sortKey` does not tell
    bool isHideable = true;
    QHeaderView::ResizeMode resizeMode = QHeaderView::Interactive;
    QSize titleSize = {}; ///< at least
};

/// A text or number that a function of `Kind` gives: `textCell<Mod>(&Mod::version)`.
template <typename Kind, typename Function>
ResourceColumn::Cell textCell(Function get)
{
    return [get](Resource& resource, int role) {
        return role == Qt::DisplayRole ? QVariant(std::invoke(get, static_cast<Kind&>(resource))) : QVariant();
    };
}

/// A picture that a function of `Kind` gives for a size and a way to fill it: `pictureCell<Mod>(&Mod::icon)`.
template <typename Kind, typename Function>
ResourceColumn::Cell pictureCell(Function get)
{
    return [get](Resource& resource, int role) -> QVariant {
        constexpr QSize size(32, 32);
        if (role == Qt::SizeHintRole)
            return size;
        if (role != Qt::DecorationRole)
            return {};
        return std::invoke(get, static_cast<Kind&>(resource), size, Qt::KeepAspectRatioByExpanding);
    };
}
