// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/InfoLabel.h"

#include <QPainter>
#include <QPalette>

// Draws a message in a rounded box at the center of the bounds, with the largest of several font
// sizes at which the wrapped text fits.
void paintInfoLabel(QPainter& painter, const QRect& bounds, const QString& text, const QPalette& palette)
{
    constexpr int margin = 10;
    constexpr int flags = Qt::AlignHCenter | Qt::TextWordWrap;
    // The roles for text and background are swapped, so that the box contrasts with the view.
    const QColor background = palette.color(QPalette::WindowText);
    QColor foreground = palette.color(QPalette::Base);
    foreground.setAlpha(190);
    painter.setRenderHint(QPainter::Antialiasing);

    // Shrink the text until it fits.
    const QRect innerBounds = bounds.adjusted(margin, margin, -margin, -margin);
    QRect textRect;
    // If no size fits, the last one tried, 8, is used and the text overflows the inner bounds.
    for (int size = 20; size >= 8; --size) {
        painter.setFont(QFont("sans", size, QFont::Bold));
        textRect = painter.boundingRect(innerBounds, flags, text);
        if (innerBounds.contains(textRect))
            break;
    }
    textRect.moveCenter(bounds.center());

    painter.setBrush(background);
    painter.setPen(foreground);
    painter.drawRoundedRect(textRect.adjusted(-margin, -margin, margin, margin), 5, 5);
    painter.drawText(textRect, flags, text);
}
