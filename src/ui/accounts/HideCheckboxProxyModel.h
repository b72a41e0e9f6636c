// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QIdentityProxyModel>

/// A list without its check boxes, for where a choice is made by selecting.
class HideCheckboxProxyModel : public QIdentityProxyModel
{
public:
    using QIdentityProxyModel::QIdentityProxyModel;

    QVariant data(const QModelIndex& index, int role) const override
    {
        return role == Qt::CheckStateRole ? QVariant() : QIdentityProxyModel::data(index, role);
    }
};
