// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QHeaderView>
#include <QTreeView>

/// How lists of mods, packs, worlds and components look. One column, the first with a title, takes the width that the
/// others leave. Files can be dropped into it.
///
/// The rows that somebody looks at, or points to, stay in place while others come, go or change their order.
class ModListView : public QTreeView
{
    Q_OBJECT

public:
    explicit ModListView(QWidget* parent = nullptr);

    void setModel(QAbstractItemModel* model) override;
    /// One for each column, after `setModel`.
    void setResizeModes(const QList<QHeaderView::ResizeMode>& modes);

    void doItemsLayout() override;

protected:
    void scrollContentsBy(int dx, int dy) override;
    void resizeEvent(QResizeEvent* event) override;
    void rowsAboutToBeRemoved(const QModelIndex& parent, int start, int end) override;

private:
    struct SeenRow
    {
        QPersistentModelIndex index;
        QRect place;
    };

    void noteSeenRows();
    int movementOf(QList<SeenRow> rows) const;
    void fitWideColumn();

    int m_wideColumn = -1;
    QList<SeenRow> m_seenRows;
};
