// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/newinstance/PackView.h"

#include "ui/common/InfoLabel.h"

#include <QPainter>
#include <QScrollBar>

void PackView::setEmptyText(const QString& text)
{
    m_emptyText = text;
    viewport()->update();
}

QString PackView::shownEmptyText() const
{
    return model() && model()->rowCount() == 0 ? m_emptyText : QString();
}

void PackView::paintEvent(QPaintEvent* event)
{
    ChoiceView::paintEvent(event);
    const QString text = shownEmptyText();
    if (text.isEmpty())
        return;
    QPainter painter(viewport());
    paintInfoLabel(painter, viewport()->rect(), text, palette());
}

/// Scrolls along with rows that are inserted above, so that visible rows and the chosen one stay in place.
void PackView::rowsInserted(const QModelIndex& parent, int start, int end)
{
    ChoiceView::rowsInserted(parent, start, end);
    const int rowHeight = sizeHintForRow(0);
    const int addedHeight = (end - start + 1) * rowHeight;
    const int top = verticalScrollBar()->value();
    const int chosen = currentIndex().row();
    const bool pushesChosen = start <= chosen && chosen * rowHeight - addedHeight < top + viewport()->height();
    if (start * rowHeight >= top && !pushesChosen)
        return;
    executeDelayedItemsLayout(); // updates the scroll range
    verticalScrollBar()->setValue(top + addedHeight);
}
