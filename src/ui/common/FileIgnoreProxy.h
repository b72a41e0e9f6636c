// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/PathPrefixTree.h"

#include <QSortFilterProxyModel>

class QFileInfo;
class QFileSystemModel;

/// Adds check boxes to a `QFileSystemModel` of an instance: unchecked files are left out of an export. The choice is
/// stored in the instance's ignore file.
class FileIgnoreProxy : public QSortFilterProxyModel
{
    Q_OBJECT

public:
    /// All paths are relative to `root`, the instance's folder.
    FileIgnoreProxy(const QString& root, QObject* parent);

    QVariant data(const QModelIndex& index, int role = Qt::DisplayRole) const override;
    bool setData(const QModelIndex& index, const QVariant& value, int role = Qt::EditRole) override;
    Qt::ItemFlags flags(const QModelIndex& index) const override;

    QString relPath(const QString& path) const;
    bool setFilterState(const QModelIndex& index, int state);
    /// Whether something below this folder is unchecked.
    bool shouldExpand(const QModelIndex& index) const;
    void setBlockedPaths(const QStringList& paths);
    void loadBlockedPathsFromFile(const QString& fileName);
    void saveBlockedPathsToFile(const QString& fileName) const;

    // These files are hidden and never exported.
    PathPrefixTree& ignoredPaths() { return m_ignoredPaths; }
    QStringList& ignoredNames() { return m_ignoredNames; }
    QStringList& ignoredSuffixes() { return m_ignoredSuffixes; }

    /// Whether the export leaves the file out.
    bool filterFile(const QFileInfo& file) const;

protected:
    bool filterAcceptsRow(int sourceRow, const QModelIndex& sourceParent) const override;
    bool filterAcceptsColumn(int sourceColumn, const QModelIndex& sourceParent) const override;
    bool lessThan(const QModelIndex& left, const QModelIndex& right) const override;

private:
    /// The source model. Null when that is no `QFileSystemModel`.
    const QFileSystemModel* files() const;
    /// The relative path of a row of the source model.
    QString pathOf(const QModelIndex& sourceIndex) const;
    bool isIgnored(const QString& name, const QString& path) const;

    void unblock(const QModelIndex& sourceIndex);
    void blockSiblings(const QModelIndex& sourceIndex);
    void emitDescendantsChanged(const QModelIndex& folder);

    const QString m_root;
    PathPrefixTree m_blocked;
    PathPrefixTree m_ignoredPaths;
    QStringList m_ignoredNames;
    QStringList m_ignoredSuffixes;
};
