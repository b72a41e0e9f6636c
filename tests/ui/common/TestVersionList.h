// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "meta/BaseVersionList.h"

/// Versions with the given roles. The test provides the task that loads them.
class TestVersionList : public BaseVersionList
{
public:
    using Roles = QHash<int, QVariant>;

    // The roles of the base class come first, then the extra ones. Both lists may be left out,
    // which gives an empty list of versions.
    explicit TestVersionList(const QList<Roles>& versions = {}, const QList<int>& moreRoles = {})
        : m_providedRoles(BaseVersionList::providesRoles() + moreRoles)
    {
        setVersions(versions);
    }

    void setVersions(const QList<Roles>& versions)
    {
        // The reset encloses the whole exchange, so views drop their old indexes. Pointers that
        // at() gave out earlier keep the old versions alive.
        beginResetModel();
        m_versions.clear();
        for (const Roles& roles : versions)
            m_versions.append(std::make_shared<Version>(roles));
        endResetModel();
    }

    void append(const Roles& roles)
    {
        // First and last row are both the old count, as one row is added at the end: with three
        // versions, row 3.
        beginInsertRows({}, count(), count());
        m_versions.append(std::make_shared<Version>(roles));
        endInsertRows();
    }

    void remove(int row)
    {
        beginRemoveRows({}, row, row);
        m_versions.removeAt(row);
        endRemoveRows();
    }

    void change(int row, int role, const QVariant& value)
    {
        // Changes the shared object in place, so whoever holds this version from at() sees the new
        // value too.
        m_versions.at(row)->m_roles.insert(role, value);
        emit dataChanged(index(row), index(row), {role});
    }

    Task::Ptr getLoadTask(bool forceReload) override
    {
        // Only notes the call. The same task is returned whether or not the load is forced, and it
        // is null until the test sets one.
        m_loads.append(forceReload);
        return m_loadTask;
    }
    bool isLoaded() override { return m_loaded; }
    BaseVersion::Ptr at(int row) const override { return m_versions.at(row); }
    int count() const override { return int(m_versions.size()); }
    QList<int> providesRoles() const override { return m_providedRoles; }
    // Does nothing, so rows stay in the order in which the test gave them.
    void sortVersions() override {}
    void updateListData(QList<BaseVersion::Ptr>) override {}

    QVariant data(const QModelIndex& index, int role) const override
    {
        // A role that the test did not set gives an invalid value, and the base class answers
        // instead.
        const QVariant value = m_versions.at(index.row())->m_roles.value(role);
        return value.isValid() ? value : BaseVersionList::data(index, role);
    }

    bool m_loaded = true;
    Task::Ptr m_loadTask;
    QList<bool> m_loads; ///< for each call, whether it was forced
    QList<int> m_providedRoles;

private:
    struct Version : BaseVersion
    {
        explicit Version(const Roles& roles) : m_roles(roles) {}
        QString descriptor() const override { return m_roles.value(VersionRole).toString(); }
        QString name() const override { return descriptor(); }
        QString typeString() const override { return m_roles.value(TypeRole).toString(); }

        Roles m_roles;
    };

    QList<std::shared_ptr<Version>> m_versions;
};
