// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QMap>
#include <QSet>
#include <QStringList>

class QJsonValue;

/// Which instance of a folder is in which group, and the file in that folder that keeps it. An instance has the name of
/// its own folder here. It is in one group or in none, which is the one without a name; a group lives as long as it has
/// members.
///
/// Changes stay in the memory until `save`. For everybody but `InstanceList`, that list is the way to the groups: it
/// saves them and tells the views.
class InstanceGroups
{
public:
    explicit InstanceGroups(const QString& instancesFolder);

    /// In the order of the alphabet.
    QStringList names() const;
    QString groupOf(const QString& id) const { return m_groups.value(id); }
    void setGroup(const QString& id, const QString& group);

    // These return the members of the group, which are elsewhere now.

    /// The name of another group joins the two.
    QSet<QString> rename(const QString& from, const QString& to);
    QSet<QString> dissolve(const QString& group);

    bool isCollapsed(const QString& group) const { return m_collapsed.contains(group); }
    void setCollapsed(const QString& group, bool collapsed);

    QString path() const { return m_path; }
    /// Reads the file, unless it has been read. Until that succeeds, the groups are those that were set here.
    void load();
    bool isLoaded() const { return m_isLoaded; }
    /// Writes the groups of the instances that exist. A file that `load` could not read is kept under another name.
    bool save(const QSet<QString>& existingIds);

private:
    void readGroup(const QString& name, const QJsonValue& group);

    QString m_path;
    QMap<QString, QString> m_groups; ///< by id, also for ids without a folder
    QSet<QString> m_collapsed;
    bool m_isLoaded = false; ///< off while the file may hold groups that are not known here
};
