// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/BacktabFilter.h"

#include <QKeyEvent>
#include <QLabel>
#include <QTextBrowser>

namespace {

/// Whether the selection is at the start of the text. Qt selects a link that gets the focus by keyboard.
bool isStartOfTextSelected(const QObject* view)
{
    if (const auto* label = qobject_cast<const QLabel*>(view))
        return label->selectionStart() == 0;
    const auto* browser = qobject_cast<const QTextBrowser*>(view);
    return browser && browser->textCursor().hasSelection() && browser->textCursor().selectionStart() == 0;
}

} // namespace

bool BacktabFilter::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() != QEvent::KeyPress || static_cast<QKeyEvent*>(event)->key() != Qt::Key_Backtab ||
        !isStartOfTextSelected(watched))
        return false;
    event->ignore(); // lets the parent move the focus
    return true;
}
