// SPDX-License-Identifier: GPL-3.0-or-later
// The functions of `InstanceList` for groups. They save each change, and notify the views.
#include "instances/InstanceList.h"

#include "core/UnsavedFiles.h"

// Changes go to `m_groups` first, and then through `commitGroupChange`, which tells the views
// about the affected rows and saves once at the end. Collapsing a group skips that step, as no
// instance changes its group. Saving only happens once the instances folder was read and while it
// is still the same one.
QString InstanceList::getInstanceGroup(const QString& id) const
{
    const BaseInstance* instance = getInstanceById(id);
    return instance ? m_groups.groupOf(instance->id()) : QString();
}

void InstanceList::setInstanceGroup(const QString& id, const QString& group)
{
    const BaseInstance* instance = getInstanceById(id);
    if (!instance) {
        qDebug() << "Attempt to set a null instance's group";
        return;
    }
    if (m_groups.groupOf(instance->id()) == group)
        return;
    // Groups are stored by id, but the caller may have passed a uuid, so the id of the found
    // instance is used.
    m_groups.setGroup(instance->id(), group);
    commitGroupChange({instance->id()});
}

void InstanceList::deleteGroup(const QString& name)
{
    qDebug() << "Delete group" << name;
    commitGroupChange(m_groups.dissolve(name));
}

void InstanceList::renameGroup(const QString& from, const QString& to)
{
    qDebug() << "Rename group" << from << "to" << to;
    commitGroupChange(m_groups.rename(from, to));
}

void InstanceList::commitGroupChange(const QSet<QString>& ids)
{
    // An empty set means that no instance was affected, so nothing is sent or saved.
    if (ids.isEmpty())
        return;
    for (int row = 0; row < count(); ++row) {
        if (!ids.contains(at(row)->id()))
            continue;
        qDebug() << "Set" << at(row)->id() << "group to" << m_groups.groupOf(at(row)->id());
        const QModelIndex changed = index(row);
        emit dataChanged(changed, changed, {InstanceGroupRole});
    }
    saveGroupList();
}

void InstanceList::on_GroupStateChanged(const QString& group, bool collapsed)
{
    qDebug() << "Group" << group << (collapsed ? "collapsed" : "expanded");
    m_groups.setCollapsed(group, collapsed);
    saveGroupList();
}

void InstanceList::loadGroupList()
{
    m_groups.load();
}

void InstanceList::saveGroupList()
{
    qDebug() << "Will save group list now.";
    // `m_discoveredIds`, which is passed to the save below, only fits the current folder after
    // `discoverInstances` has run.
    if (!m_instancesProbed) {
        qDebug() << "Group saving prevented because we don't know the full list of instances yet.";
        return;
    }
    // Saving would recreate a missing folder, or overwrite the groups of another one in its place.
    if (!isFolderStillPresent())
        return;
    if (!m_groups.save(m_discoveredIds))
        UnsavedFiles::report(this, m_groups.path(), [this] { saveGroupList(); });
    // The save may have touched the watched folder, which would otherwise cause a reload of the
    // list.
    ignoreOwnWrites();
}
