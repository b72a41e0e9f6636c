// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QHeaderView>
#include <QTreeView>

/// The view for lists of mods, packs, worlds and components. The first column with a title takes the width that the
/// others leave. Files can be dropped into the list.
///
/// Visible rows stay in place while others are added, removed or sorted.
class ModListView : public QTreeView
{
    Q_OBJECT

public:
    explicit ModListView(QWidget* parent = nullptr);

    void setModel(QAbstractItemModel* model) override;
    /// Needs one mode for each column. Call this after `setModel`.
    void setResizeModes(const QList<QHeaderView::ResizeMode>& modes);

    void doItemsLayout() override;

protected:
    void scrollContentsBy(int dx, int dy) override;
    void resizeEvent(QResizeEvent* event) override;
    void rowsAboutToBeRemoved(const QModelIndex& parent, int start, int end) override;

private:
    struct VisibleRow
    {
        QPersistentModelIndex index;
        QRect place;
    };

    void rememberVisibleRows();
    int scrollCorrection(QList<VisibleRow> rows) const;
    void fitWideColumn();

    int m_wideColumn = -1;
    QList<VisibleRow> m_visibleRows;
};
