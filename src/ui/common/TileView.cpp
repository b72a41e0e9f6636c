// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/TileView.h"

#include "ui/common/ListViewDelegate.h"

namespace {

// Keeps each name on one line, both when it is drawn and while it is edited.
class TileDelegate : public ListViewDelegate
{
public:
    using ListViewDelegate::ListViewDelegate;

    QWidget* createEditor(QWidget* parent, const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        QWidget* editor = ListViewDelegate::createEditor(parent, option, index);
        // The cast is unchecked, so the base class must return a `QTextEdit` here.
        static_cast<QTextEdit*>(editor)->setLineWrapMode(QTextEdit::NoWrap);
        return editor;
    }

protected:
    void initStyleOption(QStyleOptionViewItem* option, const QModelIndex& index) const override
    {
        constexpr int lineWidth = 90;
        ListViewDelegate::initStyleOption(option, index);
        // Cut to 90 pixels in the item's own font, so a long name cannot widen its tile.
        option->text = option->fontMetrics.elidedText(option->text, option->textElideMode, lineWidth);
    }
};

} // namespace

TileView::TileView(QWidget* parent) : ChoiceView(parent)
{
    setItemDelegate(new TileDelegate(this));
    setViewMode(QListView::IconMode);
    setFlow(QListView::LeftToRight);
    setWrapping(true);
    // Arranges the tiles again when the view is resized, so the number in a row follows the width.
    setResizeMode(QListView::Adjust);
    // Icon mode alone would let the player drag tiles around.
    setMovement(QListView::Static);
    // Lets Qt measure one tile and use its size for the others, which relies on the limited text
    // width.
    setUniformItemSizes(true);
    setIconSize({48, 48});
    setSpacing(5);
    setWordWrap(false);
    setTextElideMode(Qt::ElideRight);
    setVerticalScrollMode(QAbstractItemView::ScrollPerPixel);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);

    // `setMovement(Static)` has disabled drops.
    setDragDropMode(QAbstractItemView::DropOnly);
    setDefaultDropAction(Qt::CopyAction);
    viewport()->setAcceptDrops(true);
}
