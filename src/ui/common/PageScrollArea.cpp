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
    connect(qApp, &QApplication::focusChanged, this, &PageScrollArea::scrollToFocus);
}

/// Disconnects `scrollToFocus`, as the base class's destructor may still change the focus.
PageScrollArea::~PageScrollArea()
{
    disconnect(qApp, nullptr, this, nullptr);
}

QWidget* PageScrollArea::wrapContents(QWidget& page)
{
    QWidget* const focus = page.focusWidget();
    auto* const area = new PageScrollArea(&page);
    auto* const contents = new QWidget(area);
    QLayout* const inner = page.layout();
    const QMargins margins = inner->contentsMargins();
    contents->setLayout(inner); // also moves its widgets
    inner->setContentsMargins({});
    auto* const outer = new QVBoxLayout(&page);
    outer->setContentsMargins(margins);
    outer->addWidget(area);
    area->setWidget(contents);
    if (focus)
        focus->setFocus();
    return contents;
}

/// Scrolls to the widget with the focus. Qt only does so if the focus was inside the area before, and only shows the
/// cursor of a text.
void PageScrollArea::scrollToFocus(const QWidget* before, const QWidget* now)
{
    const bool isWindowBack = !before;
    const bool isClicked = QApplication::mouseButtons() != Qt::NoButton; // a widget that moves would miss the click
    if (isWindowBack || isClicked || !widget() || !widget()->isAncestorOf(now))
        return;
    const QRect place(now->mapTo(widget(), QPoint()), now->size());
    ensureVisible(0, place.bottom());
    ensureVisible(0, place.top()); // if not all of it fits, show the top
}

QSize PageScrollArea::minimumSizeHint() const
{
    const int content = widget() ? widget()->minimumSizeHint().width() : 0;
    return {content + verticalScrollBar()->sizeHint().width(), QScrollArea::minimumSizeHint().height()};
}

/// Shows the parent's background, as tabs have a colour of their own.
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
