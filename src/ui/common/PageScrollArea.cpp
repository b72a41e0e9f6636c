// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/PageScrollArea.h"

#include <QApplication>
#include <QEvent>
#include <QScrollBar>

PageScrollArea::PageScrollArea(QWidget* parent) : QScrollArea(parent)
{
    setFrameShape(NoFrame);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setWidgetResizable(true);
    connect(qApp, &QApplication::focusChanged, this, &PageScrollArea::showFocus);
}

/// Qt only does so where the focus was inside before. A click must not move what it meets.
void PageScrollArea::showFocus(const QWidget* before, QWidget* now)
{
    const bool isWindowBack = !before;
    if (!isWindowBack && QApplication::mouseButtons() == Qt::NoButton && widget() && widget()->isAncestorOf(now))
        ensureWidgetVisible(now);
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
