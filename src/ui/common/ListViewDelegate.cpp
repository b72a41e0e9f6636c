// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/ListViewDelegate.h"

#include "instances/InstanceList.h"
#include "ui/common/ViewItemTextLayout.h"

#include <QApplication>
#include <QKeyEvent>
#include <QPainter>
#include <QTextLayout>

#include <cmath>

namespace {

// Paints and measures tiles with an icon above a wrapped name, and lets the player edit the name
// in place. paint and sizeHint break the name with the same layOutName and margins, so the
// measured height fits the painted lines, and the editor covers the same area below the icon. In
// the editor, Return emits editingDone; the delegate's slot of that name then asks the view to
// commit, which leads to setModelData, and to close the editor.
constexpr int tileWidth = 100;
constexpr int iconHeight = 48;
constexpr int nameTop = 53; ///< below the icon
constexpr int badgeSize = 24;
constexpr int maximumNameLength = 128;

QStyle* styleOf(const QStyleOptionViewItem& option)
{
    return option.widget ? option.widget->style() : QApplication::style();
}

// One pixel more than the style's margin: a metric of 2 gives 3. Painting, measuring and the
// editor share this value, so that the name wraps alike in each.
int textMargin(const QStyleOptionViewItem& option)
{
    return styleOf(option)->pixelMetric(QStyle::PM_FocusFrameHMargin, &option, option.widget) + 1;
}

QRect areaBelowIcon(const QRect& tile)
{
    return tile.adjusted(0, nameTop, 0, 0);
}

/// Breaks the name into lines and returns their height.
qreal layOutName(QTextLayout& layout, const QStyleOptionViewItem& option, int width)
{
    QTextOption textOption(QStyle::visualAlignment(option.direction, Qt::AlignHCenter));
    // Breaks a long word without spaces inside the word instead of letting it run out of the tile.
    textOption.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    textOption.setTextDirection(option.direction);
    layout.setTextOption(textOption);
    qreal height = 0;
    viewItemTextLayout(layout, width, height);
    return height;
}

QPalette::ColorGroup colorGroup(const QStyleOptionViewItem& option)
{
    // Disabled comes first, so a disabled tile in the active window still looks disabled.
    if (!(option.state & QStyle::State_Enabled))
        return QPalette::Disabled;
    return option.state & QStyle::State_Active ? QPalette::Active : QPalette::Inactive;
}

QIcon::Mode iconModeFromState(const QStyleOptionViewItem& option)
{
    if (!(option.state & QStyle::State_Enabled))
        return QIcon::Disabled;
    return option.state & QStyle::State_Selected ? QIcon::Selected : QIcon::Normal;
}

/// Fills the area behind the name. For an unselected tile, this keeps the name readable on a background picture.
void drawSelectionRect(QPainter* painter, const QStyleOptionViewItem& option)
{
    QBrush brush = option.palette.brush(QPalette::Highlight);
    if (!(option.state & QStyle::State_Selected)) {
        QColor color = option.palette.color(QPalette::Window);
        color.setAlpha(160);
        brush = color;
    }
    painter->fillRect(areaBelowIcon(option.rect), brush);
}

/// Paints a pixmap, as `QIcon::paint` would stretch the vector icons of themes to the shape of the area.
void drawIcon(QPainter* painter, const QStyleOptionViewItem& option)
{
    QRect area = option.rect;
    area.setHeight(iconHeight);
    const QIcon::State state = option.state & QStyle::State_Open ? QIcon::On : QIcon::Off;
    // The ratio asks for enough pixels on dense screens: at 2, the 48 high area gets up to 96
    // pixels.
    const QPixmap pixmap =
        option.icon.pixmap(area.size(), painter->device()->devicePixelRatioF(), iconModeFromState(option), state);
    styleOf(option)->drawItemPixmap(painter, area, Qt::AlignCenter, pixmap);
}

void drawName(QPainter* painter, const QStyleOptionViewItem& option)
{
    const int margin = textMargin(option);
    // For a tile 100 wide and a margin of 3, this leaves 94, the width that sizeHint used.
    const QRect area = areaBelowIcon(option.rect).adjusted(margin, margin, -margin, 0);
    QTextLayout layout(option.text, option.font);
    layOutName(layout, option, area.width());
    const bool isSelected = option.state & QStyle::State_Selected;
    painter->setPen(option.palette.color(colorGroup(option), isSelected ? QPalette::HighlightedText : QPalette::Text));
    layout.draw(painter, area.topLeft());
}

void drawBadge(QPainter* painter, const QStyleOptionViewItem& option, const BaseInstance& instance)
{
    QString name;
    if (instance.isRunning())
        name = "status-running";
    else if (instance.lastLaunchFailed() || instance.isBroken())
        name = "status-bad";
    else
        return;
    // QRect::right() is the last pixel inside, hence the 1: for a tile from 0 to 99, the badge
    // starts at 76.
    const QRect corner(option.rect.right() + 1 - badgeSize, option.rect.top(), badgeSize, badgeSize);
    QIcon::fromTheme(name).paint(painter, corner, Qt::AlignCenter, iconModeFromState(option));
}

void drawProgressOverlay(QPainter* painter, const QStyleOptionViewItem& option, int value, int maximum)
{
    // Prevents a division by zero; models without progress data give 0 here and get no overlay.
    if (maximum == 0 || value == maximum)
        return;
    QColor color = option.palette.color(QPalette::Dark);
    color.setAlphaF(0.7F);
    painter->setBrush(color);
    painter->setPen(Qt::NoPen);
    // Angles count sixteenths of a degree: the pie starts at the top and the minus sign turns it
    // clockwise. At 25 of 100 it spans -1440, a quarter.
    painter->drawPie(option.rect, 90 * 16, -int(double(value) / maximum * 360 * 16));
}

} // namespace

bool NoReturnTextEdit::event(QEvent* event)
{
    const bool isPress = event->type() == QEvent::KeyPress;
    if (!isPress && event->type() != QEvent::KeyRelease)
        return TextEditor::event(event);
    const int key = static_cast<QKeyEvent*>(event)->key();
    if (isPress && (key == Qt::Key_Return || key == Qt::Key_Enter)) {
        emit editingDone();
        return true;
    }
    return key == Qt::Key_Tab || TextEditor::event(event);
}

ListViewDelegate::ListViewDelegate(QObject* parent) : NameDelegate(parent) {}

void ListViewDelegate::paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const
{
    // The instance view calls this for all tiles, also those that need no painting.
    if (painter->hasClipping() && !painter->clipBoundingRect().intersects(option.rect))
        return;

    QStyleOptionViewItem tile = option;
    initStyleOption(&tile, index);

    painter->save();
    // Later steps paint over earlier ones, and the clip keeps a name that is too tall inside its
    // tile.
    painter->setClipRect(tile.rect);
    drawSelectionRect(painter, tile);
    drawIcon(painter, tile);
    drawName(painter, tile);
    // Without this role the pointer is null and no badge is drawn.
    const QVariant instance = index.data(InstanceList::InstancePointerRole);
    if (const auto* pointer = static_cast<BaseInstance*>(instance.value<void*>()))
        drawBadge(painter, tile, *pointer);
    drawProgressOverlay(painter, tile, index.data(TileProgressValueRole).toInt(),
                        index.data(TileProgressMaximumRole).toInt());
    painter->restore();
}

QSize ListViewDelegate::sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const
{
    QStyleOptionViewItem tile = option;
    initStyleOption(&tile, index);
    const int margin = textMargin(tile);
    QTextLayout layout(tile.text, tile.font);
    const qreal height = layOutName(layout, tile, tileWidth - 2 * margin);
    // With a margin of 3 and a text height of 17.2, this gives 18 + 6 + 53 = 77. The height is
    // rounded up so that the last line is not cut.
    return {tileWidth, int(std::ceil(height)) + 2 * margin + nameTop};
}

QWidget* ListViewDelegate::createEditor(QWidget* parent, const QStyleOptionViewItem& option, const QModelIndex&) const
{
    auto* editor = new NoReturnTextEdit(parent);
    connect(editor, &NoReturnTextEdit::editingDone, this, &ListViewDelegate::editingDone);
    editor->setTextInteractionFlags(Qt::TextEditorInteraction);
    editor->document()->setDocumentMargin(textMargin(option) - editor->frameWidth()); // wraps the name as the tile does
    editor->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    editor->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    return editor;
}

void ListViewDelegate::updateEditorGeometry(QWidget* editor, const QStyleOptionViewItem& option,
                                            const QModelIndex&) const
{
    editor->setGeometry(areaBelowIcon(option.rect));
}

void ListViewDelegate::setEditorData(QWidget* editor, const QModelIndex& index) const
{
    auto* edit = static_cast<QTextEdit*>(editor);
    edit->setAlignment(Qt::AlignHCenter | Qt::AlignTop);
    edit->insertPlainText(index.data(Qt::EditRole).toString());
    edit->selectAll();
    // Otherwise undo could take back the inserted name and leave the editor empty.
    edit->document()->clearUndoRedoStacks();
}

void ListViewDelegate::setModelData(QWidget* editor, QAbstractItemModel* model, const QModelIndex& index) const
{
    QString typed = static_cast<QTextEdit*>(editor)->toPlainText();
    // Pasted line breaks become spaces, and trimming comes before the cut, so blanks at the start
    // do not use up the length.
    const QString name = typed.replace('\n', ' ').trimmed().left(maximumNameLength);
    if (name.isEmpty())
        return;
    // Comes before setData, while the index still gives the old name.
    emit textChanged(index.data().toString(), name);
    model->setData(index, name);
}

void ListViewDelegate::editingDone()
{
    // Works only as a slot, as sender() is the editor that emitted the signal. The commit comes
    // first because closing ends the editor.
    auto* editor = qobject_cast<QWidget*>(sender());
    emit commitData(editor);
    emit closeEditor(editor);
}
