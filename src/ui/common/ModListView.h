// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QHeaderView>
#include <QTreeView>

/// How lists of mods, packs and components look. One column, the first with a title, takes the width that the others
/// leave. Files can be dropped into it.
class ModListView : public QTreeView
{
    Q_OBJECT

public:
    explicit ModListView(QWidget* parent = nullptr);

    void setModel(QAbstractItemModel* model) override;
    /// One for each column, after `setModel`.
    void setResizeModes(const QList<QHeaderView::ResizeMode>& modes);
};
