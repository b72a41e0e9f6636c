// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QIdentityProxyModel>

/// Hides the check boxes of a list in which the player only selects a row.
class HideCheckboxProxyModel : public QIdentityProxyModel
{
public:
    using QIdentityProxyModel::QIdentityProxyModel;

    QVariant data(const QModelIndex& index, int role) const override
    {
        return role == Qt::CheckStateRole ? QVariant() : QIdentityProxyModel::data(index, role);
    }
};
