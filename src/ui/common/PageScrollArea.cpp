// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/PageScrollArea.h"

#include <QApplication>
#include <QEvent>
#include <QScrollBar>
#include <QVBoxLayout>

PageScrollArea::PageScrollArea(QWidget* parent) : QScrollArea(parent)
{
    setFrameShape(NoFrame);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setWidgetResizable(true);
    connect(qApp, &QApplication::focusChanged, this, &PageScrollArea::showFocus);
}

/// A widget inside loses the focus only when most of this object is gone.
PageScrollArea::~PageScrollArea()
{
    disconnect(qApp, nullptr, this, nullptr);
}

QWidget* PageScrollArea::putAround(QWidget& page)
{
    QWidget* const focus = page.focusWidget();
    auto* const area = new PageScrollArea(&page);
    auto* const contents = new QWidget(area);
    QLayout* const inner = page.layout();
    const QMargins margins = inner->contentsMargins();
    contents->setLayout(inner); // which brings its widgets along
    inner->setContentsMargins({});
    auto* const outer = new QVBoxLayout(&page);
    outer->setContentsMargins(margins);
    outer->addWidget(area);
    area->setWidget(contents);
    if (focus)
        focus->setFocus();
    return contents;
}

/// Scrolls to the widget with the focus. Qt only does so where the focus was inside before, and then shows no more than
/// the cursor of a text.
void PageScrollArea::showFocus(const QWidget* before, const QWidget* now)
{
    const bool isWindowBack = !before;
    const bool isClicked = QApplication::mouseButtons() != Qt::NoButton; // a widget that moves would miss the click
    if (isWindowBack || isClicked || !widget() || !widget()->isAncestorOf(now))
        return;
    const QRect place(now->mapTo(widget(), QPoint()), now->size());
    ensureVisible(0, place.bottom());
    ensureVisible(0, place.top()); // the top counts more where there is no room for all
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
