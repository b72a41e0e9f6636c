// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QCollator>
#include <QSortFilterProxyModel>

/// The instances by group and, within a group, as the player wants them sorted. Gives icons in place of their keys.
class InstanceProxyModel : public QSortFilterProxyModel
{
    Q_OBJECT

public:
    explicit InstanceProxyModel(QObject* parent = nullptr);

    QVariant data(const QModelIndex& index, int role = Qt::DisplayRole) const override;

protected:
    bool lessThan(const QModelIndex& left, const QModelIndex& right) const override;

private:
    bool subSortLessThan(const QModelIndex& left, const QModelIndex& right) const;

    QCollator m_collator;
};
