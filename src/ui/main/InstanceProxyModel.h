// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QCollator>
#include <QSortFilterProxyModel>

/// Sorts the instances by group, and then in the order that the player has chosen. Returns icons for their keys.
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
