// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/newinstance/PackView.h"

#include "ui/common/InfoLabel.h"

#include <QPainter>

void PackView::setTextForNone(const QString& text)
{
    m_textForNone = text;
    viewport()->update();
}

QString PackView::shownText() const
{
    return model() && model()->rowCount() == 0 ? m_textForNone : QString();
}

void PackView::paintEvent(QPaintEvent* event)
{
    QListView::paintEvent(event);
    const QString text = shownText();
    if (text.isEmpty())
        return;
    QPainter painter(viewport());
    paintInfoLabel(painter, viewport()->rect(), text, palette());
}
