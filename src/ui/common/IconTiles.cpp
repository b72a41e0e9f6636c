// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/IconTiles.h"

#include "ui/common/ListViewDelegate.h"

#include <QListView>

namespace {

// Turns a list view into a grid of equal tiles by giving it a delegate that cuts each name to one
// line.
class IconTileDelegate : public ListViewDelegate
{
public:
    using ListViewDelegate::ListViewDelegate;

protected:
    void initStyleOption(QStyleOptionViewItem* option, const QModelIndex& index) const override
    {
        // Has to fit the line width of ListViewDelegate, or names would wrap: with a text margin
        // of 3, that is 100 - 2 * 3 = 94.
        constexpr int lineWidth = 90;
        ListViewDelegate::initStyleOption(option, index);
        option->text = option->fontMetrics.elidedText(option->text, option->textElideMode, lineWidth);
    }
};

} // namespace

void showAsTiles(QListView* view)
{
    // The view is the parent because setItemDelegate takes no ownership.
    view->setItemDelegate(new IconTileDelegate(view));
    view->setViewMode(QListView::IconMode);
    view->setFlow(QListView::LeftToRight);
    view->setWrapping(true);
    view->setResizeMode(QListView::Adjust);
    view->setMovement(QListView::Static);
    // Holds only while the delegate keeps names to one line.
    view->setUniformItemSizes(true);
    view->setIconSize({48, 48});
    view->setSpacing(5);
    view->setWordWrap(false);
    view->setTextElideMode(Qt::ElideRight);
    view->setVerticalScrollMode(QAbstractItemView::ScrollPerPixel);
    view->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);

    // Static items switch these off.
    view->setDragDropMode(QAbstractItemView::DropOnly);
    view->setDefaultDropAction(Qt::CopyAction);
    view->viewport()->setAcceptDrops(true);
}
