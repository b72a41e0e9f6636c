// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/VisualGroup.h"

#include <QApplication>
#include <QPainter>
#include <QPalette>

namespace {

// Measures, hit-tests and paints the header of a group. Height, click area and drawing all derive
// from one bold font, so changing it moves all three together. The hit test works in content
// coordinates through `top`, while the drawing is placed by the rectangle that the caller passes.
QFont groupHeaderFont()
{
    QFont font = QApplication::font();
    font.setBold(true);
    return font;
}

// Both shapes are centred on left + 7 and `middle`, so the arrow seems to turn in place.
QPolygon groupArrow(bool isCollapsed, int left, int middle)
{
    if (isCollapsed)
        return QPolygon({{left + 4, middle - 6}, {left + 10, middle}, {left + 4, middle + 6}});
    return QPolygon({{left + 1, middle - 3}, {left + 7, middle + 3}, {left + 13, middle - 3}});
}

} // namespace

int VisualGroup::headerHeight()
{
    return QFontMetrics(groupHeaderFont()).height() + 12;
}

bool VisualGroup::isOnToggle(const QPoint& point) const
{
    // With top = 100 and a header height of 30, y from 102 to 127 counts. There is no limit on the
    // right.
    return point.x() >= 7 && point.y() >= top + 2 && point.y() < top + headerHeight() - 2;
}

void VisualGroup::drawHeader(QPainter& painter, const QRect& area, const QPalette& palette) const
{
    const QFont font = groupHeaderFont();
    const QFontMetrics metrics(font);
    const int height = metrics.height();
    const int middle = area.top() + 7 + height / 2;
    // The arrow is centred at height / 2 + 7, so doubling this leaves equal space on both sides of
    // it: a height of 16 gives 15 and 30.
    const int textLeft = 2 * (height / 2 + 7);
    // A QRect made of two corners includes both, hence 6 instead of 7 at the bottom.
    const QRect textArea(QPoint(textLeft, area.top() + 7), QPoint(area.right() - 7, area.top() + 6 + height));
    const QString shownName = name.isEmpty() ? QCoreApplication::translate("VisualGroup", "Ungrouped") : name;
    const QString text = metrics.elidedText(shownName, Qt::ElideRight, textArea.width());
    QColor color = palette.color(QPalette::Text);

    painter.save();
    painter.setFont(font);
    painter.setRenderHint(QPainter::Antialiasing);
    color.setAlphaF(0.6F);
    painter.setPen(QPen(color, 2));
    painter.drawPolyline(groupArrow(isCollapsed, height / 2, middle));
    painter.drawText(textArea, Qt::AlignLeft | Qt::AlignAbsolute | Qt::AlignVCenter, text); // beside the arrow

    const int lineLeft = area.left() + height + metrics.horizontalAdvance(text) + 20;
    const int lineRight = area.right() - 3;
    // A long name leaves no room for the line.
    if (lineLeft < lineRight) {
        color.setAlphaF(0.05F);
        painter.setPen(QPen(color, 2));
        painter.setRenderHint(QPainter::Antialiasing, false);
        painter.drawLine(lineLeft, middle + 1, lineRight, middle + 1);
    }
    painter.restore();
}
