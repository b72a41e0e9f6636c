// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "meta/BaseEntity.h"

#include <QAbstractListModel>
#include <QHash>

namespace Meta {

class Version;
class VersionList;

/// The packages of the metadata service: the game, the loaders, Java runtimes. The application has one index for the
/// whole run. Packages are never removed, and `get` adds a row for an unknown one. When the player enters another
/// server, all documents have to be loaded again.
class Index : public QAbstractListModel, public BaseEntity
{
    Q_OBJECT

public:
    using VersionListPtr = std::shared_ptr<VersionList>;
    using VersionPtr = std::shared_ptr<Version>;

    enum Roles { PackageUidRole = Qt::UserRole, PackageNameRole, VersionListPtrRole };

    explicit Index(QObject* parent = nullptr);
    explicit Index(const QList<VersionListPtr>& lists, QObject* parent = nullptr);
    ~Index() override;

    int rowCount(const QModelIndex& parent = {}) const override;
    int columnCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;

    QString localFilename() const override;
    void parse(const QJsonObject& document) override;

    bool hasUid(const QString& uid) const { return m_lookup.contains(uid); }
    /// Never null.
    VersionListPtr get(const QString& uid);
    VersionPtr get(const QString& uid, const QString& version);

    /// Online, loads the index and the package's list before the version, because they have the digests of the current
    /// documents. Documents from this run are not downloaded again, even with `force`.
    Task::Ptr loadVersion(const QString& uid, const QString& version, Net::Mode mode, bool force = false);
    /// Runs an event loop until the load has ended. If it has failed, the version has no data.
    VersionPtr getLoadedVersion(const QString& uid, const QString& version);

    void merge(const Index& other);

signals:
    /// Emitted just before running loads are aborted.
    void serverChanged();

private:
    void onServerChanged();
    void setLists(const QList<VersionListPtr>& lists);
    void appendList(const VersionListPtr& list);
    void connectList(int row);

    QList<VersionListPtr> m_lists;
    QHash<QString, VersionListPtr> m_lookup;
};

} // namespace Meta
