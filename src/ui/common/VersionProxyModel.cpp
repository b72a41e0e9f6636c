// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/VersionProxyModel.h"

#include "appearance/PixmapCache.h"
#include "meta/VersionList.h"

#include <QDateTime>
#include <QIcon>
#include <QSortFilterProxyModel>

#include <array>

/// Contains the versions that match the proxy's search and filters.
class VersionFilterModel : public QSortFilterProxyModel
{
public:
    // The proxy creates this model in its own initializer list, so the pointer is only stored
    // here. The sort order is set before there is a source, and the model applies it to each list
    // that it gets later.
    explicit VersionFilterModel(VersionProxyModel* proxy) : QSortFilterProxyModel(proxy), m_proxy(proxy)
    {
        setSortRole(BaseVersionList::SortRole);
        sort(0, Qt::DescendingOrder);
    }

    void filterChanged() { invalidateFilter(); }

    bool passesFilters(const QModelIndex& index) const
    {
        const auto& filters = m_proxy->filters();
        // A version must pass the filters of all roles. A role with a null filter accepts any
        // value, and without filters each version passes.
        return std::all_of(filters.keyValueBegin(), filters.keyValueEnd(), [&index](const auto& filter) {
            const auto& [role, accepts] = filter;
            return !accepts || accepts(index.data(role).toString());
        });
    }

protected:
    bool filterAcceptsRow(int row, const QModelIndex& parent) const override
    {
        const QModelIndex index = sourceModel()->index(row, 0, parent);
        const QString version = index.data(BaseVersionList::VersionRole).toString();
        // An empty search is contained in any name, so then only the filters decide.
        return version.contains(m_proxy->search(), Qt::CaseInsensitive) && passesFilters(index);
    }

    /// Keeps versions with the same sort key in the order of the list, whatever the version of Qt. Compares their rows
    /// in reverse, as the model sorts in descending order.
    bool lessThan(const QModelIndex& left, const QModelIndex& right) const override
    {
        // For example, when rows 3 and 5 of the list have equal keys, row 5 counts as less than
        // row 3, and the descending order puts row 3 first.
        const bool isTie = left.data(sortRole()) == right.data(sortRole());
        return isTie ? left.row() > right.row() : QSortFilterProxyModel::lessThan(left, right);
    }

private:
    VersionProxyModel* m_proxy;
};

// The role decides both whether the column exists and which value its cells show. The texts are
// kept untranslated, as headerData translates them on each call.
struct VersionProxyModel::Column
{
    int role;
    const char* title;
    const char* toolTip;
};

namespace {

/// An empty icon, which aligns names without an icon with the others.
QPixmap placeholderPixmap()
{
    const QString key = "placeholder";
    QPixmap placeholder;
    if (!PixmapCache::find(key, &placeholder)) {
        placeholder = QPixmap(16, 16);
        // A new pixmap has undefined pixels until it is filled.
        placeholder.fill(Qt::transparent);
        PixmapCache::insert(key, placeholder);
    }
    return placeholder;
}

} // namespace

// The proxy's rows are those of the filter model, one to one, so each signal is repeated with the
// same row numbers. The "about to" signals and their counterparts must stay connected in pairs, as
// each begin call of a model needs its end call.
VersionProxyModel::VersionProxyModel(QObject* parent)
    : QAbstractProxyModel(parent), m_filterModel(new VersionFilterModel(this))
{
    using Model = QAbstractItemModel;
    using Proxy = VersionProxyModel;
    connect(m_filterModel, &Model::dataChanged, this, &Proxy::sourceDataChanged);
    connect(m_filterModel, &Model::rowsAboutToBeInserted, this, &Proxy::sourceRowsAboutToBeInserted);
    connect(m_filterModel, &Model::rowsInserted, this, &Proxy::sourceRowsInserted);
    connect(m_filterModel, &Model::rowsAboutToBeRemoved, this, &Proxy::sourceRowsAboutToBeRemoved);
    connect(m_filterModel, &Model::rowsRemoved, this, &Proxy::sourceRowsRemoved);
    connect(m_filterModel, &Model::modelAboutToBeReset, this, &Proxy::sourceAboutToBeReset);
    connect(m_filterModel, &Model::modelReset, this, &Proxy::sourceReset);
    connect(m_filterModel, &Model::layoutAboutToBeChanged, this, &Proxy::sourceLayoutAboutToBeChanged);
    connect(m_filterModel, &Model::layoutChanged, this, &Proxy::sourceLayoutChanged);
    // Calls the base class by name, because the override in this class would hand the model on to
    // the filter model. The direct source of this proxy therefore stays the filter model, and only
    // the list behind it is exchanged.
    QAbstractProxyModel::setSourceModel(m_filterModel);
}

void VersionProxyModel::setSourceModel(QAbstractItemModel* model)
{
    using List = BaseVersionList;
    // The order of this array is the order of the columns, whatever the order of the list's roles:
    // a list that provides only the type and the version gets the version as column 0 and the type
    // as column 1. The array must be static, as m_columns keeps pointers into it.
    static constexpr std::array columns{
        Column{List::VersionRole, QT_TR_NOOP("Version"), QT_TR_NOOP("The name of the version.")},
        Column{List::ArchitectureRole, QT_TR_NOOP("Architecture"), QT_TR_NOOP("CPU Architecture")},
        Column{List::PathRole, QT_TR_NOOP("Path"), QT_TR_NOOP("Filesystem path to this version")},
        Column{List::JavaNameRole, QT_TR_NOOP("Java Name"), QT_TR_NOOP("The alternative name of the Java version")},
        Column{List::JavaMajorRole, QT_TR_NOOP("Major Version"), QT_TR_NOOP("The Java major version")},
        Column{Meta::VersionList::TimeRole, QT_TR_NOOP("Released"), QT_TR_NOOP("Release date of this version")},
        Column{List::BranchRole, QT_TR_NOOP("Branch"), QT_TR_NOOP("The version's branch")},
        Column{List::TypeRole, QT_TR_NOOP("Type"), QT_TR_NOOP("The version's type")},
    };

    // The columns change together with the rows, in one reset.
    beginResetModel();
    // The filter model resets itself when it gets another source. Its signals would start a second
    // reset through sourceAboutToBeReset, inside the one begun above.
    const QSignalBlocker blocker(m_filterModel);
    auto* list = qobject_cast<BaseVersionList*>(model);
    // Without a list there are no roles, so there are no columns either, and the filter model has
    // no rows.
    m_roles = list ? list->providesRoles() : QList<int>();
    m_columns.clear();
    for (const Column& column : columns) {
        if (m_roles.contains(column.role))
            m_columns.append(&column);
    }
    m_filterModel->setSourceModel(list);
    endResetModel();
}

QModelIndex VersionProxyModel::index(int row, int column, const QModelIndex& parent) const
{
    // Gives an invalid index for anything out of range, on which getRecommended and
    // sourceLayoutChanged rely.
    return hasIndex(row, column, parent) ? createIndex(row, column) : QModelIndex();
}

QModelIndex VersionProxyModel::parent(const QModelIndex&) const
{
    return {};
}

int VersionProxyModel::rowCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : m_filterModel->rowCount();
}

int VersionProxyModel::columnCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : int(m_columns.size());
}

QVariant VersionProxyModel::data(const QModelIndex& index, int role) const
{
    // The source is the same for all cells of a row. The column only selects the role that is read
    // from it.
    const QModelIndex source = mapToSource(index);
    if (!source.isValid())
        return {};

    const int columnRole = m_columns.at(index.column())->role;
    const bool isName = columnRole == BaseVersionList::VersionRole;
    switch (role) {
    case Qt::DisplayRole: {
        const QVariant value = source.data(columnRole);
        if (columnRole == Meta::VersionList::TimeRole)
            return value.toDateTime().date();
        // Only the displayed text gets the suffix: the current version "1.2" is shown as "1.2
        // (installed)", while VersionRole still returns "1.2", so that getVersion and the search
        // work with the plain name.
        return isName && value.toString() == m_currentVersion ? tr("%1 (installed)").arg(m_currentVersion) : value;
    }
    case Qt::ToolTipRole: {
        const Mark mark = isName ? markOf(source) : Mark::None;
        if (mark == Mark::None)
            return source.data(BaseVersionList::VersionIdRole);
        return mark == Mark::Recommended ? tr("Recommended") : tr("Latest");
    }
    case Qt::DecorationRole: {
        // A list that doesn't know recommended versions has no icons, so its names need no
        // placeholder to line up.
        if (!isName || !m_roles.contains(BaseVersionList::RecommendedRole))
            return {};
        const Mark mark = markOf(source);
        if (mark == Mark::None)
            return placeholderPixmap();
        return QIcon::fromTheme(mark == Mark::Recommended ? "star" : "bug");
    }
    default:
        // Other roles reach the list only if it declares them in providesRoles. This includes
        // VersionPointerRole, through which a view gets the version object.
        return m_roles.contains(role) ? source.data(role) : QVariant();
    }
}

QVariant VersionProxyModel::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (orientation != Qt::Horizontal || section < 0 || section >= m_columns.size())
        return {};
    switch (role) {
    case Qt::DisplayRole:
        return tr(m_columns.at(section)->title);
    case Qt::ToolTipRole:
        return tr(m_columns.at(section)->toolTip);
    default:
        return {};
    }
}

QModelIndex VersionProxyModel::mapToSource(const QModelIndex& index) const
{
    // Leads to the filter model, not to the list. Rows there have other numbers than in the list,
    // as they are sorted and filtered.
    return index.isValid() ? m_filterModel->index(index.row(), 0) : QModelIndex();
}

QModelIndex VersionProxyModel::mapFromSource(const QModelIndex& index) const
{
    return index.isValid() ? this->index(index.row(), 0) : QModelIndex();
}

QModelIndex VersionProxyModel::getRecommended() const
{
    const bool recommends = m_roles.contains(BaseVersionList::RecommendedRole);
    // If several versions are recommended, the last row wins, which is the one that sorts lowest.
    // The fallback to the first row is invalid when the proxy is empty.
    const QModelIndex recommended = recommends ? lastRowWith(BaseVersionList::RecommendedRole, true) : QModelIndex();
    return recommended.isValid() ? recommended : index(0, 0);
}

QModelIndex VersionProxyModel::getVersion(const QString& id) const
{
    return lastRowWith(BaseVersionList::VersionRole, id);
}

QModelIndex VersionProxyModel::lastRowWith(int role, const QVariant& value) const
{
    // Sees only rows that pass the search and the filters, so a hidden version is not found. The
    // value is compared in the filter model, but the returned index belongs to this proxy.
    for (int row = rowCount() - 1; row >= 0; --row) {
        if (m_filterModel->index(row, 0).data(role) == value)
            return index(row, 0);
    }
    return {};
}

void VersionProxyModel::setFilter(BaseVersionList::ModelRoles role, Filter filter)
{
    m_filters.insert(role, std::move(filter));
    m_filterModel->filterChanged();
}

void VersionProxyModel::clearFilters()
{
    m_filters.clear();
    // Both are cleared before the rows are filtered again, so that this happens once.
    m_search.clear();
    m_filterModel->filterChanged();
}

void VersionProxyModel::setSearch(const QString& search)
{
    m_search = search;
    m_filterModel->filterChanged();
}

bool VersionProxyModel::isSearchWithoutMatch() const
{
    const QAbstractItemModel* list = m_filterModel->sourceModel();
    if (!list || m_search.isEmpty() || rowCount() > 0)
        return false;
    // No row is shown at this point. If a version of the unfiltered list passes the filters, it is
    // the search that hides it. With 40 versions of which 10 pass, the result is true; if none
    // passes, the filters alone empty the list and the result is false.
    for (int row = 0; row < list->rowCount(); ++row) {
        if (m_filterModel->passesFilters(list->index(row, 0)))
            return true;
    }
    return false;
}

VersionProxyModel::Mark VersionProxyModel::markOf(const QModelIndex& source) const
{
    // A list that provides only LatestRole gets no marks. A version that is both recommended and
    // latest counts as recommended.
    if (!m_roles.contains(BaseVersionList::RecommendedRole))
        return Mark::None;
    if (source.data(BaseVersionList::RecommendedRole).toBool())
        return Mark::Recommended;
    const bool isLatest =
        m_roles.contains(BaseVersionList::LatestRole) && source.data(BaseVersionList::LatestRole).toBool();
    return isLatest ? Mark::Latest : Mark::None;
}

void VersionProxyModel::sourceDataChanged(const QModelIndex& topLeft, const QModelIndex& bottomRight)
{
    // A change in the single source column can affect any column here, so whole rows are reported.
    // Without columns there is no valid index to report.
    if (!m_columns.isEmpty())
        emit dataChanged(index(topLeft.row(), 0), index(bottomRight.row(), columnCount() - 1));
}

void VersionProxyModel::sourceRowsAboutToBeInserted(const QModelIndex&, int first, int last)
{
    beginInsertRows({}, first, last);
}

void VersionProxyModel::sourceRowsAboutToBeRemoved(const QModelIndex&, int first, int last)
{
    beginRemoveRows({}, first, last);
}

void VersionProxyModel::sourceLayoutAboutToBeChanged()
{
    // Must come first: receivers may still create persistent indexes in response, and the list
    // taken below has to include them.
    emit layoutAboutToBeChanged();
    m_layoutIndexes = persistentIndexList();
    // The sources are stored as persistent indexes of the filter model, which updates them itself
    // while it moves its rows.
    for (const QModelIndex& index : std::as_const(m_layoutIndexes))
        m_layoutSources.append(mapToSource(index));
}

void VersionProxyModel::sourceLayoutChanged()
{
    QModelIndexList moved;
    for (int i = 0; i < m_layoutIndexes.size(); ++i)
        moved.append(index(m_layoutSources.at(i).row(), m_layoutIndexes.at(i).column()));
    changePersistentIndexList(m_layoutIndexes, moved);
    m_layoutIndexes.clear();
    m_layoutSources.clear();
    emit layoutChanged();
}
