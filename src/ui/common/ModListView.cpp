// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/ModListView.h"

ModListView::ModListView(QWidget* parent) : QTreeView(parent)
{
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
}

void ModListView::setModel(QAbstractItemModel* model)
{
    QTreeView::setModel(model);
    QHeaderView* titles = header();
    titles->setStretchLastSection(false);
    if (titles->count() == 0)
        return;

    // A first column without a title holds the check boxes.
    const bool hasChecks = model->headerData(0, titles->orientation()).toString().isEmpty();
    titles->setSectionResizeMode(QHeaderView::Interactive);
    titles->setSectionResizeMode(hasChecks && titles->count() > 1 ? 1 : 0, QHeaderView::Stretch);
}

void ModListView::setResizeModes(const QList<QHeaderView::ResizeMode>& modes)
{
    for (int column = 0; column < modes.size(); ++column)
        header()->setSectionResizeMode(column, modes.at(column));
}
