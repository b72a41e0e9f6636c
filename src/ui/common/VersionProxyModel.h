// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/Filter.h"
#include "meta/BaseVersionList.h"

#include <QAbstractProxyModel>
#include <QHash>

class VersionFilterModel;

/// A version list as a table, newest version first, with a column for each role that the list provides. Contains only
/// the versions that match the search and all filters.
class VersionProxyModel : public QAbstractProxyModel
{
    Q_OBJECT

public:
    using FilterMap = QHash<int, Filter>;

    explicit VersionProxyModel(QObject* parent = nullptr);

    /// Any model other than a `BaseVersionList` is treated as null.
    void setSourceModel(QAbstractItemModel* model) override;

    QModelIndex index(int row, int column, const QModelIndex& parent = {}) const override;
    QModelIndex parent(const QModelIndex& index) const override;
    int rowCount(const QModelIndex& parent = {}) const override;
    int columnCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role = Qt::DisplayRole) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role = Qt::DisplayRole) const override;
    QModelIndex mapToSource(const QModelIndex& index) const override;
    QModelIndex mapFromSource(const QModelIndex& index) const override;

    /// Returns the first row when no version is recommended.
    QModelIndex getRecommended() const;
    QModelIndex getVersion(const QString& id) const;

    /// Replaces the filter of the role, which gets the role's value as text.
    void setFilter(BaseVersionList::ModelRoles role, Filter filter);
    const FilterMap& filters() const { return m_filters; }
    /// Clears the search, too.
    void clearFilters();
    void setSearch(const QString& search);
    const QString& search() const { return m_search; }
    /// Whether there are versions, but none that matches the search.
    bool isSearchWithoutMatch() const;

    /// Sets the version that is marked as installed. Visible with the next repaint.
    void setCurrentVersion(const QString& version) { m_currentVersion = version; }

private slots:
    void sourceDataChanged(const QModelIndex& topLeft, const QModelIndex& bottomRight);
    void sourceRowsAboutToBeInserted(const QModelIndex& parent, int first, int last);
    void sourceRowsInserted() { endInsertRows(); }
    void sourceRowsAboutToBeRemoved(const QModelIndex& parent, int first, int last);
    void sourceRowsRemoved() { endRemoveRows(); }
    void sourceAboutToBeReset() { beginResetModel(); }
    void sourceReset() { endResetModel(); }
    void sourceLayoutAboutToBeChanged();
    void sourceLayoutChanged();

private:
    struct Column;
    enum class Mark { None, Recommended, Latest };

    Mark markOf(const QModelIndex& source) const;
    QModelIndex lastRowWith(int role, const QVariant& value) const;

    QList<const Column*> m_columns;
    FilterMap m_filters;
    QString m_search;
    QList<int> m_roles;
    VersionFilterModel* m_filterModel;
    QString m_currentVersion;

    // The persistent indexes and their source rows, while the order changes.
    QModelIndexList m_layoutIndexes;
    QList<QPersistentModelIndex> m_layoutSources;
};
