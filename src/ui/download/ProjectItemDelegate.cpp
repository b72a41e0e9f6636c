// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/ProjectItemDelegate.h"

#include "ui/common/ReadableText.h"
#include "ui/common/ViewItemTextLayout.h"
#include "ui/download/ProjectRole.h"

#include <QApplication>
#include <QMouseEvent>
#include <QPainter>
#include <QTextLayout>

namespace {

// Paints rows for projects and turns clicks on the check box into a signal. `paint` draws the
// panel first, then moves the left edge of the free room past the check box and the logo, and
// gives the rest to the title and the description. Places are calculated from left to right and
// mirrored just before use. Painting and click handling share `checkBoxPlace`, so the clickable
// area matches the visible box.
constexpr int sideMargin = 5;

QStyle* widgetStyle(const QStyleOptionViewItem& row)
{
    // An option can come without a widget, so the application's style is the fallback.
    return row.widget ? row.widget->style() : QApplication::style();
}

/// Mirrors the rectangle for languages that are written from right to left.
QRect visualRectInRow(const QStyleOptionViewItem& row, const QRect& place)
{
    // `place` must not be mirrored yet, as a second pass would undo the first. In a row from x = 0
    // with a width of 300, a box at 5 with a width of 16 moves to 279.
    return QStyle::visualRect(row.direction, row.rect, place);
}

QRect checkBoxPlace(const QStyleOptionViewItem& row)
{
    const QStyle* style = widgetStyle(row);
    const int width = style->pixelMetric(QStyle::PM_IndicatorWidth, &row, row.widget);
    const int height = style->pixelMetric(QStyle::PM_IndicatorHeight, &row, row.widget);
    // Vertically centred: in a row of 58 pixels, a box of 16 starts 21 below the top.
    return {row.rect.left() + sideMargin, row.rect.top() + (row.rect.height() - height) / 2, width, height};
}

void drawPanel(QPainter* painter, QStyleOptionViewItem row)
{
    const QStyle* style = widgetStyle(row);
    const bool isSelected = row.state & QStyle::State_Selected;
    const bool isActive = row.state & QStyle::State_Active;
    // Must come before the colours are read, as `color` with just a role uses the current group.
    row.palette.setCurrentColorGroup(isActive ? QPalette::Active : QPalette::Inactive);
    // The title and the description are drawn later with this pen.
    painter->setPen(row.palette.color(isSelected ? QPalette::HighlightedText : QPalette::Text));
    row.showDecorationSelected = true; // otherwise some styles only highlight the text area
    if (!style->objectName().startsWith("windows"))
        style->drawPrimitive(QStyle::PE_PanelItemViewItem, &row, painter, row.widget);
    else if (isSelected) // Windows styles may draw a selection that is too light for the text
        painter->fillRect(row.rect, row.palette.highlight());
}

void drawCheckBox(QPainter* painter, QStyleOptionViewItem row)
{
    row.state &= ~QStyle::State_HasFocus;
    row.state |= row.checkState == Qt::Checked ? QStyle::State_On : QStyle::State_Off;
    // The place is calculated from the whole row before the assignment shrinks `row.rect` to the
    // box.
    row.rect = visualRectInRow(row, checkBoxPlace(row));
    widgetStyle(row)->drawPrimitive(QStyle::PE_IndicatorItemViewItemCheck, &row, painter, row.widget);
}

/// Draws one line of text, with an ellipsis if the text is longer.
void drawTextLine(QPainter* painter, const QStyleOptionViewItem& row, const QRect& place, const QString& text)
{
    // Measures with the painter's font, so callers must set the font before the call.
    const QString shown = painter->fontMetrics().elidedText(text, Qt::ElideRight, place.width());
    const auto alignment = QStyle::visualAlignment(row.direction, Qt::AlignLeft | Qt::AlignVCenter);
    painter->drawText(visualRectInRow(row, place), int(alignment) | Qt::TextSingleLine | Qt::TextDontClip, shown);
}

/// Draws the text in one or two lines, vertically centred.
void drawDescription(QPainter* painter, const QStyleOptionViewItem& row, const QRect& room, const QString& text)
{
    QStringList lines{text};
    const int lineHeight = row.fontMetrics.height();
    // Two lines need more than 2.5 line heights. With lines of 16 pixels, a room of 41 gets two
    // lines, and one of 40 gets one.
    if (lineHeight * 2.5 < room.height()) {
        QTextLayout layout(text, row.font);
        qreal height = 0;
        const auto broken = viewItemTextLayout(layout, room.width(), height);
        if (broken.size() > 1) {
            const QString& first = broken.first().second;
            // The second line is all the remaining text, which `drawTextLine` shortens. The rest
            // is cut off by the untrimmed length, as the trimmed one would repeat characters.
            lines = {first.trimmed(), text.mid(first.size())};
        }
    }
    // Centres the block: two lines of 16 pixels in a room of 44 start 6 below its top.
    QRect line(room.left(), room.top() + (room.height() - int(lines.size()) * lineHeight) / 2, room.width(),
               lineHeight);
    for (const QString& shown : std::as_const(lines)) {
        drawTextLine(painter, row, line, shown);
        line.translate(0, lineHeight);
    }
}

} // namespace

void ProjectItemDelegate::paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const
{
    QStyleOptionViewItem row = option;
    initStyleOption(&row, index);
    makeTextReadable(row, option.palette.color(QPalette::Text));
    const bool isInstalled = index.data(InstalledRole).toBool();
    // Selected or checked rows keep full opacity even if the project is installed.
    const bool isChosen = row.checkState == Qt::Checked || row.state & QStyle::State_Selected;

    // Font, pen and opacity change below. Without the matching `restore`, they would carry over to
    // whatever is painted next.
    painter->save();
    painter->setFont(row.font);
    drawPanel(painter, row);
    QRect room = row.rect.adjusted(0, 0, -sideMargin, 0);
    // The same margin is used on all sides of the logo: a row of 58 pixels with a logo of 48 gives
    // 5.
    const int logoMargin = (room.height() - option.decorationSize.height()) / 2;
    if (row.features & QStyleOptionViewItem::HasCheckIndicator) {
        drawCheckBox(painter, row);
        // Half a margin is enough here, as the logo adds its own margin on its left.
        room.setLeft(checkBoxPlace(row).right() + logoMargin / 2);
    }
    // Set after the panel and the check box, so that only the logo and the texts look faded.
    if (isInstalled && !isChosen)
        painter->setOpacity(0.4);

    if (row.icon.isNull()) {
        // Keeps a square free, so that the texts line up with rows that have a square logo: 5 + 48
        // + 5 is the row height of 58.
        room.setLeft(room.left() + room.height());
    } else {
        const QRect logo(room.topLeft() + QPoint(logoMargin, logoMargin), option.decorationSize);
        row.icon.paint(painter, visualRectInRow(row, logo));
        // `QRect::right` is the last pixel inside the rectangle, hence the 1.
        room.setLeft(logo.right() + 1 + logoMargin);
    }

    // The title returns where it ends, and the description gets the room below. Its line breaks
    // become spaces, as its lines are drawn one by one.
    room.setTop(drawTitle(painter, row, room, index.data(TitleRole).toString(), isInstalled));
    drawDescription(painter, row, room, index.data(DescriptionRole).toString().simplified());
    painter->restore();
}

/// Returns the y coordinate below the title.
int ProjectItemDelegate::drawTitle(QPainter* painter, const QStyleOptionViewItem& row, const QRect& room,
                                   const QString& title, bool isInstalled) const
{
    QFont font = row.font;
    font.setBold(row.checkState == Qt::Checked);
    // `QFontInfo` gives a size in points even for a font that was set in pixels, where `QFont`
    // itself returns -1.
    font.setPointSizeF(QFontInfo(font).pointSizeF() + 2);
    const QFontMetrics metrics(font);
    const QString pattern = isInstalled ? tr("%1 [installed]") : QString("%1");
    // What remains for the title after the suffix. In a room of 200, a suffix of 80 leaves 120, so
    // the title alone is shortened. A suffix of 110 leaves 90, less than half, so the full title
    // goes in and the end of the whole line is cut.
    const int width = room.width() - metrics.horizontalAdvance(pattern.arg(QString()));
    const bool isRowNarrow = width < room.width() / 2; // the title then has priority over "[installed]"

    painter->save();
    painter->setFont(font);
    const QRect line(room.left(), room.top() + metrics.descent(), room.width(), metrics.height());
    drawTextLine(painter, row, line,
                 pattern.arg(isRowNarrow ? title : metrics.elidedText(title, Qt::ElideRight, width)));
    painter->restore();
    return room.top() + metrics.height();
}

// Doesn't call the base class, which would write the new check state to the model. Receivers of
// `checkboxClicked` decide what a click changes.
bool ProjectItemDelegate::editorEvent(QEvent* event, QAbstractItemModel*, const QStyleOptionViewItem& option,
                                      const QModelIndex& index)
{
    const auto type = event->type();
    if (type != QEvent::MouseButtonPress && type != QEvent::MouseButtonRelease && type != QEvent::MouseButtonDblClick)
        return false;
    // The cast relies on the check above, which lets just mouse events through.
    const auto& click = static_cast<const QMouseEvent&>(*event);
    QStyleOptionViewItem row = option;
    initStyleOption(&row, index);
    // Tests the mirrored box, as it is drawn. Clicks elsewhere in the row return false and are
    // left to the view.
    if (click.button() != Qt::LeftButton || !(row.features & QStyleOptionViewItem::HasCheckIndicator) ||
        !visualRectInRow(row, checkBoxPlace(row)).contains(click.position().toPoint()))
        return false;
    // Presses on the box are consumed without a signal. A double click consists of press, release,
    // double click and release, so it emits twice.
    if (type == QEvent::MouseButtonRelease)
        emit checkboxClicked(index);
    return true;
}
