// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "meta/BaseVersion.h"
#include "tasks/Task.h"

#include <QAbstractListModel>

/// A list of versions that can load itself. All such lists have the same roles, so that one picker can show any.
class BaseVersionList : public QAbstractListModel
{
    Q_OBJECT

public:
    enum ModelRoles {
        VersionPointerRole = Qt::UserRole,
        VersionRole,
        VersionIdRole,
        ParentGameVersionRole,
        RecommendedRole,
        LatestRole,
        TypeRole,
        BranchRole,
        PathRole,
        JavaNameRole,
        JavaMajorRole,
        ArchitectureRole,
        SortRole
    };

    using QAbstractListModel::QAbstractListModel;

    /// The task that fills the list; the caller starts it.
    virtual Task::Ptr getLoadTask(bool forceReload) = 0;
    virtual bool isLoaded() = 0;
    /// Whether the versions come from the metadata server.
    virtual bool needsServer() const { return false; }

    /// `row` must be less than `count()`.
    virtual BaseVersion::Ptr at(int row) const = 0;
    virtual int count() const = 0;

    /// The roles for which this list has data. Pickers choose their columns from them.
    virtual QList<int> providesRoles() const;

    virtual BaseVersion::Ptr findVersion(const QString& descriptor);
    virtual BaseVersion::Ptr getRecommended() const;
    virtual void sortVersions() = 0;

    int rowCount(const QModelIndex& parent = {}) const override;
    int columnCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role) const override;
    QHash<int, QByteArray> roleNames() const override;

public slots:
    virtual void updateListData(QList<BaseVersion::Ptr> versions) = 0;

protected:
    /// Turns "java17" into "Java 17".
    static QString javaMajorText(const QString& name);
};
