// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/InstanceViewAccessibility.h"

#include "ui/main/InstanceView.h"

#include <QAbstractItemView>
#include <QAccessible>
#include <QAccessibleObject>
#include <QHash>
#include <QPersistentModelIndex>
#include <QPointer>

namespace {

using SelectionFlag = QItemSelectionModel::SelectionFlag;

/// Selects a tile and makes it current, as the launcher's actions need. Expands its group if that is collapsed.
void selectAsCurrent(QAbstractItemView* view, const QModelIndex& index, QItemSelectionModel::SelectionFlags lines = {})
{
    // Selecting runs connected slots, which may change the model. A persistent index follows its
    // row through that, so the right tile is revealed afterwards.
    const QPersistentModelIndex selected = index;
    // Adds to the selection without clearing it. Callers that allow only one tile or range clear
    // it first.
    view->selectionModel()->setCurrentIndex(index, QItemSelectionModel::Select | lines);
    // Null for another kind of view, which has no groups to expand.
    if (auto* const tiles = qobject_cast<InstanceView*>(view))
        tiles->reveal(selected);
}

/// One tile. Can outlive the view, and is invalid then.
class AccessibleInstanceViewItem : public QAccessibleInterface,
                                   public QAccessibleTableCellInterface,
                                   public QAccessibleActionInterface
{
public:
    AccessibleInstanceViewItem(QAbstractItemView* view, const QModelIndex& index) : m_view(view), m_index(index) {}

    // The view pointer becomes null when the view is destroyed, and the index becomes invalid when
    // its row is removed. Methods that use either one check this first, as assistive software may
    // hold on to the item.
    bool isValid() const override { return m_view && m_view->model() && m_index.isValid(); }
    QObject* object() const override { return nullptr; }
    QAccessibleInterface* parent() const override { return QAccessible::queryAccessibleInterface(m_view); }
    QAccessibleInterface* child(int) const override { return nullptr; }
    QAccessibleInterface* childAt(int, int) const override { return nullptr; }
    int childCount() const override { return 0; }
    int indexOfChild(const QAccessibleInterface*) const override { return -1; }
    QAccessible::Role role() const override { return QAccessible::ListItem; }
    QAccessible::State state() const override;
    QRect rect() const override;
    QString text(QAccessible::Text type) const override;
    void setText(QAccessible::Text type, const QString& text) override;
    void* interface_cast(QAccessible::InterfaceType type) override;

    bool isSelected() const override { return isValid() && m_view->selectionModel()->isSelected(m_index); }
    QList<QAccessibleInterface*> columnHeaderCells() const override { return {}; }
    QList<QAccessibleInterface*> rowHeaderCells() const override { return {}; }
    // Invalid items answer -1 here and in rowIndex(), so they cannot be mistaken for the first
    // cell.
    int columnIndex() const override { return isValid() ? m_index.column() : -1; }
    int rowIndex() const override { return isValid() ? m_index.row() : -1; }
    int columnExtent() const override { return 1; }
    int rowExtent() const override { return 1; }
    // The same interface as parent(). indexOfChild() compares it with itself to recognize its own
    // cells.
    QAccessibleInterface* table() const override { return parent(); }

    QStringList actionNames() const override { return {toggleAction()}; }
    void doAction(const QString& name) override;
    QStringList keyBindingsForAction(const QString&) const override { return {}; }

private:
    const QPointer<QAbstractItemView> m_view;
    // Follows the tile when rows are inserted, removed or moved around it. modelChange() relies on
    // this to find the new number of a child.
    const QPersistentModelIndex m_index;
};

/// Presents the tiles as a list, in the order of the model.
class AccessibleInstanceView : public QAccessibleTableInterface, public QAccessibleObject
{
public:
    explicit AccessibleInstanceView(QWidget* view) : QAccessibleObject(view) {}
    // The children are registered with QAccessible, which keeps them until they are deleted there
    // by id.
    ~AccessibleInstanceView() override { deleteChildren(); }

    bool isValid() const override { return view(); }
    QAccessible::Role role() const override { return QAccessible::List; }
    QAccessible::State state() const override { return {}; }
    QString text(QAccessible::Text type) const override;
    QRect rect() const override;
    QAccessibleInterface* parent() const override { return QAccessible::queryAccessibleInterface(view()->parent()); }
    QAccessibleInterface* child(int number) const override;
    QAccessibleInterface* childAt(int x, int y) const override;
    // Uses the same column factor as child(), cellAt() and indexOfChild(). The four must agree, or
    // numbers would lead to the wrong cells.
    int childCount() const override { return rowCount() * modelColumnCount(); }
    int indexOfChild(const QAccessibleInterface* child) const override;
    void* interface_cast(QAccessible::InterfaceType type) override;

    QAccessibleInterface* caption() const override { return nullptr; }
    QAccessibleInterface* summary() const override { return nullptr; }
    QAccessibleInterface* cellAt(int row, int column) const override;
    QString columnDescription(int column) const override { return header(column, Qt::Horizontal); }
    QString rowDescription(int row) const override { return header(row, Qt::Vertical); }
    int columnCount() const override { return model() ? 1 : 0; }
    int rowCount() const override { return model() ? model()->rowCount(view()->rootIndex()) : 0; }

    int selectedCellCount() const override { return int(selectedIndexes().size()); }
    QList<QAccessibleInterface*> selectedCells() const override;
    int selectedColumnCount() const override { return int(selectedColumns().size()); }
    int selectedRowCount() const override { return int(selectedRows().size()); }
    QList<int> selectedColumns() const override;
    QList<int> selectedRows() const override;
    bool isColumnSelected(int column) const override { return isSelected(column, columns); }
    bool isRowSelected(int row) const override { return isSelected(row, rows); }
    bool selectRow(int row) override { return select(row, rows); }
    bool selectColumn(int column) override { return select(column, columns); }
    bool unselectRow(int row) override { return unselect(row, rows); }
    bool unselectColumn(int column) override { return unselect(column, columns); }
    void modelChange(QAccessibleTableModelChangeEvent* event) override;

private:
    static constexpr SelectionFlag rows = QItemSelectionModel::Rows;
    static constexpr SelectionFlag columns = QItemSelectionModel::Columns;

    // Null once the widget is gone. model() and most other methods dereference it, so they may be
    // called only while isValid() is true.
    QAbstractItemView* view() const { return qobject_cast<QAbstractItemView*>(object()); }
    QAbstractItemModel* model() const { return view()->model(); }
    int modelColumnCount() const { return model() ? model()->columnCount(view()->rootIndex()) : 0; }
    QString header(int section, Qt::Orientation orientation) const;
    QModelIndexList selectedIndexes() const;

    /// These functions work on a row or a column, depending on `lines`.
    QModelIndex firstCellOf(int line, SelectionFlag lines) const;
    // False for a line outside the model, so callers can ask about the neighbours of the first and
    // last line without a range check.
    bool isSelected(int line, SelectionFlag lines) const;
    bool select(int line, SelectionFlag lines);
    bool unselect(int line, SelectionFlag lines);
    void deleteChildren();

    // Mutable because child() is const but creates items on demand. Holds only ids, as QAccessible
    // owns the items.
    mutable QHash<int, QAccessible::Id> m_children; ///< by child index, which counts the cells row by row
};

QAccessible::State AccessibleInstanceViewItem::state() const
{
    QAccessible::State state;
    // An item without a tile reports no flags, not even that it is invisible.
    if (!isValid())
        return state;
    const QRect viewRect(m_view->mapToGlobal(QPoint()), m_view->size());
    state.focused = m_view->selectionModel()->currentIndex() == m_index;
    state.selected = isSelected();
    // A tile in a collapsed group has a null rectangle, which intersects nothing, so it counts as
    // invisible, just like one that is scrolled out of the view.
    state.invisible = !viewRect.intersects(rect());
    // Without a check state in the model, the value converts to 0, which is unchecked.
    state.checked = m_index.data(Qt::CheckStateRole).toInt() == Qt::Checked;
    if (m_index.flags() & Qt::ItemIsSelectable) {
        state.selectable = true;
        state.focusable = true;
        state.multiSelectable = m_view->selectionMode() == QAbstractItemView::MultiSelection;
        state.extSelectable = m_view->selectionMode() == QAbstractItemView::ExtendedSelection;
    }
    return state;
}

QRect AccessibleInstanceViewItem::rect() const
{
    const QRect rect = isValid() ? m_view->visualRect(m_index) : QRect();
    // A null rectangle is returned as it is. Mapping its corner would give a position on the
    // screen to a tile that has none.
    return rect.isNull() ? rect : QRect(m_view->viewport()->mapToGlobal(rect.topLeft()), rect.size());
}

QString AccessibleInstanceViewItem::text(QAccessible::Text type) const
{
    if (!isValid())
        return {};
    if (type == QAccessible::Description)
        return m_index.data(Qt::AccessibleDescriptionRole).toString();
    if (type != QAccessible::Name)
        return {};
    const QString name = m_index.data(Qt::AccessibleTextRole).toString();
    // Falls back to the displayed text when the model has no separate accessible name.
    return name.isEmpty() ? m_index.data().toString() : name;
}

// Writes to the model whichever type is given, but only for a tile that the model marks as
// editable.
void AccessibleInstanceViewItem::setText(QAccessible::Text, const QString& text)
{
    if (isValid() && m_index.flags() & Qt::ItemIsEditable)
        m_view->model()->setData(m_index, text);
}

// The casts matter because the result is a void pointer: each base class has its own address
// within the object, and the caller converts the pointer straight to the requested interface.
void* AccessibleInstanceViewItem::interface_cast(QAccessible::InterfaceType type)
{
    if (type == QAccessible::TableCellInterface)
        return static_cast<QAccessibleTableCellInterface*>(this);
    if (type == QAccessible::ActionInterface)
        return static_cast<QAccessibleActionInterface*>(this);
    return nullptr;
}

// Selects the tile if it is not selected, and deselects it otherwise. Views that select whole rows
// or columns go through the list's own functions, so the rules for each selection mode are applied
// there. Only the selection of single cells is handled here.
void AccessibleInstanceViewItem::doAction(const QString& name)
{
    // An invalid item is treated like a view without selection, so the check below also protects
    // the later uses of m_view.
    const auto mode = isValid() ? m_view->selectionMode() : QAbstractItemView::NoSelection;
    if (name != toggleAction() || mode == QAbstractItemView::NoSelection)
        return;
    const bool selects = !isSelected();
    QAccessibleTableInterface* const lines = table()->tableInterface();
    switch (m_view->selectionBehavior()) {
    case QAbstractItemView::SelectRows:
        selects ? lines->selectRow(m_index.row()) : lines->unselectRow(m_index.row());
        return;
    case QAbstractItemView::SelectColumns:
        selects ? lines->selectColumn(m_index.column()) : lines->unselectColumn(m_index.column());
        return;
    case QAbstractItemView::SelectItems:
        break;
    }
    // selectAsCurrent() only adds, so in single selection the previous tile has to be cleared
    // first.
    if (selects) {
        if (mode == QAbstractItemView::SingleSelection)
            m_view->clearSelection();
        selectAsCurrent(m_view, m_index);
        return;
    }
    const bool isSingleRange =
        mode == QAbstractItemView::SingleSelection || mode == QAbstractItemView::ContiguousSelection;
    // In single and contiguous selection, the last selected cell stays selected. With three cells
    // selected in contiguous mode, one can be removed; with one, nothing happens.
    if (!isSingleRange || lines->selectedCellCount() > 1)
        m_view->selectionModel()->select(m_index, QItemSelectionModel::Deselect);
}

QString AccessibleInstanceView::text(QAccessible::Text type) const
{
    return type == QAccessible::Description ? view()->accessibleDescription() : view()->accessibleName();
}

// A hidden view reports a null rectangle instead of the place where it would be.
QRect AccessibleInstanceView::rect() const
{
    return view()->isVisible() ? QRect(view()->mapToGlobal(QPoint()), view()->size()) : QRect();
}

// Creates items on first use and returns the same one for a number until modelChange() renumbers
// or deletes it. Numbers count row by row: with three columns, 7 is row 2, column 1.
QAccessibleInterface* AccessibleInstanceView::child(int number) const
{
    if (!model())
        return nullptr;
    if (const auto known = m_children.constFind(number); known != m_children.cend())
        return QAccessible::accessibleInterface(*known);
    // Without columns there is nothing to divide by. The lookup below then finds no index, and
    // null is returned.
    const int row = modelColumnCount() > 0 ? number / modelColumnCount() : 0;
    const int column = modelColumnCount() > 0 ? number % modelColumnCount() : number;
    const QModelIndex index = model()->index(row, column, view()->rootIndex());
    if (!index.isValid()) {
        qWarning("AccessibleInstanceView::child: Invalid index at: %d %d", row, column);
        return nullptr;
    }
    auto* const item = new AccessibleInstanceViewItem(view(), index);
    // Registering hands the item to QAccessible, so it must not be deleted directly, only through
    // deleteAccessibleInterface().
    m_children.insert(number, QAccessible::registerAccessibleInterface(item));
    return item;
}

// Takes screen coordinates. Gives null between tiles and on group headers, where the view has no
// index.
QAccessibleInterface* AccessibleInstanceView::childAt(int x, int y) const
{
    const QModelIndex index = view()->indexAt(view()->viewport()->mapFromGlobal(QPoint(x, y)));
    return index.isValid() ? cellAt(index.row(), index.column()) : nullptr;
}

QAccessibleInterface* AccessibleInstanceView::cellAt(int row, int column) const
{
    const QModelIndex index = model() ? model()->index(row, column, view()->rootIndex()) : QModelIndex();
    if (!index.isValid()) {
        qWarning() << "AccessibleInstanceView::cellAt: invalid index:" << index << "for" << view();
        return nullptr;
    }
    // Goes through child() so that a cell has a single item, however it is looked up.
    return child(row * modelColumnCount() + column);
}

// Reverses child(): row 2, column 1 of three columns gives 7. Gives -1 for an interface that is no
// table cell, for an item whose tile is gone, and for a cell of another table. modelChange() uses
// that to find items to delete.
int AccessibleInstanceView::indexOfChild(const QAccessibleInterface* child) const
{
    auto* const cell = const_cast<QAccessibleInterface*>(child)->tableCellInterface();
    const bool isOurs = cell && child->isValid() && cell->table() == this;
    return isOurs ? cell->rowIndex() * modelColumnCount() + cell->columnIndex() : -1;
}

void* AccessibleInstanceView::interface_cast(QAccessible::InterfaceType type)
{
    return type == QAccessible::TableInterface ? static_cast<QAccessibleTableInterface*>(this) : nullptr;
}

QString AccessibleInstanceView::header(int section, Qt::Orientation orientation) const
{
    return model() ? model()->headerData(section, orientation).toString() : QString();
}

QModelIndexList AccessibleInstanceView::selectedIndexes() const
{
    return view()->selectionModel() ? view()->selectionModel()->selectedIndexes() : QModelIndexList();
}

QList<QAccessibleInterface*> AccessibleInstanceView::selectedCells() const
{
    QList<QAccessibleInterface*> cells;
    for (const QModelIndex& index : selectedIndexes())
        cells += cellAt(index.row(), index.column());
    return cells;
}

// Lists only columns that are selected over their whole length, one selected cell is not enough if
// there are more rows.
QList<int> AccessibleInstanceView::selectedColumns() const
{
    QList<int> numbers;
    for (int column = 0; column < modelColumnCount(); ++column) {
        if (isColumnSelected(column))
            numbers += column;
    }
    return numbers;
}

QList<int> AccessibleInstanceView::selectedRows() const
{
    QList<int> numbers;
    // Contains one index for each row in which all columns are selected, so no row is listed
    // twice.
    const QModelIndexList selected =
        view()->selectionModel() ? view()->selectionModel()->selectedRows() : QModelIndexList();
    for (const QModelIndex& index : selected)
        numbers += index.row();
    return numbers;
}

bool AccessibleInstanceView::isSelected(int line, SelectionFlag lines) const
{
    const QItemSelectionModel* selection = view()->selectionModel();
    if (!selection || !firstCellOf(line, lines).isValid())
        return false;
    return lines == rows ? selection->isRowSelected(line, view()->rootIndex())
                         : selection->isColumnSelected(line, view()->rootIndex());
}

QModelIndex AccessibleInstanceView::firstCellOf(int line, SelectionFlag lines) const
{
    if (!model())
        return {};
    return lines == rows ? model()->index(line, 0, view()->rootIndex()) : model()->index(0, line, view()->rootIndex());
}

// Makes the line current as well as selected. Refuses when the view selects nothing, or only lines
// of the other direction.
bool AccessibleInstanceView::select(int line, SelectionFlag lines)
{
    const QModelIndex index = firstCellOf(line, lines);
    const auto mode = view()->selectionMode();
    const auto behavior = view()->selectionBehavior();
    const auto fitting = lines == rows ? QAbstractItemView::SelectRows : QAbstractItemView::SelectColumns;
    if (!index.isValid() || mode == QAbstractItemView::NoSelection ||
        (behavior != fitting && behavior != QAbstractItemView::SelectItems))
        return false;
    // The number of cells in the line. Single selection of items can hold one cell, so a longer
    // line is refused, while a row of a model with one column is accepted.
    const int length = lines == rows ? modelColumnCount() : rowCount();
    if (mode == QAbstractItemView::SingleSelection && behavior != fitting && length > 1)
        return false;
    // With rows 3 and 4 selected in contiguous mode, selecting row 5 extends the range. Selecting
    // row 7 would leave a hole, so the old range is cleared first.
    const bool extends = isSelected(line - 1, lines) || isSelected(line + 1, lines);
    if (mode == QAbstractItemView::SingleSelection || (mode == QAbstractItemView::ContiguousSelection && !extends))
        view()->clearSelection();
    selectAsCurrent(view(), index, lines);
    return true;
}

bool AccessibleInstanceView::unselect(int line, SelectionFlag lines)
{
    const QModelIndex index = firstCellOf(line, lines);
    const auto mode = view()->selectionMode();
    const bool isContiguous = mode == QAbstractItemView::ContiguousSelection;
    const int selected = lines == rows ? selectedRowCount() : selectedColumnCount();
    // Single and contiguous selection keep their last selected line, so removing it is refused.
    if (!index.isValid() || ((isContiguous || mode == QAbstractItemView::SingleSelection) && selected == 1))
        return false;
    QModelIndex last = index;
    // Deselects all that follows, too, so that a contiguous selection stays in one piece.
    if (isContiguous && (line == 0 || isSelected(line - 1, lines)) && isSelected(line + 1, lines))
        last = firstCellOf((lines == rows ? rowCount() : modelColumnCount()) - 1, lines);
    // With rows 2 to 6 selected in contiguous mode, unselecting row 4 also deselects 5 and 6, and
    // leaves 2 and 3. Unselecting row 2 takes away only that row, as row 1 is not selected.
    view()->selectionModel()->select(QItemSelection(index, last), QItemSelectionModel::Deselect | lines);
    return true;
}

// Keeps the child numbers in step with the model. A reset invalidates every index, so all items
// go. Changed data moves no cell and needs nothing. Other changes can shift cells, so each item is
// stored again under its new number.
void AccessibleInstanceView::modelChange(QAccessibleTableModelChangeEvent* event)
{
    if (event->modelChangeType() == QAccessibleTableModelChangeEvent::ModelReset) {
        deleteChildren();
    } else if (event->modelChangeType() != QAccessibleTableModelChangeEvent::DataChanged) {
        // The map is emptied before it is refilled, because new numbers can equal old ones. In a
        // model with one column, a row inserted at the top turns child 2 into 3 while the old
        // child 3 is still waiting to become 4.
        const auto children = std::exchange(m_children, {});
        for (const QAccessible::Id id : children) {
            const int number = indexOfChild(QAccessible::accessibleInterface(id));
            // The tile of this item was removed, so its persistent index is no longer valid.
            if (number < 0)
                QAccessible::deleteAccessibleInterface(id);
            else
                m_children.insert(number, id);
        }
    }
}

void AccessibleInstanceView::deleteChildren()
{
    // Empties the map before the items are deleted, so that it never holds the id of a deleted
    // one.
    for (const QAccessible::Id id : std::exchange(m_children, {}))
        QAccessible::deleteAccessibleInterface(id);
}

} // namespace

QAccessibleInterface* groupViewAccessibleFactory(const QString& className, QObject* object)
{
    // The check for a widget is what makes the static_cast below valid. For other classes null is
    // returned, and QAccessible can ask another factory.
    const bool isView = className == "InstanceView" && object && object->isWidgetType();
    return isView ? new AccessibleInstanceView(static_cast<QWidget*>(object)) : nullptr;
}
