// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/ElidedLabel.h"

#include <QEvent>
#include <QPainter>
#include <QStyle>

// Paints a text cut to the label's width, and shows all of it in the tool tip. The minimum width
// is 100 pixels or the text's own width if that is smaller, so a layout can squeeze only long
// texts.
QSize ElidedLabel::minimumSizeHint() const
{
    return {std::min(100, sizeHint().width()), QLabel::minimumSizeHint().height()};
}

bool ElidedLabel::event(QEvent* event)
{
    // Set just before the base class shows it, so the tool tip matches the current text. The tag
    // makes it rich text, which wraps.
    if (event->type() == QEvent::ToolTip)
        setToolTip("<span>" + text().toHtmlEscaped() + "</span>");
    return QLabel::event(event);
}

void ElidedLabel::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    const QRect room = rect().adjusted(std::max(0, indent()), 0, 0, 0);
    const QString shown = fontMetrics().elidedText(text(), Qt::ElideRight, room.width());
    style()->drawItemText(&painter, room, Qt::AlignVCenter, palette(), isEnabled(), shown, foregroundRole());
}
