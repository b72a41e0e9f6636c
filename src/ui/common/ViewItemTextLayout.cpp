// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/ViewItemTextLayout.h"

#include <QTextLayout>

// Lets Qt break the text and stacks the lines below each other, so that `layout` can be drawn
// afterwards as it was measured.
QList<std::pair<qreal, QString>> viewItemTextLayout(QTextLayout& layout, int lineWidth, qreal& height)
{
    QList<std::pair<qreal, QString>> lines;
    height = 0;
    layout.beginLayout();
    while (true) {
        QTextLine line = layout.createLine();
        if (!line.isValid())
            break;
        line.setLineWidth(lineWidth);
        // Ends the loop before such a line counts, so empty text gives no lines and height 0.
        if (line.textLength() == 0)
            break;
        line.setPosition({0, height});
        height += line.height();
        lines.append({line.naturalTextWidth(), layout.text().mid(line.textStart(), line.textLength())});
    }
    layout.endLayout();
    return lines;
}
