// SPDX-License-Identifier: GPL-3.0-or-later
#include "instances/InstanceGroups.h"

#include "core/FileSystem.h"
#include "core/Json.h"

namespace {

// Keeps in memory which instance is in which group and which groups are collapsed, and converts
// that to and from a JSON file. In memory each instance id maps to its group name, while the file
// lists the members under each group, so saving and loading turn the relation round. Edits change
// only the memory until `save` is called. `load` should run before that: until it has succeeded,
// `save` has to back up the file before it may replace it.
constexpr int groupFileVersion = 1;

} // namespace

InstanceGroups::InstanceGroups(const QString& instancesFolder)
    : m_path(FS::PathCombine(instancesFolder, "instgroups.json"))
{
}

QStringList InstanceGroups::names() const
{
    // Has one entry per instance, so a group with three members appears three times until the
    // duplicates are removed.
    QStringList names = m_groups.values();
    names.sort();
    names.removeDuplicates();
    return names;
}

void InstanceGroups::setGroup(const QString& id, const QString& group)
{
    // `take` also removes the entry, so an empty `group` leaves the instance without one. `old` is
    // empty if it had none.
    const QString old = m_groups.take(id);
    if (!group.isEmpty())
        m_groups.insert(id, group);
    // Searched after the insertion, so that putting the only member of a collapsed group into the
    // same group again keeps it collapsed.
    const bool hasMembers = std::find(m_groups.cbegin(), m_groups.cend(), old) != m_groups.cend();
    if (!old.isEmpty() && !hasMembers)
        m_collapsed.remove(old);
}

QSet<QString> InstanceGroups::rename(const QString& from, const QString& to)
{
    // Must come before the members move, as `setGroup` drops the collapsed mark together with the
    // last member.
    if (m_collapsed.remove(from))
        m_collapsed.insert(to);
    // A copy of the ids, because `setGroup` changes the map during the loop.
    const QStringList members = m_groups.keys(from);
    for (const QString& id : members)
        setGroup(id, to);
    return {members.begin(), members.end()};
}

QSet<QString> InstanceGroups::dissolve(const QString& group)
{
    // Otherwise `rename` would pass the mark on to the empty name, which collapses the instances
    // without a group.
    m_collapsed.remove(group);
    return rename(group, {});
}

void InstanceGroups::setCollapsed(const QString& group, bool collapsed)
{
    if (collapsed)
        m_collapsed.insert(group);
    else
        m_collapsed.remove(group);
}

bool InstanceGroups::save(const QSet<QString>& existingIds)
{
    QMap<QString, QStringList> members;
    for (auto it = m_groups.constBegin(); it != m_groups.constEnd(); ++it) {
        // Skipped ids stay in `m_groups`. A group whose members are all missing is not written.
        if (existingIds.contains(it.key()))
            members[it.value()] += it.key();
        else
            qDebug() << "Skipping saving missing instance" << it.key() << "to groups list.";
    }
    QJsonObject groups;
    for (auto it = members.constBegin(); it != members.constEnd(); ++it) {
        groups.insert(it.key(), QJsonObject{{"hidden", isCollapsed(it.key())},
                                            {"instances", QJsonArray::fromStringList(it.value())}});
    }
    QJsonObject root{{"formatVersion", QString::number(groupFileVersion)}, {"groups", groups}};
    if (isCollapsed({}))
        root.insert("ungrouped", QJsonObject{{"hidden", true}});

    // A successful backup counts as loaded, so later saves make no further one. If it fails, the
    // file is left as it is.
    m_isLoaded = m_isLoaded || FS::backUpDamagedFile(m_path);
    if (!m_isLoaded)
        return false;
    try {
        FS::write(m_path, QJsonDocument(root).toJson());
    } catch (const FS::FileSystemException& error) {
        qCritical() << "Failed to write instance group file :" << error.what();
        return false;
    }
    qDebug() << "Group list saved.";
    return true;
}

void InstanceGroups::load()
{
    if (m_isLoaded)
        return;
    qDebug() << "Will load group list now.";
    if (!QFileInfo::exists(m_path))
        return;

    QByteArray text;
    try {
        text = FS::read(m_path);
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
    // A missing version gives 0 and ends here too. `m_isLoaded` stays off, so `save` backs the
    // file up first.
    if (document["formatVersion"].toVariant().toInt() != groupFileVersion)
        return;
    if (!document["groups"].isObject()) {
        qWarning() << "Invalid group list JSON: 'groups' should be an object.";
        return;
    }

    // Only reached when the outer structure is valid, so the failures above keep the current
    // groups.
    m_groups.clear();
    const QJsonObject groups = document["groups"].toObject();
    for (auto it = groups.constBegin(); it != groups.constEnd(); ++it)
        readGroup(it.key().simplified(), it.value());
    if (document["ungrouped"]["hidden"].toBool())
        m_collapsed.insert(QString());
    m_isLoaded = true;
    qDebug() << "Group list loaded.";
}

// An invalid group is skipped with a warning, and the others are still read.
void InstanceGroups::readGroup(const QString& name, const QJsonValue& group)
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

    // Names that only differ in white space are one group, which is expanded if one of them was.
    if (!group["hidden"].toBool())
        m_collapsed.remove(name);
    else if (m_groups.key(name).isEmpty())
        m_collapsed.insert(name);
    // Comes after the check above, which takes a group with members as one already read. An id
    // listed in several groups ends up in the last one read.
    for (const QJsonValue& id : group["instances"].toArray())
        m_groups.insert(id.toString(), name);
}
