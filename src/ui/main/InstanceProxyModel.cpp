// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/InstanceProxyModel.h"

#include "appearance/IconList.h"
#include "core/AppServices.h"
#include "core/SettingsObject.h"
#include "instances/InstanceList.h"

namespace {

/// Avoids the C locale, where a `QCollator` can neither sort by numbers nor ignore case.
QLocale localeForSorting()
{
    const QLocale system = QLocale::system();
    return system.language() == QLocale::C ? QLocale(QLocale::English) : system;
}

// Valid for indexes of the instance list, which keep the instance in their internal pointer. An
// index of the proxy holds something else there and must be mapped to the source first.
BaseInstance* instanceAtSourceIndex(const QModelIndex& index)
{
    return static_cast<BaseInstance*>(index.internalPointer());
}

} // namespace

InstanceProxyModel::InstanceProxyModel(QObject* parent) : QSortFilterProxyModel(parent), m_collator(localeForSorting())
{
    // Compares digits as numbers, so "Pack 2" comes before "Pack 10".
    m_collator.setNumericMode(true);
    m_collator.setCaseSensitivity(Qt::CaseInsensitive);
}

// The source returns the key of an icon for the decoration role, and the view needs the icon
// itself.
QVariant InstanceProxyModel::data(const QModelIndex& index, int role) const
{
    const QVariant data = QSortFilterProxyModel::data(index, role);
    return role == Qt::DecorationRole ? AppServices::instance()->icons()->getIcon(data.toString()) : data;
}

// Qt passes indexes of the source model, as subSortLessThan() requires. Groups that the locale
// considers equal are sorted together, like a single group.
bool InstanceProxyModel::lessThan(const QModelIndex& left, const QModelIndex& right) const
{
    const QString leftGroup = left.data(InstanceList::InstanceGroupRole).toString();
    const QString rightGroup = right.data(InstanceList::InstanceGroupRole).toString();
    const int order = leftGroup == rightGroup ? 0 : QString::localeAwareCompare(leftGroup, rightGroup);
    return order == 0 ? subSortLessThan(left, right) : order < 0;
}

bool InstanceProxyModel::subSortLessThan(const QModelIndex& left, const QModelIndex& right) const
{
    const BaseInstance* leftInstance = instanceAtSourceIndex(left);
    const BaseInstance* rightInstance = instanceAtSourceIndex(right);
    // The later launch counts as less, which puts the latest first in ascending order. Equal
    // values are not less in either direction, as sorting demands.
    if (AppServices::instance()->settings()->get("InstSortMode").toString() == "LastLaunch")
        return leftInstance->lastLaunch() > rightInstance->lastLaunch();
    return m_collator.compare(leftInstance->name(), rightInstance->name()) < 0;
}
