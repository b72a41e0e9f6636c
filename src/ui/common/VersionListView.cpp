// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/VersionListView.h"

#include <QEvent>
#include <QPainter>

VersionListView::VersionListView(QWidget* parent) : QTreeView(parent)
{
    setVerticalScrollMode(QAbstractItemView::ScrollPerPixel);
    updateEmptyState();
}

void VersionListView::setEmptyString(const QString& text)
{
    m_emptyString = text;
    updateEmptyState();
}

void VersionListView::setEmptyErrorString(const QString& text)
{
    m_emptyErrorString = text;
    updateEmptyState();
}

void VersionListView::setEmptyMode(EmptyMode mode)
{
    m_emptyMode = mode;
    updateEmptyState();
}

QString VersionListView::currentEmptyString() const
{
    if (m_emptyMode == ErrorText)
        return m_emptyErrorString;
    return m_emptyString.isNull() ? tr("No versions are currently available.") : m_emptyString;
}

void VersionListView::reset()
{
    m_itemCount = model() ? model()->rowCount() : 0;
    updateEmptyState();
    QTreeView::reset();
}

void VersionListView::rowsInserted(const QModelIndex& parent, int start, int end)
{
    m_itemCount += end - start + 1;
    updateEmptyState();
    QTreeView::rowsInserted(parent, start, end);
}

void VersionListView::rowsAboutToBeRemoved(const QModelIndex& parent, int start, int end)
{
    m_itemCount -= end - start + 1;
    updateEmptyState();
    QTreeView::rowsAboutToBeRemoved(parent, start, end);
}

void VersionListView::changeEvent(QEvent* event)
{
    if (event->type() == QEvent::LanguageChange)
        updateEmptyState();
    QTreeView::changeEvent(event);
}

void VersionListView::updateEmptyState()
{
    setAccessibleDescription(m_itemCount == 0 ? currentEmptyString() : QString());
    if (m_itemCount == 0)
        viewport()->update();
}

void VersionListView::paintEvent(QPaintEvent* event)
{
    if (m_itemCount == 0)
        paintInfoLabel();
    else
        QTreeView::paintEvent(event);
}

void VersionListView::paintInfoLabel()
{
    const QString text = currentEmptyString();
    if (text.isEmpty())
        return;

    constexpr int margin = 10;
    constexpr int flags = Qt::AlignHCenter | Qt::TextWordWrap;
    const QColor background = palette().color(QPalette::WindowText);
    QColor foreground = palette().color(QPalette::Base);
    foreground.setAlpha(190);

    QPainter painter(viewport());
    painter.setRenderHint(QPainter::Antialiasing);

    // The text shrinks where the view is small.
    const QRect bounds = viewport()->rect();
    const QRect innerBounds = bounds.adjusted(margin, margin, -margin, -margin);
    QRect textRect;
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
