// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/ModListView.h"

#include "ui/common/NameDelegate.h"

#include <QResizeEvent>
#include <QScrollBar>

#include <algorithm>

namespace {

constexpr int minLettersInWideColumn = 20;

} // namespace

ModListView::ModListView(QWidget* parent) : QTreeView(parent)
{
    setItemDelegate(new NameDelegate(this));
    setAllColumnsShowFocus(true);
    setExpandsOnDoubleClick(false);
    setRootIsDecorated(false);
    setSortingEnabled(true);
    setAlternatingRowColors(true);
    setSelectionMode(ExtendedSelection);
    setSelectionBehavior(SelectRows);
    setHeaderHidden(false);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAsNeeded);
    setVerticalScrollMode(ScrollPerPixel);
    setDropIndicatorShown(true);
    setDragDropMode(DropOnly);
    viewport()->setAcceptDrops(true);
    connect(header(), &QHeaderView::sectionResized, this, [this](int column) {
        if (header()->sectionResizeMode(column) == QHeaderView::ResizeToContents) // other columns are resized later
            QMetaObject::invokeMethod(this, &ModListView::fitWideColumn, Qt::QueuedConnection);
        else if (column != m_wideColumn)
            fitWideColumn();
    });
}

void ModListView::setModel(QAbstractItemModel* model)
{
    QTreeView::setModel(model);
    QHeaderView* titles = header();
    titles->setStretchLastSection(false);
    m_wideColumn = -1;
    if (titles->count() == 0)
        return;

    // A first column without a title holds the check boxes.
    const bool hasChecks = model->headerData(0, titles->orientation()).toString().isEmpty();
    QList<QHeaderView::ResizeMode> modes(titles->count(), QHeaderView::Interactive);
    modes[hasChecks && modes.size() > 1 ? 1 : 0] = QHeaderView::Stretch;
    setResizeModes(modes);
}

void ModListView::setResizeModes(const QList<QHeaderView::ResizeMode>& modes)
{
    m_wideColumn = int(modes.indexOf(QHeaderView::Stretch));
    for (int column = 0; column < modes.size(); ++column)
        header()->setSectionResizeMode(column, modes.at(column));
}

/// Keeps the wide column readable. Where the other columns leave too little room for that, the list scrolls sideways.
void ModListView::fitWideColumn()
{
    QHeaderView* const titles = header();
    if (m_wideColumn < 0 || titles->isSectionHidden(m_wideColumn))
        return;
    const int picture = std::max(0, iconSize().width());
    const int minWidth = picture + minLettersInWideColumn * fontMetrics().averageCharWidth();
    const int room = viewport()->width() - titles->length() + titles->sectionSize(m_wideColumn);
    const auto mode = room < minWidth ? QHeaderView::Interactive : QHeaderView::Stretch;
    if (titles->sectionResizeMode(m_wideColumn) != mode)
        titles->setSectionResizeMode(m_wideColumn, mode);
    if (room < minWidth && titles->sectionSize(m_wideColumn) < minWidth)
        titles->resizeSection(m_wideColumn, minWidth);
}

void ModListView::resizeEvent(QResizeEvent* event)
{
    const QRect current = visualRect(currentIndex());
    QTreeView::resizeEvent(event);
    fitWideColumn();
    // When details open below the list, the current row must stay in sight.
    if (current.intersects({{0, 0}, event->oldSize()}) && current.bottom() >= viewport()->height())
        verticalScrollBar()->setValue(verticalScrollBar()->value() + current.bottom() + 1 - viewport()->height());
    rememberVisibleRows();
}

void ModListView::scrollContentsBy(int dx, int dy)
{
    for (VisibleRow& row : m_visibleRows)
        row.place.translate(0, dy);
    QTreeView::scrollContentsBy(dx, dy);
    rememberVisibleRows();
}

/// Turns off scrolling, as Qt makes a neighbour of the removed row the current one, and would scroll there.
void ModListView::rowsAboutToBeRemoved(const QModelIndex& parent, int start, int end)
{
    setAutoScroll(false);
    connect(model(), &QAbstractItemModel::rowsRemoved, this, [this] { setAutoScroll(true); }, Qt::SingleShotConnection);
    QTreeView::rowsAboutToBeRemoved(parent, start, end);
}

void ModListView::doItemsLayout()
{
    const QList<VisibleRow> rowsBefore = std::exchange(m_visibleRows, {});
    const bool isAtTop = verticalScrollBar()->value() == 0; // new rows at the top then become visible
    QTreeView::doItemsLayout();
    if (!isAtTop)
        verticalScrollBar()->setValue(verticalScrollBar()->value() + scrollCorrection(rowsBefore));
    rememberVisibleRows();
    // Painting the header may call this function, as it needs the column widths. Qt then does not repaint the rows.
    if (header()->viewport()->testAttribute(Qt::WA_WState_InPaintEvent))
        QMetaObject::invokeMethod(viewport(), qOverload<>(&QWidget::update), Qt::QueuedConnection);
}

void ModListView::rememberVisibleRows()
{
    QList<VisibleRow> rows;
    for (QModelIndex row = indexAt({0, 0}); row.isValid(); row = indexBelow(row)) {
        const QRect place = visualRect(row);
        if (place.top() >= viewport()->height())
            break;
        rows.append({row, place});
    }
    m_visibleRows = rows;
}

/// Returns how far the row under the mouse has moved or, without the mouse, the top one. Ignores rows that were sorted
/// far away from most others.
int ModListView::scrollCorrection(QList<VisibleRow> rows) const
{
    rows.removeIf([](const VisibleRow& row) { return !row.index.isValid(); });
    if (rows.isEmpty())
        return 0;
    const auto movement = [this](const VisibleRow& row) { return visualRect(row.index).top() - row.place.top(); };
    std::ranges::sort(rows, {}, movement);
    const int usual = movement(rows.at(rows.size() / 2));
    rows.removeIf([&](const VisibleRow& row) { return std::abs(movement(row) - usual) >= viewport()->height(); });
    const int eye = viewport()->underMouse() ? viewport()->mapFromGlobal(QCursor::pos()).y() : 0;
    return movement(*std::ranges::min_element(
        rows, {}, [eye](const VisibleRow& row) { return std::abs(row.place.center().y() - eye); }));
}
