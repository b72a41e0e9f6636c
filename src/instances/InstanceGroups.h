// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QMap>
#include <QSet>
#include <QStringList>

class QJsonValue;

/// The groups of the instances in a folder, stored in a file there. Instances are identified by the names of their
/// folders. Each one is in one group or in none, which has an empty name. A group exists as long as it has members.
///
/// Changes are stored by `save`. Only `InstanceList` should use this class, as it saves the groups and notifies the
/// views.
class InstanceGroups
{
public:
    explicit InstanceGroups(const QString& instancesFolder);

    /// Sorted alphabetically.
    QStringList names() const;
    QString groupOf(const QString& id) const { return m_groups.value(id); }
    void setGroup(const QString& id, const QString& group);

    /// Merges the groups when there is already one with the new name. Returns the ids of the members of `from`.
    QSet<QString> rename(const QString& from, const QString& to);
    /// Returns the ids of the former members.
    QSet<QString> dissolve(const QString& group);

    bool isCollapsed(const QString& group) const { return m_collapsed.contains(group); }
    void setCollapsed(const QString& group, bool collapsed);

    QString path() const { return m_path; }
    /// Reads the file, unless that has already succeeded. On errors, keeps the current groups.
    void load();
    bool isLoaded() const { return m_isLoaded; }
    /// Writes the groups of the existing instances. First backs up a file that `load` could not read.
    bool save(const QSet<QString>& existingIds);

private:
    void readGroup(const QString& name, const QJsonValue& group);

    QString m_path;
    QMap<QString, QString> m_groups; ///< by instance id; the instance may no longer exist
    QSet<QString> m_collapsed;
    bool m_isLoaded = false; ///< off while the file may contain groups that were not read
};
