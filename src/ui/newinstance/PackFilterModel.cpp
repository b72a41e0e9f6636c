// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/newinstance/PackFilterModel.h"

// Keeps the rows sorted by column 0, and sorts and filters again when a sort order is set or the
// trimmed search term changes.
PackFilterModel::PackFilterModel(QObject* parent) : QSortFilterProxyModel(parent)
{
    sort(0);
}

void PackFilterModel::setSorting(const QString& name)
{
    m_sorting = name;
    invalidate();
}

void PackFilterModel::setSearchTerm(const QString& term)
{
    if (m_searchTerm == term.trimmed())
        return;
    m_searchTerm = term.trimmed();
    invalidate();
}
