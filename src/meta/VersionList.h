// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "meta/BaseEntity.h"
#include "meta/BaseVersionList.h"

#include <QHash>
#include <QSet>

namespace Meta {

class Version;

/// The versions of one package. Rows are only added, and keep their `Version` object, so that everybody who holds one
/// gets the data of later loads.
class VersionList : public BaseVersionList, public BaseEntity
{
    Q_OBJECT
    Q_PROPERTY(QString uid READ uid CONSTANT)
    Q_PROPERTY(QString name READ name NOTIFY nameChanged)

public:
    using Ptr = std::shared_ptr<VersionList>;
    using VersionPtr = std::shared_ptr<Version>;

    enum Roles { UidRole = Qt::UserRole + 100, TimeRole, RequiresRole, VersionPtrRole };

    explicit VersionList(const QString& uid, QObject* parent = nullptr);
    ~VersionList() override;

    /// Loads the index first, which has the digest of the current list.
    Task::Ptr getLoadTask(bool forceReload) override;
    bool isLoaded() override { return BaseEntity::isLoaded(); }
    /// Loads the list, unless it is loaded, and runs an event loop until that has succeeded or failed.
    void waitToLoad();

    BaseVersion::Ptr at(int row) const override;
    int count() const override { return int(m_versions.size()); }
    QVariant data(const QModelIndex& index, int role) const override;
    QHash<int, QByteArray> roleNames() const override;
    QList<int> providesRoles() const override { return m_providedRoles; }
    void setProvidedRoles(const QList<int>& roles) { m_providedRoles = roles; }
    BaseVersion::Ptr getRecommended() const override;
    void sortVersions() override;

    bool needsServer() const override { return true; }

    QString localFilename() const override;
    void parse(const QJsonObject& document) override;
    /// Also resets all versions of the list.
    void resetServerState() override;

    QString uid() const { return m_uid; }
    QString name() const { return m_name; }
    void setName(const QString& name);
    QString humanReadable() const { return m_name.isEmpty() ? m_uid : m_name; }

    QList<VersionPtr> versions() const { return m_versions; }
    /// Never null: adds a row for an unknown version.
    VersionPtr getVersion(const QString& version);

    /// These return only versions that require exactly this version of another package, or null.
    VersionPtr getRecommendedForParent(const QString& uid, const QString& version) const;
    VersionPtr getLatestForParent(const QString& uid, const QString& version) const;

    /// Versions to show as recommended besides those that the service recommends.
    void addExternalRecommends(const QStringList& versions);
    void clearExternalRecommends() { m_externalRecommends.clear(); }

    /// Fills an empty list, and sorts the newest first.
    void setVersions(const QList<VersionPtr>& versions);
    void merge(const VersionList& other);
    /// Merges only the package's data from the index: its name and digest.
    void mergeFromIndex(const VersionList& other);

public slots:
    void updateListData(QList<BaseVersion::Ptr>) override {}

signals:
    void nameChanged(const QString& name);

private:
    void connectVersion(int row);

    const QString m_uid;
    QString m_name;
    QList<VersionPtr> m_versions;
    QHash<QString, VersionPtr> m_lookup;
    QSet<QString> m_externalRecommends;
    VersionPtr m_recommended;
    QList<int> m_providedRoles;
};

} // namespace Meta

Q_DECLARE_METATYPE(Meta::VersionList::Ptr)
