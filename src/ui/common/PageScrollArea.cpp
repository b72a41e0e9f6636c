// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/PageScrollArea.h"

#include <QEvent>
#include <QScrollBar>

PageScrollArea::PageScrollArea(QWidget* parent) : QScrollArea(parent)
{
    setFrameShape(NoFrame);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setWidgetResizable(true);
}

QSize PageScrollArea::minimumSizeHint() const
{
    const int content = widget() ? widget()->minimumSizeHint().width() : 0;
    return {content + verticalScrollBar()->sizeHint().width(), QScrollArea::minimumSizeHint().height()};
}

/// A tab has a color of its own, which shall be seen.
void PageScrollArea::showEvent(QShowEvent* event)
{
    viewport()->setAutoFillBackground(false);
    if (widget())
        widget()->setAutoFillBackground(false);
    QScrollArea::showEvent(event);
}

bool PageScrollArea::eventFilter(QObject* watched, QEvent* event)
{
    if (watched == widget() && event->type() == QEvent::LayoutRequest)
        updateGeometry();
    return QScrollArea::eventFilter(watched, event);
}
