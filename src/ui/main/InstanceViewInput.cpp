// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/InstanceView.h"

#include "core/AppServices.h"
#include "instances/InstanceList.h"

#include <QAccessible>
#include <QApplication>
#include <QDrag>
#include <QDropEvent>
#include <QKeyEvent>
#include <QMimeData>
#include <QMouseEvent>
#include <QPainter>
#include <QPointer>

#include <algorithm>
#include <limits>

namespace {

// Turns keys, mouse events and drags into selection, editing, activation, group toggling and
// drops. A press stores its tile, its point and the earlier selection in `m_pressIndex`,
// `m_pressPoint` and `m_pressWasSelected`; later mouse events read them, and `state()` tells which
// gesture is under way. Events carry viewport points, while tile rectangles and `m_pressPoint`
// include `offset()`, so it must be added or subtracted wherever the two meet. Key movement and
// search use `m_tileRows`, the rows of expanded groups, together with `m_tiles`, which is indexed
// by model row.
bool isEnabledItem(const QModelIndex& index)
{
    return index.isValid() && index.flags() & Qt::ItemIsEnabled;
}

} // namespace

/// Scrolls to the tile if a menu has opened the editor, so that the player sees the name.
bool InstanceView::edit(const QModelIndex& index, EditTrigger trigger, QEvent* event)
{
    // Qt's one-argument `edit()` passes `AllEditTriggers`; a key or a click passes its own
    // trigger, and the tile is then not scrolled.
    if (trigger == AllEditTriggers)
        reveal(index);
    const bool isEdited = QAbstractItemView::edit(index, trigger, event);
    // The filter installed last runs first, so the view sees the editor's events before the
    // delegate does. Installing it again for the same editor does not make it run twice.
    if (QWidget* editor = indexWidget(index))
        editor->installEventFilter(this);
    return isEdited;
}

/// Keeps the name editor open while another window is active. For a click on the view, `mousePressEvent` closes the
/// editor after finding the clicked tile, as a new name can move all tiles.
bool InstanceView::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() != QEvent::FocusOut || watched != indexWidget(currentIndex()))
        return QAbstractItemView::eventFilter(watched, event);
    const Qt::FocusReason reason = static_cast<QFocusEvent*>(event)->reason();
    // With `MouseFocusReason`, `hasFocus()` tells a click on the view itself from a click on some
    // other widget, which closes the editor as usual.
    const bool goesOn = reason == Qt::ActiveWindowFocusReason || (reason == Qt::MouseFocusReason && hasFocus());
    if (goesOn)
        watched->event(event); // bypasses the delegate, which would close the editor
    // True ends the filtering here, so the delegate never sees the event.
    return goesOn;
}

// The group must be expanded before scrolling, because a tile in a collapsed group has no
// rectangle to scroll to. `toggle` flips the state, so it may only run for a hidden tile.
void InstanceView::reveal(const QModelIndex& index)
{
    if (isIndexHidden(index))
        toggle(groupOf(index.row()));
    scrollTo(index);
}

void InstanceView::finishEditing()
{
    if (QWidget* editor = indexWidget(currentIndex())) {
        // Committing comes first, as closing alone would drop the typed name. `NoHint` keeps Qt
        // from opening the editor of another item.
        commitData(editor);
        closeEditor(editor, QAbstractItemDelegate::NoHint);
    }
}

// Limits the column to the last tile of the row: column 5 in a row of 3 tiles gives the tile in
// column 2. The row must exist and hold at least one tile.
QModelIndex InstanceView::itemAt(int row, int column) const
{
    const std::vector<int>& items = m_tileRows[row].items;
    return model()->index(items[std::min(column, int(items.size()) - 1)], 0, rootIndex());
}

/// Returns the tiles of expanded groups, in their order on the screen.
std::vector<int> InstanceView::expandedGroupItems() const
{
    layOutPending();
    std::vector<int> items;
    for (const TileRow& row : m_tileRows)
        items.insert(items.end(), row.items.begin(), row.items.end());
    return items;
}

/// Selects the nearest tile outside these rows of the model. Qt might select one in a collapsed group.
void InstanceView::selectNearestOutside(int start, int end)
{
    // Pairs compare by row and then by column, which is the reading order on the screen.
    const auto placeOf = [this](int item) { return std::pair(m_tiles[item].row, m_tiles[item].column); };
    int nearest = -1;
    // Stops at the first remaining tile at or after the current one; if there is none, `nearest`
    // keeps the last tile before it. With A B C D on the screen and C current, removing C selects
    // D, and removing both C and D selects B.
    for (const int item : expandedGroupItems()) {
        if (item >= start && item <= end)
            continue;
        nearest = item;
        if (placeOf(item) >= placeOf(currentIndex().row()))
            break;
    }
    // If no tile remains, the invalid index clears both the selection and the current tile.
    const QModelIndex next = nearest < 0 ? QModelIndex() : model()->index(nearest, 0, rootIndex());
    selectionModel()->setCurrentIndex(next, QItemSelectionModel::ClearAndSelect);
}

/// Letters typed in quick succession are one text, and the same letter again finds the next match.
void InstanceView::keyboardSearch(const QString& search)
{
    std::vector<int> items = expandedGroupItems();
    if (search.isEmpty() || items.empty())
        return;
    const bool isNew = !m_lastLetter.isValid() || m_lastLetter.hasExpired(QApplication::keyboardInputInterval());
    m_searched = isNew ? search : m_searched + search;
    // Restarts with each letter, so the interval counts from the previous letter and not from the
    // first.
    m_lastLetter.start();
    // True if the text consists of this letter only: "aa" without "a" is empty, but "ab" without
    // "b" leaves "a". It is also true for the first letter.
    const bool isRepeated = QString(m_searched).remove(search).isEmpty();

    const auto current = std::find(items.begin(), items.end(), currentIndex().row());
    // The search wraps around. With items 3 5 7 9 and 7 current, a new or repeated letter tries 9
    // 3 5 7, so the current tile comes last. A longer text tries 7 9 3 5 and stays on the current
    // tile while that still matches.
    if (current != items.end())
        std::rotate(items.begin(), isNew || isRepeated ? current + 1 : current, items.end());
    for (const int item : items) {
        const QModelIndex index = model()->index(item, 0, rootIndex());
        if (index.data().toString().startsWith(isRepeated ? search : m_searched, Qt::CaseInsensitive)) {
            // The next move up or down then starts from the column of the found tile.
            m_stickyColumn = -1;
            setCurrentIndex(index);
            return;
        }
    }
}

/// If the current tile is in a collapsed group, Return expands the group instead of launching the instance.
void InstanceView::keyPressEvent(QKeyEvent* event)
{
    const bool isReturn = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (isReturn && isIndexHidden(currentIndex()))
        reveal(currentIndex());
    else
        QAbstractItemView::keyPressEvent(event);
}

/// Skips collapsed groups, also when the current tile is in one.
QModelIndex InstanceView::moveCursor(CursorAction action, Qt::KeyboardModifiers)
{
    const QModelIndex current = currentIndex();
    const Tile* tile = tileOf(current);
    if (!tile) // Qt also passes `MoveNext` when the view gets the focus
        return action == MoveNext || m_tileRows.empty() ? current : itemAt(0, 0);
    // A null rectangle marks a tile in a collapsed group. Its `row` is then used as the first row
    // below that group: with `row` 2, up leads to row 1 and down to row 2.
    const bool isHidden = tile->rect.isNull();
    const int above = tile->row - 1;
    const int below = isHidden ? tile->row : tile->row + 1;
    const bool hasAbove = above >= 0;
    const bool hasBelow = below < int(m_tileRows.size());
    // A hidden tile counts as a row of its own with one column, so left and right leave the group
    // at once. `m_tileRows` is not read for it, as its `row` can be past the end.
    const int lastColumn = isHidden ? 0 : int(m_tileRows[tile->row].items.size()) - 1;
    const int column = isHidden ? 0 : tile->column;
    // Up and down keep this column even if a shorter row limits it. From column 4, a row of 2
    // tiles gives column 1, and a following row of 6 gives column 4 again. A negative value means
    // that none is set.
    if (m_stickyColumn < 0)
        m_stickyColumn = column;

    const auto moveTo = [this](int row, int newColumn) {
        const QModelIndex target = itemAt(row, newColumn);
        // Stores the column that was reached, since `newColumn` can be `atEnd`.
        m_stickyColumn = m_tiles[target.row()].column;
        return target;
    };
    constexpr int atEnd = std::numeric_limits<int>::max();
    switch (action) {
    case MoveUp:
        return hasAbove ? itemAt(above, m_stickyColumn) : current;
    case MoveDown:
        return hasBelow ? itemAt(below, m_stickyColumn) : current;
    case MoveLeft:
        if (column > 0)
            return moveTo(tile->row, column - 1);
        return hasAbove ? moveTo(above, atEnd) : current;
    case MoveRight:
        if (column < lastColumn)
            return moveTo(tile->row, column + 1);
        return hasBelow ? moveTo(below, 0) : current;
    case MoveHome:
        return isHidden ? current : moveTo(tile->row, 0);
    case MoveEnd:
        return isHidden ? current : moveTo(tile->row, atEnd);
    // Page keys and Tab do not move the current tile.
    default:
        return current;
    }
}

void InstanceView::currentChanged(const QModelIndex& current, const QModelIndex& previous)
{
    QAbstractItemView::currentChanged(current, previous);
    // The child number of a tile is its model row. The event is only built while assistive
    // technology is in use.
    if (QAccessible::isActive() && current.isValid()) {
        QAccessibleEvent event(this, QAccessible::Focus);
        event.setChild(current.row());
        QAccessible::updateAccessibility(&event);
    }
}

/// Selects the tiles in the rectangle. Keeps the selection if there are none.
void InstanceView::setSelection(const QRect& rect, QItemSelectionModel::SelectionFlags flags)
{
    layOutPending();
    const QRect area = rect.translated(offset());
    QItemSelection selection;
    // A null rectangle intersects nothing, so tiles in collapsed groups are never selected here.
    for (size_t row = 0; row < m_tiles.size(); ++row) {
        if (m_tiles[row].rect.intersects(area)) {
            const QModelIndex index = model()->index(int(row), 0, rootIndex());
            selection.select(index, index);
        }
    }
    if (!selection.isEmpty())
        selectionModel()->select(selection, flags);
}

// Makes the tile the only selected one. Does nothing for an invalid or disabled index, so dragging
// across empty space keeps the last selection.
void InstanceView::selectTile(const QModelIndex& index)
{
    if (isEnabledItem(index))
        selectionModel()->setCurrentIndex(index, QItemSelectionModel::ClearAndSelect);
}

void InstanceView::mousePressEvent(QMouseEvent* event)
{
    const QPoint point = event->position().toPoint();
    m_pressIndex = indexAt(point);
    finishEditing();
    // Must be read before `selectTile` below changes the selection; the release passes it to
    // `activatesOnClick`.
    m_pressWasSelected = m_pressIndex.isValid() && selectionModel()->isSelected(m_pressIndex);
    // Includes the scroll offset, so the point stays on the same content if the view scrolls
    // before the drag starts.
    m_pressPoint = point + offset();

    VisualGroup* group = groupAt(point);
    if (event->button() == Qt::LeftButton && group && group->isOnToggle(m_pressPoint)) {
        m_pressedHeader = group;
        setState(ExpandingState); // also for collapsing: Qt delays layouts in `CollapsingState`
        return;
    }
    if (!isEnabledItem(m_pressIndex))
        return;
    if (m_pressIndex != currentIndex())
        m_stickyColumn = -1;
    const bool scrolls = hasAutoScroll();
    setAutoScroll(false); // otherwise the tile may move away from the mouse
    selectTile(m_pressIndex);
    setAutoScroll(scrolls);
    emit pressed(m_pressIndex);
}

void InstanceView::mouseMoveEvent(QMouseEvent* event)
{
    if (state() == ExpandingState)
        return;
    const QPoint point = event->position().toPoint();
    if (state() == DraggingState) {
        // Converts the press back to the viewport. With a drag distance of 10, a move by 6 and 5
        // pixels has length 11 and starts the drag.
        if ((m_pressPoint - offset() - point).manhattanLength() <= QApplication::startDragDistance())
            return;
        // A release after the drag must not count as a click on the pressed tile.
        m_pressIndex = QModelIndex();
        const QPointer self(this);
        startDrag(model()->supportedDragActions());
        if (!self) // A game that starts may close the window.
            return;
        setState(NoState);
        stopAutoScroll();
    } else if (m_pressIndex.isValid() && state() != DragSelectingState && event->buttons() != Qt::NoButton &&
               !selectedIndexes().isEmpty()) {
        // This move only prepares the drag; the next ones check the distance.
        setState(DraggingState);
    } else if (event->buttons() & Qt::LeftButton && selectionModel()) {
        setState(DragSelectingState);
        selectTile(indexAt(point));
    }
}

void InstanceView::mouseReleaseEvent(QMouseEvent* event)
{
    const QPoint point = event->position().toPoint();
    // Persistent, because slots of `clicked` can change the model before the index is used again.
    const QPersistentModelIndex index = indexAt(point);
    const bool pressedHeader = state() == ExpandingState;
    setState(NoState);
    if (pressedHeader) {
        // Moving to another group before the release cancels the toggle.
        if (event->button() == Qt::LeftButton && m_pressedHeader && groupAt(point) == m_pressedHeader)
            toggle(*m_pressedHeader);
        return;
    }
    if (!index.isValid() || index != m_pressIndex)
        return;
    const bool wasSelected = m_pressWasSelected;
    if (event->button() == Qt::LeftButton)
        emit clicked(index);
    if (isEnabledItem(index) && activatesOnClick(wasSelected))
        emit activated(index);
}

void InstanceView::toggle(VisualGroup& group)
{
    group.isCollapsed = !group.isCollapsed;
    // Both values are read before the layout, so the signal does not depend on `group` still
    // existing afterwards.
    const QString name = group.name;
    const bool isCollapsed = group.isCollapsed;
    doItemsLayout();
    emit groupStateChanged(name, isCollapsed);
}

bool InstanceView::activatesOnClick(bool wasSelected) const
{
    QStyleOptionViewItem option;
    initViewItemOption(&option);
    // The style may answer differently for a tile that was already selected before the click.
    option.state.setFlag(QStyle::State_Selected, wasSelected);
    return style()->styleHint(QStyle::SH_ItemView_ActivateItemOnSingleClick, &option, this);
}

void InstanceView::mouseDoubleClickEvent(QMouseEvent* event)
{
    const QPersistentModelIndex index = indexAt(event->position().toPoint());
    // Two quick clicks on different tiles, or on a group's toggle, are separate presses.
    if (!isEnabledItem(index) || index != m_pressIndex) {
        QMouseEvent press(QEvent::MouseButtonPress, event->position(), event->scenePosition(), event->globalPosition(),
                          event->button(), event->buttons(), event->modifiers());
        mousePressEvent(&press);
        return;
    }
    emit doubleClicked(index);
    // If the style activates on a single click, the release has already done so.
    if (isEnabledItem(index) && !activatesOnClick(false))
        emit activated(index);
}

void InstanceView::startDrag(Qt::DropActions supportedActions)
{
    const QModelIndexList indexes = selectedIndexes();
    QMimeData* const data = indexes.isEmpty() ? nullptr : model()->mimeData(indexes);
    if (!data)
        return;
    QPoint corner;
    const QPixmap pixmap = dragPixmap(indexes, corner);
    auto* drag = new QDrag(this);
    drag->setPixmap(pixmap);
    drag->setMimeData(data);
    // The hot spot is the mouse position within the pixmap: a press at (130, 90) with the corner
    // at (100, 60) gives (30, 30).
    drag->setHotSpot(m_pressPoint - offset() - corner);
    const bool isSupported = supportedActions & defaultDropAction();
    // With `IgnoreAction`, Qt chooses a default from the supported actions.
    drag->exec(supportedActions, isSupported ? defaultDropAction() : Qt::IgnoreAction);
}

/// Paints the tiles in their arrangement. Sets `corner` to the pixmap's position in the viewport.
QPixmap InstanceView::dragPixmap(const QModelIndexList& indexes, QPoint& corner) const
{
    QRect area;
    for (const QModelIndex& index : indexes)
        area |= visualRect(index);
    corner = area.topLeft();
    // A painter cannot draw on a pixmap without a size.
    if (area.isEmpty())
        return {};
    // The size is in device pixels, while painting uses logical ones: 120 x 100 at ratio 2 needs
    // 240 x 200.
    QPixmap pixmap(area.size() * devicePixelRatioF());
    pixmap.setDevicePixelRatio(devicePixelRatioF());
    // A new pixmap has undefined content.
    pixmap.fill(Qt::transparent);
    QPainter painter(&pixmap);
    QStyleOptionViewItem option;
    initViewItemOption(&option);
    option.state |= QStyle::State_Selected;
    for (const QModelIndex& index : indexes) {
        option.rect = visualRect(index).translated(-corner);
        itemDelegate()->paint(&painter, option, index);
    }
    return pixmap;
}

void InstanceView::dragEnterEvent(QDragEnterEvent* event)
{
    event->acceptProposedAction();
}

void InstanceView::dragMoveEvent(QDragMoveEvent* event)
{
    startAutoScroll(); // stops by itself unless the mouse is near an edge
    event->acceptProposedAction();
}

void InstanceView::dragLeaveEvent(QDragLeaveEvent*)
{
    stopAutoScroll();
}

void InstanceView::dropEvent(QDropEvent* event)
{
    stopAutoScroll();
    setState(NoState);
    // Only a drag that began in this view moves an instance to another group; other drags are
    // handled by their URLs.
    if (event->source() == this) {
        dropInstance(event);
    } else if (event->mimeData()->hasUrls()) {
        event->setDropAction(Qt::CopyAction); // A program that moves a file may delete it before the import.
        // `acceptProposedAction()` would replace the copy action set above.
        event->accept();
        emit droppedURLs(event->mimeData()->urls());
    }
}

void InstanceView::dropInstance(QDropEvent* event)
{
    const VisualGroup* group = groupAt(event->position().toPoint());
    if (!(event->possibleActions() & Qt::MoveAction) || !group) {
        event->ignore();
        return;
    }
    // Copied so that the group is not needed once the instance list changes.
    const QString name = group->name;
    const auto id = QString::fromUtf8(event->mimeData()->data("application/x-instanceid"));
    event->setDropAction(Qt::MoveAction);
    event->accept();
    AppServices::instance()->instances()->setInstanceGroup(id, name);
    doItemsLayout();
}
