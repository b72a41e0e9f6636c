// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QHash>
#include <QIcon>
#include <QSortFilterProxyModel>

/// Sorts the worlds, and loads the icons that the game has saved for them.
class WorldListProxyModel : public QSortFilterProxyModel
{
    Q_OBJECT

public:
    explicit WorldListProxyModel(QObject* parent = nullptr);

    QVariant data(const QModelIndex& index, int role = Qt::DisplayRole) const override;

private:
    mutable QHash<QString, QIcon> m_icons; ///< by file; only of worlds that were shown
};
