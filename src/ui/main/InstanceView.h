// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/main/VisualGroup.h"

#include <QAbstractItemView>
#include <QElapsedTimer>

#include <functional>
#include <memory>
#include <vector>

class CatPainter;

/// Shows the instances as tiles, in groups that can be collapsed. After a change of the model, the layout is updated by
/// the event loop, or earlier when a position is requested.
class InstanceView : public QAbstractItemView
{
    Q_OBJECT

public:
    explicit InstanceView(QWidget* parent = nullptr);
    ~InstanceView() override;

    /// Returns whether a new group starts collapsed.
    std::function<bool(const QString& group)> groupCollapseQuery;

    void setModel(QAbstractItemModel* model) override;
    /// Returns the name of the group at a point of the viewport. Empty for none, and for ungrouped instances.
    QString groupNameAt(const QPoint& point);

    /// Returns a null rectangle for a tile in a collapsed group.
    QRect visualRect(const QModelIndex& index) const override;
    void scrollTo(const QModelIndex& index, ScrollHint hint = EnsureVisible) override;
    QModelIndex indexAt(const QPoint& point) const override;
    using QAbstractItemView::edit;
    /// Scrolls to a tile, and expands its group if that is collapsed.
    void reveal(const QModelIndex& index);
    /// Skips tiles in collapsed groups.
    void keyboardSearch(const QString& search) override;
    /// Whether the player is renaming an instance.
    bool isEditing() const { return indexWidget(currentIndex()); }
    /// Saves the name that is being edited, and closes the editor.
    void finishEditing();

signals:
    void droppedURLs(QList<QUrl> urls);
    void groupStateChanged(QString group, bool isCollapsed);

protected:
    // InstanceView.cpp: layout and painting
    void updateGeometries() override;
    void dataChanged(const QModelIndex& topLeft, const QModelIndex& bottomRight, const QList<int>& roles) override;
    void rowsInserted(const QModelIndex& parent, int start, int end) override;
    void rowsAboutToBeRemoved(const QModelIndex& parent, int start, int end) override;
    void resizeEvent(QResizeEvent* event) override;
    void changeEvent(QEvent* event) override;
    void scrollContentsBy(int dx, int dy) override;
    int horizontalOffset() const override;
    int verticalOffset() const override;
    bool isIndexHidden(const QModelIndex& index) const override;
    QRegion visualRegionForSelection(const QItemSelection& selection) const override;
    void paintEvent(QPaintEvent* event) override;

    // InstanceViewInput.cpp: keys, mouse, drag and drop
    bool edit(const QModelIndex& index, EditTrigger trigger, QEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    QModelIndex moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) override;
    void currentChanged(const QModelIndex& current, const QModelIndex& previous) override;
    void setSelection(const QRect& rect, QItemSelectionModel::SelectionFlags flags) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void startDrag(Qt::DropActions supportedActions) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dragMoveEvent(QDragMoveEvent* event) override;
    void dragLeaveEvent(QDragLeaveEvent* event) override;
    void dropEvent(QDropEvent* event) override;

private:
    /// A row of tiles on the screen.
    struct TileRow
    {
        int top;
        std::vector<int> items; ///< rows of the model
    };
    struct Tile
    {
        int row = 0; ///< index in `m_tileRows`; for a hidden tile, that of the first row below
        int column = 0;
        QRect rect; ///< null when hidden
    };

    void updateCat();
    void layOutPending() const;
    std::vector<VisualGroup> collectGroups() const;
    int layOutTiles(const VisualGroup& group, int top);
    void updateScrollBar();
    QPoint offset() const { return {horizontalOffset(), verticalOffset()}; }
    const Tile* tileOf(const QModelIndex& index) const;
    QModelIndex itemAt(int row, int column) const;
    std::vector<int> expandedGroupItems() const;
    void selectNearestOutside(int start, int end);
    VisualGroup* groupAt(const QPoint& point);
    VisualGroup& groupOf(int item);
    void paintGroupHeaders(QPainter& painter, const QRect& exposed);
    void paintTiles(QPainter& painter);

    void selectTile(const QModelIndex& index);
    bool activatesOnClick(bool wasSelected) const;
    void toggle(VisualGroup& group);
    QPixmap dragPixmap(const QModelIndexList& indexes, QPoint& corner) const;
    void dropInstance(QDropEvent* event);

    // Updated at each layout, so that lookups need no search through the model. Coordinates are relative to the whole
    // content, not to the viewport.
    std::vector<VisualGroup> m_groups;
    std::vector<TileRow> m_tileRows; ///< of all expanded groups
    std::vector<Tile> m_tiles;       ///< by the row of the model
    int m_contentHeight = 0;

    int m_tilesPerRow = -1; ///< negative for no limit
    std::unique_ptr<CatPainter> m_cat;

    int m_stickyColumn = -1; ///< the column that the Up and Down keys try to keep
    QString m_searched;      ///< letters typed in quick succession
    QElapsedTimer m_lastLetter;
    QPoint m_pressPoint;
    QPersistentModelIndex m_pressIndex;
    bool m_pressWasSelected = false;
    VisualGroup* m_pressedHeader = nullptr; ///< valid until the next layout
};
