// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "meta/BaseVersionList.h"

class JavaListLoadTask;

/// The Java runtimes found on this machine. Only `load` starts the search.
class JavaInstallList : public BaseVersionList
{
    Q_OBJECT

public:
    enum class Status { NotLoaded, Loading, Loaded };

    /// `onlyManaged` limits the list to runtimes that the launcher installed.
    explicit JavaInstallList(QObject* parent = nullptr, bool onlyManaged = false);
    ~JavaInstallList() override;

    /// Searches again. The old entries are kept until the search has ended.
    void load();
    /// Calls `load`. Returns the running task, or null if it has already ended.
    Task::Ptr getLoadTask(bool forceReload = true) override;
    /// Null unless the list is loading.
    Task::Ptr getCurrentTask() const;
    bool isLoaded() override { return m_status == Status::Loaded; }

    BaseVersion::Ptr at(int row) const override { return m_versions.at(row); }
    int count() const override { return int(m_versions.size()); }
    QVariant data(const QModelIndex& index, int role) const override;
    QList<int> providesRoles() const override;
    void sortVersions() override;

public slots:
    void updateListData(QList<BaseVersion::Ptr> versions) override;

private:
    Status m_status = Status::NotLoaded;
    shared_qobject_ptr<JavaListLoadTask> m_loadTask;
    QList<BaseVersion::Ptr> m_versions; ///< each a `JavaInstall`
    const bool m_onlyManaged;
};
