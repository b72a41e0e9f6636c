// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/StringUtils.h"
#include "core/Version.h"
#include "ui/download/PackListModel.h"

#include <QMap>
#include <QSortFilterProxyModel>

/// Sorts and filters a list of packs. Derive from `PackFilter`, which knows the type of the packs.
class PackFilterModel : public QSortFilterProxyModel
{
    Q_OBJECT

public:
    /// Returns the translated names of the sort orders.
    virtual QStringList getAvailableSortings() const = 0;
    const QString& translateCurrentSorting() const { return m_sorting; }
    void setSorting(const QString& name);
    void setSearchTerm(const QString& term);

protected:
    explicit PackFilterModel(QObject* parent);

    const QString& searchTerm() const { return m_searchTerm; }

private:
    QString m_sorting;
    QString m_searchTerm;
};

/// The source model must be a `PackList<Pack>`. Constructors of derived classes add the sort orders and set the first.
template <typename Pack>
class PackFilter : public PackFilterModel
{
public:
    QStringList getAvailableSortings() const final { return m_sortings.keys(); }

    // Sort orders that several services have.
    static bool isNamedBefore(const Pack& left, const Pack& right)
    {
        return StringUtils::naturalCompare(left.name, right.name, Qt::CaseSensitive) < 0;
    }
    static bool isForNewerGame(const Pack& left, const Pack& right)
    {
        return Version(right.mcVersion) < Version(left.mcVersion);
    }

protected:
    using PackFilterModel::PackFilterModel;

    void addSorting(const QString& name, bool (*comesBefore)(const Pack& left, const Pack& right))
    {
        m_sortings.insert(name, comesBefore);
    }
    /// Lets players find a pack by "#" and the code that `codeOf` returns.
    void enableCodeSearch(QString (*codeOf)(const Pack& pack)) { m_codeOf = codeOf; }

    bool filterAcceptsRow(int row, const QModelIndex&) const final
    {
        const QString& term = searchTerm();
        if (m_codeOf && term.startsWith('#'))
            return m_codeOf(packAtSourceRow(row)) == term.mid(1);
        return packAtSourceRow(row).name.contains(term, Qt::CaseInsensitive);
    }
    bool lessThan(const QModelIndex& left, const QModelIndex& right) const final
    {
        const auto comesBefore = m_sortings.value(translateCurrentSorting());
        return comesBefore && comesBefore(packAtSourceRow(left.row()), packAtSourceRow(right.row()));
    }

private:
    const Pack& packAtSourceRow(int row) const
    {
        return static_cast<const PackList<Pack>*>(sourceModel())->packAt(row);
    }

    QMap<QString, bool (*)(const Pack&, const Pack&)> m_sortings;
    QString (*m_codeOf)(const Pack&) = nullptr;
};
