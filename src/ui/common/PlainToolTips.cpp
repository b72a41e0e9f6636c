// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/PlainToolTips.h"

#include <QAbstractItemView>
#include <QHelpEvent>
#include <QTextDocument>
#include <QToolTip>

namespace {

// Watches the viewport of a view and shows a tool tip itself when Qt might take its text for HTML
// or when the text is too long for one line. Other tips take the view's usual way.
constexpr int maxUnwrappedLength = 100; // Qt only wraps rich text

} // namespace

PlainToolTips::PlainToolTips(QAbstractItemView* view) : QObject(view), m_view(view)
{
    view->viewport()->installEventFilter(this);
}

void PlainToolTips::installOn(QAbstractItemView* view)
{
    // The view is the parent and deletes the filter.
    new PlainToolTips(view);
}

QString PlainToolTips::toolTip(const QString& text)
{
    return Qt::mightBeRichText(text) ? Qt::convertFromPlainText(text) : text;
}

bool PlainToolTips::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() == QEvent::ToolTip) {
        const auto* help = static_cast<QHelpEvent*>(event);
        const QModelIndex index = m_view->indexAt(help->pos());
        const QString text = index.data(Qt::ToolTipRole).toString();
        if (Qt::mightBeRichText(text) || text.size() > maxUnwrappedLength) {
            // The conversion escapes markup, and its result is rich text, which Qt wraps at normal
            // spaces.
            QToolTip::showText(help->globalPos(), Qt::convertFromPlainText(text, Qt::WhiteSpaceNormal),
                               m_view->viewport(), m_view->visualRect(index));
            // Ends the event here, or the view would show its own tip.
            return true;
        }
    }
    return QObject::eventFilter(watched, event);
}
