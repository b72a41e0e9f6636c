// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "meta/BaseVersionList.h"

namespace Meta {
class Version;
}

namespace Java {

/// The runtimes of one Java version that the launcher can download for this machine, newest first.
class VersionList : public BaseVersionList
{
    Q_OBJECT

public:
    explicit VersionList(std::shared_ptr<Meta::Version> version, QObject* parent = nullptr);

    Task::Ptr getLoadTask(bool forceReload) override;
    bool isLoaded() override;
    bool needsServer() const override { return true; }
    BaseVersion::Ptr at(int row) const override { return m_runtimes.at(row); }
    int count() const override { return int(m_runtimes.size()); }
    QVariant data(const QModelIndex& index, int role) const override;
    QList<int> providesRoles() const override;

    /// Fills the list again from the data of the version.
    void sortVersions() override;

public slots:
    void updateListData(QList<BaseVersion::Ptr>) override {}

private:
    const std::shared_ptr<Meta::Version> m_version;
    QList<BaseVersion::Ptr> m_runtimes; ///< each is a `Java::Metadata`
};

} // namespace Java
