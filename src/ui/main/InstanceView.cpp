// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/InstanceView.h"

#include "appearance/CatPainter.h"
#include "appearance/ThemeManager.h"
#include "core/AppServices.h"
#include "core/SettingsObject.h"
#include "instances/InstanceList.h"
#include "ui/common/InfoLabel.h"

#include <QPaintEvent>
#include <QPainter>
#include <QScrollBar>

#include <algorithm>
#include <cmath>

namespace {

// Headers are inset by contentMargin on both sides, and resizeEvent() takes it off the width twice
// before it counts columns. The tiles themselves start at tileSpacing.
constexpr int contentMargin = 5;
constexpr int tileSpacing = 5;
constexpr int tileWidth = 100;

} // namespace

InstanceView::InstanceView(QWidget* parent) : QAbstractItemView(parent)
{
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setVerticalScrollBarPolicy(Qt::ScrollBarAsNeeded);
    setAcceptDrops(true);
    setAutoScroll(true);

    const AppServices* services = AppServices::instance();
    connect(services, &AppServices::currentCatChanged, this, &InstanceView::updateCat);
    connect(services->settings()->getSetting("TheCat").get(), &Setting::SettingChanged, this, &InstanceView::updateCat);
    updateCat();
}

// Defined where CatPainter is a complete type, because the unique_ptr has to delete it.
InstanceView::~InstanceView() = default;

void InstanceView::setModel(QAbstractItemModel* model)
{
    QAbstractItemView::setModel(model);
    // Another layout is needed, as one may have run before the rows were actually removed.
    if (model)
        connect(model, &QAbstractItemModel::rowsRemoved, this, &InstanceView::scheduleDelayedItemsLayout,
                Qt::UniqueConnection);
}

// Builds a new painter, as either the setting or the chosen cat may have changed. With the setting
// off, m_cat stays null and paintEvent() skips it. The connection to the viewport ends with the
// old painter.
void InstanceView::updateCat()
{
    m_cat.reset();
    if (AppServices::instance()->settings()->get("TheCat").toBool()) {
        m_cat = std::make_unique<CatPainter>(AppServices::instance()->themeManager()->getCatPack());
        connect(m_cat.get(), &CatPainter::updateFrame, viewport(), qOverload<>(&QWidget::update));
    }
    viewport()->update();
}

// Ignores the range and the roles, because a change can move a tile to another group, and that
// shifts everything below it.
void InstanceView::dataChanged(const QModelIndex&, const QModelIndex&, const QList<int>&)
{
    scheduleDelayedItemsLayout();
}

// New rows shift those behind them, so m_tiles, which is indexed by row, is out of date until the
// layout has run.
void InstanceView::rowsInserted(const QModelIndex&, int, int)
{
    scheduleDelayedItemsLayout();
}

// Runs while the rows still exist, so their editors can be found by index and the selection can
// move to a tile that stays. Without a current tile the row is -1, which is below any start, and
// the selection is left alone.
void InstanceView::rowsAboutToBeRemoved(const QModelIndex& parent, int start, int end)
{
    for (int row = start; row <= end; ++row) {
        if (QWidget* editor = indexWidget(model()->index(row, 0, parent)))
            closeEditor(editor, QAbstractItemDelegate::NoHint);
    }
    if (const int current = currentIndex().row(); current >= start && current <= end)
        selectNearestOutside(start, end);
    scheduleDelayedItemsLayout();
}

// The cast lets const lookups such as visualRect() bring the positions up to date before they read
// them.
void InstanceView::layOutPending() const
{
    const_cast<InstanceView*>(this)->executeDelayedItemsLayout();
}

// Rebuilds all positions from top to bottom. collectGroups() must run while m_groups still holds
// the old groups, since it takes their collapsed state from there. m_tiles needs its full size
// before layOutTiles() writes to it by row, and the scroll bar needs the finished tiles and
// height.
void InstanceView::updateGeometries()
{
    // Points into m_groups, whose elements are about to be replaced.
    m_pressedHeader = nullptr;
    m_groups = collectGroups();
    m_tileRows.clear();
    m_tiles.assign(model() ? model()->rowCount(rootIndex()) : 0, {});
    m_contentHeight = tileSpacing;
    for (VisualGroup& group : m_groups) {
        group.top = m_contentHeight;
        const int headerBottom = group.top + VisualGroup::headerHeight();
        group.bottom = layOutTiles(group, headerBottom);
        m_contentHeight = group.bottom + tileSpacing;
    }
    updateScrollBar();
    QAbstractItemView::updateGeometries();
}

/// Returns the groups of the model. Known groups stay collapsed or expanded.
std::vector<VisualGroup> InstanceView::collectGroups() const
{
    QHash<QString, bool> collapsed;
    for (const VisualGroup& group : m_groups)
        collapsed.insert(group.name, group.isCollapsed);

    std::vector<VisualGroup> groups;
    // Maps a name to its index in `groups`. The indexes hold only until the sort below.
    QHash<QString, size_t> places;
    const int count = model() ? model()->rowCount(rootIndex()) : 0;
    for (int row = 0; row < count; ++row) {
        const QString name = model()->index(row, 0, rootIndex()).data(InstanceList::InstanceGroupRole).toString();
        if (!places.contains(name)) {
            places.insert(name, groups.size());
            // Asked once for a name that the previous layout did not have. Without a query, a new
            // group starts expanded.
            if (!collapsed.contains(name))
                collapsed.insert(name, groupCollapseQuery && groupCollapseQuery(name));
            groups.push_back({name, collapsed.value(name)});
        }
        // Rows are visited in ascending order, so the items of a group are sorted, as the binary
        // search in groupOf() requires.
        groups[places.value(name)].items.push_back(row);
    }
    // A stable sort, so groups whose names compare equal keep the order in which the model first
    // mentions them.
    std::stable_sort(groups.begin(), groups.end(), [](const VisualGroup& left, const VisualGroup& right) {
        return QString::localeAwareCompare(left.name, right.name) < 0;
    });
    return groups;
}

/// Returns the y coordinate below the group. The last row of tiles extends a bit into the gap below.
int InstanceView::layOutTiles(const VisualGroup& group, int top)
{
    const auto nextRow = int(m_tileRows.size());
    if (group.isCollapsed) {
        for (int item : group.items)
            m_tiles[item].row = nextRow;
        return top;
    }

    QStyleOptionViewItem option;
    initViewItemOption(&option);
    const size_t count = group.items.size();
    const size_t perRow = m_tilesPerRow < 0 ? count : m_tilesPerRow;
    for (size_t first = 0; first < count; first += perRow) {
        TileRow row{top + tileSpacing, {}};
        int height = 0;
        for (size_t i = first; i < std::min(first + perRow, count); ++i) {
            const int item = group.items[i];
            const auto column = int(i - first);
            // The delegate decides the size, but columns are a fixed tileWidth + tileSpacing
            // apart, whatever width it returns.
            const QSize size = itemDelegate()->sizeHint(option, model()->index(item, 0, rootIndex()));
            const QPoint corner(tileSpacing + column * (tileSpacing + tileWidth), row.top);
            m_tiles[item] = {int(m_tileRows.size()), column, QRect(corner, size)};
            height = std::max(height, size.height());
            row.items.push_back(item);
        }
        m_tileRows.push_back(std::move(row));
        top += height + tileSpacing;
    }
    // With a header that ends at 30 and two rows of tiles 60 high, the rows start at 35 and 100,
    // `top` reaches 160, and 155 is returned. The caller adds tileSpacing again, so the next group
    // starts at 160, right below the tiles.
    return top - tileSpacing;
}

// Takes the average row height of the first expanded group as the single step, rounded down: 125
// pixels with two rows give 62. The page step is a whole number of these, so a viewport 400 high
// gives 6 * 62 = 372.
void InstanceView::updateScrollBar()
{
    int step = 64;
    for (const VisualGroup& group : m_groups) {
        if (group.isCollapsed)
            continue;
        const int rows = m_tiles[group.items.back()].row - m_tiles[group.items.front()].row + 1;
        step = std::max(1, (group.bottom - group.top - VisualGroup::headerHeight()) / rows);
        break;
    }
    QScrollBar* const bar = verticalScrollBar();
    bar->setSingleStep(step);
    bar->setPageStep(step * std::max(1, viewport()->height() / step));
    // Content that fits gives a negative maximum. QScrollBar then uses the minimum for both ends,
    // and nothing scrolls.
    bar->setRange(0, m_groups.empty() ? 0 : m_contentHeight + contentMargin - height());
}

void InstanceView::resizeEvent(QResizeEvent*)
{
    // Uses the width of the whole view, so that no tile moves when the scroll bar appears or disappears.
    const int fitting = int(std::floor(double(width() - 2 * contentMargin) / (tileSpacing + tileWidth)));
    // A width of 640 leaves 630 for columns of 105 pixels, so 6 fit. A width of 100 gives 0 and
    // still gets one column, as a step of 0 would keep the loop in layOutTiles() from ending.
    const int tilesPerRow = fitting == 0 ? 1 : fitting;
    if (tilesPerRow == m_tilesPerRow) {
        // The tiles keep their places, but the height of the view may have changed, and the scroll
        // range depends on it.
        updateScrollBar();
        return;
    }
    m_tilesPerRow = tilesPerRow;
    m_stickyColumn = -1;
    doItemsLayout();
}

void InstanceView::changeEvent(QEvent* event)
{
    // The welcome text is translated while it is painted, so a repaint is enough to switch it.
    if (event->type() == QEvent::LanguageChange)
        viewport()->update();
    QAbstractItemView::changeEvent(event);
}

void InstanceView::scrollContentsBy(int, int)
{
    // Editors are widgets of their own and have to be moved along with their tiles.
    updateEditorGeometries();
    viewport()->update(); // the background does not scroll
}

int InstanceView::horizontalOffset() const
{
    return horizontalScrollBar()->value();
}

int InstanceView::verticalOffset() const
{
    return verticalScrollBar()->value();
}

/// Returns null for an index that is newer than the last layout.
const InstanceView::Tile* InstanceView::tileOf(const QModelIndex& index) const
{
    layOutPending();
    const bool isKnown = index.isValid() && index.column() == 0 && index.row() < int(m_tiles.size());
    // Points into m_tiles, so it must not be kept beyond the next layout.
    return isKnown ? &m_tiles[index.row()] : nullptr;
}

bool InstanceView::isIndexHidden(const QModelIndex& index) const
{
    const Tile* tile = tileOf(index);
    return tile && tile->rect.isNull();
}

QRect InstanceView::visualRect(const QModelIndex& index) const
{
    const Tile* tile = tileOf(index);
    return tile && !tile->rect.isNull() ? tile->rect.translated(-offset()) : QRect();
}

QRegion InstanceView::visualRegionForSelection(const QItemSelection& selection) const
{
    QRegion region;
    for (const QModelIndex& index : selection.indexes())
        region += visualRect(index);
    return region;
}

QModelIndex InstanceView::indexAt(const QPoint& point) const
{
    layOutPending();
    const QPoint place = point + offset();
    // Finds the last row that starts at or above the point. With rows at 35 and 100, a y of 98
    // finds the first one. If its tiles are 60 high, none contains the point, and the result is
    // invalid.
    auto row = std::upper_bound(m_tileRows.begin(), m_tileRows.end(), place.y(),
                                [](int y, const TileRow& tiles) { return y < tiles.top; });
    if (row == m_tileRows.begin())
        return {};
    --row;
    for (int item : row->items) {
        if (m_tiles[item].rect.contains(place))
            return model()->index(item, 0, rootIndex());
    }
    return {};
}

// The result points into m_groups and is valid until the next layout. The gap between two groups
// belongs to neither.
VisualGroup* InstanceView::groupAt(const QPoint& point)
{
    layOutPending();
    const int y = point.y() + verticalOffset();
    const auto group = std::find_if(m_groups.begin(), m_groups.end(), [y](const VisualGroup& candidate) {
        return y >= candidate.top && y < candidate.bottom;
    });
    return group == m_groups.end() ? nullptr : &*group;
}

// `item` must be a row that the last layout has seen, as the search result is dereferenced
// unchecked.
VisualGroup& InstanceView::groupOf(int item)
{
    return *std::find_if(m_groups.begin(), m_groups.end(), [item](const VisualGroup& group) {
        return std::binary_search(group.items.begin(), group.items.end(), item);
    });
}

QString InstanceView::groupNameAt(const QPoint& point)
{
    const VisualGroup* group = groupAt(point);
    return group ? group->name : QString();
}

void InstanceView::scrollTo(const QModelIndex& index, ScrollHint hint)
{
    const QRect rect = visualRect(index);
    if (rect.isNull())
        return;
    // In a viewport 400 high, a tile from 380 to 439 has a toTop of 375 and a toBottom of 439 + 5
    // - 399 = 45. EnsureVisible scrolls by 45, and PositionAtCenter by their mean, 210.
    const int lastLine = viewport()->height() - 1;
    const int toTop = rect.top() - tileSpacing;
    const int toBottom = std::min(toTop, rect.bottom() + tileSpacing - lastLine); // keeps the top visible
    int distance = 0;
    if (hint == PositionAtTop || (hint == EnsureVisible && rect.top() < 0))
        distance = toTop;
    else if (hint == PositionAtBottom || (hint == EnsureVisible && rect.bottom() > lastLine))
        distance = toBottom;
    else if (hint == PositionAtCenter)
        distance = (toTop + rect.bottom() + tileSpacing - lastLine) / 2;
    verticalScrollBar()->setValue(verticalOffset() + distance);
}

void InstanceView::paintEvent(QPaintEvent* event)
{
    layOutPending();
    QPainter painter(viewport());
    painter.setClipRegion(event->region());
    // Painted first, so that headers and tiles cover it.
    if (m_cat)
        m_cat->paint(&painter, viewport()->rect());
    if (m_tiles.empty()) {
        const QString text = tr("Welcome!") + '\n' + tr("Click \"Add Instance\" to get started.");
        paintInfoLabel(painter, viewport()->rect(), text, palette());
        return;
    }
    paintGroupHeaders(painter, event->rect());
    paintTiles(painter);
}

void InstanceView::paintGroupHeaders(QPainter& painter, const QRect& exposed)
{
    for (const VisualGroup& group : m_groups) {
        const QRect header(contentMargin, group.top - verticalOffset(), viewport()->width() - 2 * contentMargin,
                           VisualGroup::headerHeight());
        if (header.intersects(exposed))
            group.drawHeader(painter, header, palette());
    }
}

/// Paints the tiles. The delegate skips those that need no painting.
void InstanceView::paintTiles(QPainter& painter)
{
    QStyleOptionViewItem option;
    initViewItemOption(&option);
    option.features |= QStyleOptionViewItem::WrapText;
    // Enabled, selected and focused differ between tiles, so the view's own values are removed
    // here and set again for each tile.
    const auto shared = option.state & ~(QStyle::State_Enabled | QStyle::State_Selected | QStyle::State_HasFocus);
    for (int row = 0; row < int(m_tiles.size()); ++row) {
        const QModelIndex index = model()->index(row, 0, rootIndex());
        if (m_tiles[row].rect.isNull() || !index.isValid())
            continue;
        option.rect = m_tiles[row].rect.translated(-offset());
        option.state = shared;
        option.state.setFlag(QStyle::State_Enabled, index.flags() & Qt::ItemIsEnabled);
        option.state.setFlag(QStyle::State_Selected, selectionModel()->isSelected(index));
        option.state.setFlag(QStyle::State_HasFocus, index == currentIndex());
        itemDelegate()->paint(&painter, option, index);
    }
}
