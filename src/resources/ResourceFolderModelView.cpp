// SPDX-License-Identifier: GPL-3.0-or-later
// The functions of `ResourceFolderModel` for cells, columns and views.
#include "core/AppServices.h"
#include "core/Json.h"
#include "core/SettingsObject.h"
#include "instances/BaseInstance.h"
#include "resources/ResourceFolderModel.h"

#include <QBrush>
#include <QIcon>
#include <QMenu>
#include <QScopedValueRollback>
#include <QSortFilterProxyModel>
#include <QStyledItemDelegate>
#include <QTreeView>

namespace {

// Presents resources as table cells and keeps the column layout of the views that show them. A
// cell comes from the function of its column, or else from `commonCell`, which goes by the sort
// key. The proxy model bypasses the cells and asks the resources themselves when it sorts and
// filters. A view calls `loadColumns` to get its widths, sorting and hidden columns, and
// `saveColumns` writes them back. Both go through `visibility`, which picks the settings of the
// instance or the shared ones.
SettingsObject* globalSettings()
{
    const auto* app = AppServices::instance();
    return app ? app->settings() : nullptr;
}

// The background, icon and tooltip of a row all depend on this check. Without an application
// object there are no settings, and issues stay hidden.
bool showsIssues(const Resource& resource)
{
    return !resource.issues().isEmpty() && globalSettings() && globalSettings()->get("ShowModIncompat").toBool();
}

/// A value that is at least as wide as most cells of a column.
QVariant typicalValue(SortType type)
{
    switch (type) {
    case SortType::DATE:
        return QDateTime({2024, 12, 30}, {20, 30});
    case SortType::VERSION:
        return "1.20.1-12.10.20";
    case SortType::PACK_FORMAT:
        return "13 (1.19.3 - 1.19.4)";
    case SortType::PROVIDER:
        return "CurseForge";
    case SortType::SIZE:
        return "100.00 MB";
    // Gives an empty text in `setDefaultColumnWidths`, where the size hint of the header then
    // normally decides the width.
    default:
        return {};
    }
}

} // namespace

/// Sorts and filters with `Resource::compare` and `Resource::applyFilter`. Hides metadata without its file.
class ResourceFolderModel::ProxyModel : public QSortFilterProxyModel
{
public:
    using QSortFilterProxyModel::QSortFilterProxyModel;

protected:
    bool filterAcceptsRow(int row, const QModelIndex&) const override
    {
        const auto* list = qobject_cast<const ResourceFolderModel*>(sourceModel());
        // The status is checked apart from the filter text, so metadata without a file stays
        // hidden even when its name matches. With any other source model, all rows are accepted.
        return !list || (list->at(row).status() != ResourceStatus::NOT_INSTALLED &&
                         list->at(row).applyFilter(filterRegularExpression()));
    }

    bool lessThan(const QModelIndex& left, const QModelIndex& right) const override
    {
        const auto* list = qobject_cast<const ResourceFolderModel*>(sourceModel());
        if (list && left.isValid() && right.isValid() && left.column() == right.column()) {
            const SortType key = list->columns().at(left.column()).sortKey;
            // A negative order means that the left row comes first. Zero is a tie, which the base
            // class decides by comparing the cell data.
            if (const int order = list->at(left.row()).compare(list->at(right.row()), key))
                return order < 0;
        }
        return QSortFilterProxyModel::lessThan(left, right);
    }
};

QSortFilterProxyModel* ResourceFolderModel::createFilterProxyModel(QObject* parent) const
{
    return new ProxyModel(parent);
}

QList<ResourceColumn> ResourceFolderModel::commonColumns()
{
    return {
        {"Enable", tr("Enable"), tr("Is the resource enabled?"), SortType::ENABLED, {}, false},
        {"Name", tr("Name"), tr("The name of the resource."), SortType::NAME, {}, false, QHeaderView::Stretch},
        {"Last Modified", tr("Last Modified"), tr("The date and time this resource was last changed (or added)."),
         SortType::DATE},
        {"Provider", tr("Provider"), tr("The source provider of the resource."), SortType::PROVIDER},
        {"Size", tr("Size"), tr("The size of the resource."), SortType::SIZE},
    };
}

void ResourceFolderModel::retranslate()
{
    // Titles and tooltips are translated when the columns are made, so a change of language needs
    // new columns.
    m_columns = m_kind.makeColumns();
    emit headerDataChanged(Qt::Horizontal, 0, columnCount() - 1);
}

int ResourceFolderModel::columnCount(const QModelIndex& parent) const
{
    // The resources form a flat list, so an item has no columns of children.
    return parent.isValid() ? 0 : int(columns().size());
}

QVariant ResourceFolderModel::headerData(int section, Qt::Orientation, int role) const
{
    if (section < 0 || section >= columnCount())
        return {};
    const ResourceColumn& column = columns().at(section);
    if (role == Qt::DisplayRole)
        return column.title;
    if (role == Qt::ToolTipRole && !column.toolTip.isEmpty())
        return column.toolTip;
    if (role == Qt::SizeHintRole && column.titleSize.isValid())
        return column.titleSize;
    return {};
}

QVariant ResourceFolderModel::data(const QModelIndex& index, int role) const
{
    if (!index.isValid() || index.row() >= size() || index.column() >= columnCount())
        return {};
    Resource& resource = at(index.row());
    // Handled before the column is looked up, so that the whole row is coloured, including columns
    // with their own cell function.
    if (role == Qt::BackgroundRole)
        return showsIssues(resource) ? QBrush(QColor(255, 0, 0, 40)) : QBrush();
    const ResourceColumn& column = columns().at(index.column());
    // A column's own function answers for all remaining roles; there is no fallback to
    // `commonCell` for a role that it leaves empty.
    return column.cell ? column.cell(resource, role) : commonCell(column.sortKey, resource, role);
}

QVariant ResourceFolderModel::commonCell(SortType type, const Resource& resource, int role) const
{
    if (role == Qt::DisplayRole) {
        switch (type) {
        case SortType::NAME:
            return resource.name();
        case SortType::DATE:
            return resource.modifiedTime();
        case SortType::PROVIDER:
            return resource.provider();
        case SortType::SIZE:
            return resource.sizeText();
        default:
            return {};
        }
    }
    if (role == Qt::SizeHintRole && type == SortType::ENABLED)
        return QSize(24, 24); // keeps check boxes of adjacent rows apart
    if (role == Qt::CheckStateRole && type == SortType::ENABLED)
        return resource.enabled() ? Qt::Checked : Qt::Unchecked;
    if (role == Qt::ToolTipRole)
        return type == SortType::NAME ? nameToolTip(resource) : resource.internalId();
    if (role == Qt::DecorationRole && type == SortType::NAME) {
        // Issues take precedence: a linked resource with issues gets the "status-bad" icon, and
        // its tooltip still mentions the link.
        if (showsIssues(resource))
            return QIcon::fromTheme("status-bad");
        if (resource.isSymLinkUnder(rootPath()) || resource.isMoreThanOneHardLink())
            return QIcon::fromTheme("status-yellow");
    }
    return {};
}

QString ResourceFolderModel::nameToolTip(const Resource& resource) const
{
    QStringList lines(resource.internalId());
    if (showsIssues(resource))
        lines += resource.issues();
    QString text = lines.join('\n');
    if (resource.isSymLinkUnder(rootPath()))
        text += tr("\nWarning: This resource is symbolically linked from elsewhere. Editing it will also change the "
                   "original.\nCanonical Path: %1")
                    .arg(resource.fileInfo().canonicalFilePath());
    if (resource.isMoreThanOneHardLink())
        text += tr("\nWarning: This resource is hard linked elsewhere. Editing it will also change the original.");
    return text;
}

/// Resources are marked as linked when a link below this folder leads to them.
QString ResourceFolderModel::rootPath() const
{
    // The root of the instance is used rather than the folder of the list, so a link anywhere
    // between the two counts as well.
    return m_instance ? QFileInfo(m_instance->instanceRoot()).absoluteFilePath() : m_folder.path();
}

bool ResourceFolderModel::setData(const QModelIndex& index, const QVariant&, int role)
{
    if (!index.isValid() || index.row() >= size() || role != Qt::CheckStateRole)
        return false;
    // Toggle from the event loop: the player may be asked first, and the calling view may be deleted meanwhile.
    const auto toggle = [this, id = at(index.row()).internalId()] {
        setResourceEnabled({indexOf(id)}, EnableAction::TOGGLE);
    };
    // The result only tells whether the call was queued, not whether the resource was toggled. Qt
    // drops the call if this model is deleted first.
    return QMetaObject::invokeMethod(this, toggle, Qt::QueuedConnection);
}

Qt::ItemFlags ResourceFolderModel::flags(const QModelIndex& index) const
{
    // The drop flag is also set for an invalid index, so files can be dropped on the empty area of
    // a view.
    const Qt::ItemFlags flags = QAbstractListModel::flags(index) | Qt::ItemIsDropEnabled;
    return index.isValid() ? flags | Qt::ItemIsUserCheckable : flags;
}

// Each instance stores the order and widths of its columns. All lists of a kind share which columns are hidden, unless
// an instance overrides that.

QString ResourceFolderModel::columnsSettingKey(const QString& name) const
{
    // With the id "mods", for example, the name "Columns" gives "UI/mods_Page/Columns". Changing
    // this pattern would lose the stored layouts.
    return QString("UI/%1_Page/%2").arg(id(), name);
}

std::shared_ptr<Setting> ResourceFolderModel::columnsOverrideSetting() const
{
    return m_instance ? m_instance->settings()->getOrRegisterSetting(columnsSettingKey("ColumnsOverride"), false)
                      : nullptr;
}

std::shared_ptr<Setting> ResourceFolderModel::visibilitySetting(SettingsObject* settings) const
{
    const QString shown = Json::fromMap(
        {{"Image", true}, {"Version", true}, {"Last Modified", true}, {"Provider", true}, {"Pack Format", true}});
    return settings->getOrRegisterSetting(columnsSettingKey("ColumnsVisibility"), shown);
}

std::shared_ptr<Setting> ResourceFolderModel::visibility() const
{
    const auto overrides = columnsOverrideSetting();
    // `overrides` is null without an instance, so `m_instance` is only used when there is one.
    return visibilitySetting(overrides && overrides->get().toBool() ? m_instance->settings() : globalSettings());
}

void ResourceFolderModel::applyColumnVisibility(QTreeView* tree)
{
    // Hiding columns makes the header send signals. The flag makes `saveColumns` return early
    // meanwhile, so a half-applied state is not stored. The old value returns at the end of the
    // scope.
    const QScopedValueRollback guard(m_isApplyingColumns, true);
    const auto isVisible = Json::toMap(visibility()->get().toString());
    for (int i = 0; i < columnCount(); ++i) {
        // A name that is missing from the stored map reads as false, so a hideable column stays
        // hidden until the map contains it.
        if (columns().at(i).isHideable)
            tree->setColumnHidden(i, !isVisible.value(columns().at(i).name).toBool());
    }
}

void ResourceFolderModel::loadColumns(QTreeView* tree)
{
    // The order matters. Default widths come first, as a saved state replaces them. The sort
    // signal is connected before the state is restored, so that a restored sort column is
    // corrected, too. Visibility comes last, because the header state also contains hidden columns
    // and the visibility setting must win.
    setDefaultColumnWidths(tree);
    connect(tree->header(), &QHeaderView::sortIndicatorChanged, tree, [tree, list = QPointer(this)] {
        if (list)
            list->moveSortToNameColumn(tree);
    });
    tree->sortByColumn(nameColumn(), Qt::AscendingOrder);
    tree->header()->restoreState(savedHeaderState());
    applyColumnVisibility(tree);
    // The connection ends with the tree, and the `QPointer` covers the case that the list is
    // deleted first.
    connect(visibilitySetting(globalSettings()).get(), &Setting::SettingChanged, tree, [tree, list = QPointer(this)] {
        if (list)
            list->applyColumnVisibility(tree);
    });
}

int ResourceFolderModel::nameColumn() const
{
    // Gives the number of columns if none has this name.
    return int(std::ranges::find(columns(), "Name", &ResourceColumn::name) - columns().begin());
}

/// Moves the sort indicator to the name column when it is in another one that is sorted by name, such as "Image".
void ResourceFolderModel::moveSortToNameColumn(QTreeView* tree) const
{
    const int column = tree->header()->sortIndicatorSection();
    // `sortByColumn` triggers the signal that leads here again. The second call finds the name
    // column and stops, so there is no endless loop.
    if (column >= 0 && column != nameColumn() && columns().value(column).sortKey == SortType::NAME)
        tree->sortByColumn(nameColumn(), tree->header()->sortIndicatorOrder());
}

QByteArray ResourceFolderModel::savedHeaderState() const
{
    // An empty result means that there is no saved layout. `setDefaultColumnWidths` then sets
    // widths, and `restoreState` leaves the header as it is.
    if (!m_instance)
        return {};
    const auto state = m_instance->settings()->getOrRegisterSetting(columnsSettingKey("Columns"), "");
    return QByteArray::fromBase64(state->get().toByteArray());
}

/// Uses typical values, as the cells may still be empty.
void ResourceFolderModel::setDefaultColumnWidths(QTreeView* tree) const
{
    if (!savedHeaderState().isEmpty())
        return;
    // Applies the style first, as it can change the font that is measured below.
    tree->ensurePolished();
    const QStyledItemDelegate delegate;
    const int margin = tree->style()->pixelMetric(QStyle::PM_FocusFrameHMargin, nullptr, tree) + 1;
    for (int i = 0; i < columns().size(); ++i) {
        // The header itself determines the width of stretched columns and of those sized to their
        // contents.
        if (columns().at(i).resizeMode != QHeaderView::Interactive)
            continue;
        const QString text = delegate.displayText(typicalValue(columns().at(i).sortKey), tree->locale());
        const int width = tree->fontMetrics().horizontalAdvance(text) + 4 * margin;
        // A focus margin of 2 gives a `margin` of 3 and adds 12 pixels. A text of 60 pixels then
        // needs 72, but the column gets 90 if its title needs that much.
        tree->header()->resizeSection(i, std::max(width, tree->header()->sectionSizeHint(i)));
    }
}

void ResourceFolderModel::saveColumns(QTreeView* tree)
{
    if (m_isApplyingColumns) // `applyColumnVisibility` changes widths, too
        return;
    // Order and widths are only stored for an instance. Visibility is stored below in either case.
    if (m_instance) {
        const auto state = m_instance->settings()->getOrRegisterSetting(columnsSettingKey("Columns"), "");
        state->set(QString::fromLatin1(tree->header()->saveState().toBase64()));
    }
    auto isVisible = Json::toMap(visibility()->get().toString()); // may contain columns of other versions
    for (int i = 0; i < columnCount(); ++i) {
        if (columns().at(i).isHideable)
            isVisible[columns().at(i).name] = !tree->isColumnHidden(i);
    }
    visibility()->set(Json::fromMap(isVisible));
}

QMenu* ResourceFolderModel::createHeaderContextMenu(QTreeView* tree)
{
    // The tree is the parent, so the menu is deleted with it at the latest.
    auto* menu = new QMenu(tree);
    const auto addCheck = [menu](const QString& text, bool isChecked) {
        QAction* action = menu->addAction(text);
        action->setCheckable(true);
        action->setChecked(isChecked);
        return action;
    };
    if (const auto overrides = columnsOverrideSetting()) {
        const QAction* action = addCheck(tr("Override Columns Visibility"), overrides->get().toBool());
        connect(action, &QAction::toggled, this, [this, tree, overrides](bool checked) {
            // Must be set before `saveColumns`, which asks `visibility` where to write. Ticking
            // the entry thus copies the current columns to the instance, and unticking it writes
            // them to the shared setting.
            overrides->set(checked);
            saveColumns(tree);
        });
    }
    menu->addSection(tr("Show / Hide Columns"));
    for (int i = 0; i < columnCount(); ++i) {
        if (!columns().at(i).isHideable)
            continue;
        const QAction* action = addCheck(columns().at(i).title, !tree->isColumnHidden(i));
        connect(action, &QAction::toggled, this, [this, tree, i](bool checked) {
            tree->setColumnHidden(i, !checked);
            // Fits these columns again before saving, so that the stored header state has the new
            // widths.
            for (int column = 0; column < columnCount(); ++column) {
                if (columns().at(column).resizeMode == QHeaderView::ResizeToContents)
                    tree->resizeColumnToContents(column);
            }
            saveColumns(tree);
        });
    }
    return menu;
}
