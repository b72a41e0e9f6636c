// SPDX-License-Identifier: GPL-3.0-or-later
#include "instances/InstanceList.h"

#include <QMimeData>

#include <algorithm>

namespace {

// Answers lookups on the loaded instances and presents them to Qt's views as a flat model. The
// vector `m_instances` defines the row order, and `at`, `rowOf` and `index` convert between row,
// pointer and model index. Callers find an instance by id or uuid through a hash that is built on
// demand. Edits reach an instance through `setData`, and its change signals return to the views
// through `propertiesChanged`. Drag and drop carries the id of a single instance.
constexpr char instanceMimeType[] = "application/x-instanceid";

} // namespace

void InstanceList::saveNow()
{
    for (const auto& instance : m_instances) {
        const bool isPlayed = instance->isRunning() && instance->lastTimePlayed() > 0;
        // The running state must end before the save below, so that the added play time is part of
        // what gets saved.
        if (isPlayed)
            instance->setMinecraftRunning(false); // adds the play time now, as the launcher ends before the game
        instance->saveNow();
    }
}

BaseInstance* InstanceList::getInstanceById(const QString& id) const
{
    // `appendInstances` and `removeFromList` clear the hash, and the next lookup refills it. Code
    // that gives a listed instance another uuid must clear it too, or the old key stays in use.
    if (m_instancesById.isEmpty()) {
        for (const auto& instance : m_instances) {
            for (const QString& key : {instance->id(), instance->uuid()}) {
                if (!m_instancesById.contains(key)) // two links to one folder share its uuid
                    m_instancesById.insert(key, instance.get());
            }
        }
    }
    // An unknown key gives a null pointer, the default for the hash's value type.
    return m_instancesById.value(id);
}

BaseInstance* InstanceList::getInstanceByManagedName(const QString& managedName, const QString& type) const
{
    // A copied instance has the launch time of its original until it is played.
    const auto isBefore = [this](const BaseInstance& a, const BaseInstance& b) {
        // The later launch wins: with launches at 500, 900 and 900, the second instance replaces
        // the first, and the third replaces the second only if `isOriginal` says so.
        return a.lastLaunch() != b.lastLaunch() ? a.lastLaunch() > b.lastLaunch() : isOriginal(a, b);
    };
    BaseInstance* found = nullptr;
    for (const auto& instance : m_instances) {
        const bool hasType = type.isEmpty() || instance->getManagedPackType() == type;
        // Without the check for an empty name, a search for "" would find instances whose pack
        // name is empty.
        if (!managedName.isEmpty() && hasType && instance->getManagedPackName() == managedName &&
            (!found || isBefore(*instance, *found)))
            found = instance.get();
    }
    return found;
}

QModelIndex InstanceList::getInstanceIndexById(const QString& id) const
{
    const BaseInstance* instance = getInstanceById(id);
    return instance ? index(rowOf(instance)) : QModelIndex();
}

QStringList InstanceList::getLinkedInstancesById(const QString& id) const
{
    QStringList linked;
    for (const auto& instance : m_instances) {
        if (instance->isLinkedToInstanceId(id))
            linked += instance->id();
    }
    return linked;
}

int InstanceList::getTotalPlayTime() const
{
    qint64 seconds = 0;
    for (const auto& instance : m_instances)
        seconds += instance->totalTimePlayed();
    return int(seconds);
}

/// Returns -1 for an instance that is not in the list.
int InstanceList::rowOf(const BaseInstance* instance) const
{
    const auto it = std::find_if(m_instances.begin(), m_instances.end(),
                                 [instance](const auto& other) { return other.get() == instance; });
    return it == m_instances.end() ? -1 : int(it - m_instances.begin());
}

void InstanceList::propertiesChanged(BaseInstance* instance)
{
    // An instance can still signal while `removeFromList` is dropping it, when it has already left
    // `m_instances`. `rowOf` then gives -1, `index` makes that invalid, and the views hear
    // nothing.
    if (const QModelIndex changed = index(rowOf(instance)); changed.isValid())
        emit dataChanged(changed, changed);
}

QModelIndex InstanceList::index(int row, int column, const QModelIndex&) const
{
    // The index also stores the address of the instance, so an old index differs from a new one
    // for the same row once another instance has moved there.
    return row >= 0 && row < count() ? createIndex(row, column, at(row)) : QModelIndex();
}

// Views may hold indexes from before a removal, whose row is now past the end. `at` does not check
// its argument, so `data` and `setData` ask here first.
bool InstanceList::isListed(const QModelIndex& index) const
{
    return index.isValid() && index.model() == this && index.row() < count();
}

int InstanceList::rowCount(const QModelIndex&) const
{
    return count();
}

QVariant InstanceList::data(const QModelIndex& index, int role) const
{
    if (!isListed(index))
        return {};
    BaseInstance* const instance = at(index.row());
    switch (role) {
    case Qt::DisplayRole:
    case Qt::EditRole:
        return instance->name();
    case Qt::AccessibleTextRole:
        return tr("%1 Instance").arg(instance->name());
    case Qt::ToolTipRole:
        return instance->instanceRoot();
    case Qt::DecorationRole:
        // This is the key of the icon, not an image, so whoever draws the item has to look the
        // icon up.
        return instance->iconKey();
    case InstanceGroupRole:
        return m_groups.groupOf(instance->id());
    case InstancePointerRole:
        return QVariant::fromValue<void*>(instance);
    case InstanceIdRole:
        return instance->id();
    default:
        return {};
    }
}

bool InstanceList::setData(const QModelIndex& index, const QVariant& value, int role)
{
    if (role != Qt::EditRole || !isListed(index))
        return false;
    BaseInstance* const instance = at(index.row());
    const QString name = value.toString();
    // An unchanged name counts as success, but leaves the instance untouched.
    if (name != instance->name())
        instance->setName(name);
    return true;
}

Qt::ItemFlags InstanceList::flags(const QModelIndex& index) const
{
    return isListed(index) ? Qt::ItemIsEnabled | Qt::ItemIsSelectable | Qt::ItemIsEditable : Qt::NoItemFlags;
}

QStringList InstanceList::mimeTypes() const
{
    return QAbstractListModel::mimeTypes() << instanceMimeType;
}

QMimeData* InstanceList::mimeData(const QModelIndexList& indexes) const
{
    QMimeData* data = QAbstractListModel::mimeData(indexes);
    // The base class returns null for an empty list of indexes. With two or more indexes the
    // format is left out, so `canDropMimeData` refuses the drop.
    if (data && indexes.size() == 1)
        data->setData(instanceMimeType, indexes.first().data(InstanceIdRole).toString().toUtf8());
    return data;
}

bool InstanceList::canDropMimeData(const QMimeData* data, Qt::DropAction, int, int, const QModelIndex&) const
{
    return data && data->hasFormat(instanceMimeType);
}

/// Only accepts the drop: the view moves the instance into the group.
bool InstanceList::dropMimeData(const QMimeData* data, Qt::DropAction action, int row, int column,
                                const QModelIndex& parent)
{
    return canDropMimeData(data, action, row, column, parent);
}
