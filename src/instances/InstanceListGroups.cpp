// SPDX-License-Identifier: GPL-3.0-or-later
// The groups of `InstanceList`, and the file that keeps them.
#include "instances/InstanceList.h"

#include "core/FileSystem.h"
#include "core/Json.h"

namespace {

constexpr char groupFileName[] = "instgroups.json";
constexpr int groupFileVersion = 1;

} // namespace

QString InstanceList::getInstanceGroup(const QString& id) const
{
    const BaseInstance* instance = getInstanceById(id);
    return instance ? m_instanceGroups.value(instance->id()) : QString();
}

void InstanceList::setInstanceGroup(const QString& id, const QString& group)
{
    const BaseInstance* instance = getInstanceById(id);
    if (!instance) {
        qDebug() << "Attempt to set a null instance's group";
        return;
    }
    const auto current = m_instanceGroups.constFind(instance->id());
    if (current != m_instanceGroups.constEnd() && *current == group)
        return;
    storeGroup(instance->id(), group);
    reportGroupChange(rowOf(instance));
    saveGroupList();
}

void InstanceList::deleteGroup(const QString& name)
{
    m_groupCounts.remove(name);
    m_collapsedGroups.remove(name);
    qDebug() << "Delete group" << name;

    bool removed = false;
    for (int row = 0; row < count(); ++row) {
        const QString id = at(row)->id();
        if (m_instanceGroups.value(id) != name)
            continue;
        m_instanceGroups.remove(id);
        qDebug() << "Remove" << id << "from group" << name;
        reportGroupChange(row);
        removed = true;
    }
    if (removed)
        saveGroupList();
}

void InstanceList::renameGroup(const QString& from, const QString& to)
{
    m_groupCounts.remove(from);
    if (m_collapsedGroups.remove(from))
        m_collapsedGroups.insert(to);
    qDebug() << "Rename group" << from << "to" << to;

    bool moved = false;
    for (int row = 0; row < count(); ++row) {
        const QString id = at(row)->id();
        if (m_instanceGroups.value(id) != from)
            continue;
        m_instanceGroups.insert(id, to);
        increaseGroupCount(to);
        qDebug() << "Set" << id << "group to" << to;
        reportGroupChange(row);
        moved = true;
    }
    if (moved)
        saveGroupList();
}

void InstanceList::on_GroupStateChanged(const QString& group, bool collapsed)
{
    qDebug() << "Group" << group << (collapsed ? "collapsed" : "expanded");
    if (collapsed)
        m_collapsedGroups.insert(group);
    else
        m_collapsedGroups.remove(group);
    saveGroupList();
}

void InstanceList::storeGroup(const QString& id, const QString& group)
{
    increaseGroupCount(group); // first, so that a group stays collapsed when its only member comes anew
    decreaseGroupCount(m_instanceGroups.value(id));
    m_instanceGroups.insert(id, group);
}

void InstanceList::removeFromGroup(const QString& id)
{
    decreaseGroupCount(m_instanceGroups.take(id));
}

void InstanceList::increaseGroupCount(const QString& group)
{
    if (!group.isEmpty())
        ++m_groupCounts[group];
}

void InstanceList::decreaseGroupCount(const QString& group)
{
    if (group.isEmpty())
        return;
    if (m_groupCounts.value(group) > 1) {
        --m_groupCounts[group];
        return;
    }
    m_groupCounts.remove(group);
    m_collapsedGroups.remove(group);
}

void InstanceList::reportGroupChange(int row)
{
    const QModelIndex changed = index(row);
    emit dataChanged(changed, changed, {InstanceGroupRole});
}

void InstanceList::saveGroupList()
{
    qDebug() << "Will save group list now.";
    if (!m_instancesProbed) {
        qDebug() << "Group saving prevented because we don't know the full list of instances yet.";
        return;
    }

    QMap<QString, QStringList> members;
    for (auto it = m_instanceGroups.constBegin(); it != m_instanceGroups.constEnd(); ++it) {
        if (it.value().isEmpty())
            continue;
        if (m_discoveredIds.contains(it.key()))
            members[it.value()] += it.key();
        else
            qDebug() << "Skipping saving missing instance" << it.key() << "to groups list.";
    }
    QJsonObject groups;
    for (auto it = members.constBegin(); it != members.constEnd(); ++it) {
        groups.insert(it.key(), QJsonObject{{"hidden", m_collapsedGroups.contains(it.key())},
                                            {"instances", QJsonArray::fromStringList(it.value())}});
    }
    QJsonObject root{{"formatVersion", QString::number(groupFileVersion)}, {"groups", groups}};
    if (m_collapsedGroups.contains(QString()))
        root.insert("ungrouped", QJsonObject{{"hidden", true}});

    const WatchPause pause(*this);
    const QString path = FS::PathCombine(m_folder, groupFileName);
    if (!m_groupsLoaded && !FS::keepDamagedFile(path))
        return;
    try {
        FS::write(path, QJsonDocument(root).toJson());
        m_groupsLoaded = true;
        qDebug() << "Group list saved.";
    } catch (const FS::FileSystemException& error) {
        qCritical() << "Failed to write instance group file :" << error.what();
    }
}

void InstanceList::loadGroupList()
{
    qDebug() << "Will load group list now.";
    const QString path = FS::PathCombine(m_folder, groupFileName);
    if (!QFileInfo::exists(path))
        return;

    QByteArray text;
    try {
        text = FS::read(path);
    } catch (const FS::FileSystemException& error) {
        qCritical() << "Failed to read instance group file :" << error.what();
        return;
    }
    QJsonParseError parseError;
    const QJsonDocument document = QJsonDocument::fromJson(text, &parseError);
    if (parseError.error != QJsonParseError::NoError) {
        qCritical() << QString("Failed to parse instance group file: %1 at offset %2")
                           .arg(parseError.errorString(), QString::number(parseError.offset));
        return;
    }
    if (!document.isObject()) {
        qWarning() << "Invalid group file. Root entry should be an object.";
        return;
    }
    if (document["formatVersion"].toVariant().toInt() != groupFileVersion)
        return;
    if (!document["groups"].isObject()) {
        qWarning() << "Invalid group list JSON: 'groups' should be an object.";
        return;
    }

    m_instanceGroups.clear();
    m_groupCounts.clear();
    const QJsonObject groups = document["groups"].toObject();
    for (auto it = groups.constBegin(); it != groups.constEnd(); ++it)
        readGroup(it.key(), it.value());
    if (document["ungrouped"]["hidden"].toBool())
        m_collapsedGroups.insert(QString());
    m_groupsLoaded = true;
    qDebug() << "Group list loaded.";
}

void InstanceList::readGroup(const QString& name, const QJsonValue& group)
{
    if (name.isEmpty()) {
        qWarning() << "Redundant empty group found";
        return;
    }
    if (!group.isObject()) {
        qWarning() << QString("Group '%1' in the group list should be an object").arg(name);
        return;
    }
    if (!group["instances"].isArray()) {
        qWarning() << QString("Group '%1' in the group list is invalid. It should contain an array called 'instances'.")
                          .arg(name);
        return;
    }

    if (group["hidden"].toBool())
        m_collapsedGroups.insert(name);
    for (const QJsonValue& id : group["instances"].toArray()) {
        m_instanceGroups.insert(id.toString(), name);
        increaseGroupCount(name);
    }
}
