// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/VersionListView.h"

#include "ui/common/InfoLabel.h"
#include "ui/common/PlainToolTips.h"

#include <QEvent>
#include <QPainter>

// Draws a text instead of rows while the list has none. The text depends on the status, the empty
// mode and the strings set from outside. A change to one of these, a model reset, inserted or
// removed rows and a switch of language all pass through updateEmptyState, which refreshes the
// accessible description and repaints. The rows are counted in m_itemCount, by which paintEvent
// chooses between the normal tree and the text.
VersionListView::VersionListView(QWidget* parent) : QTreeView(parent)
{
    setVerticalScrollMode(QAbstractItemView::ScrollPerPixel);
    PlainToolTips::installOn(this);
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

void VersionListView::setStatusText(const QString& text)
{
    m_statusText = text;
    updateEmptyState();
}

QString VersionListView::currentEmptyString() const
{
    if (!m_statusText.isEmpty())
        return m_statusText;
    if (m_emptyMode == ErrorText && !m_emptyErrorString.isEmpty())
        return m_emptyErrorString;
    // Null and empty differ here: a null string gives the default text, while one that is empty
    // but not null is returned as it is, and paintEvent then draws nothing.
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
    // The model still has these rows now, so the count is reduced by the range instead of read
    // again: rows 2 to 4 take away 4 - 2 + 1 = 3.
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
    if (m_itemCount != 0) {
        QTreeView::paintEvent(event);
        return;
    }
    const QString text = currentEmptyString();
    if (text.isEmpty())
        return;
    QPainter painter(viewport());
    paintInfoLabel(painter, viewport()->rect(), text, palette());
}
