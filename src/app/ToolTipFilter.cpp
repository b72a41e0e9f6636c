// SPDX-License-Identifier: GPL-3.0-or-later
#include "app/ToolTipFilter.h"

#include <QEvent>

// Returning true ends the delivery of a tool tip event, so that no widget sees it.
bool ToolTipFilter::eventFilter(QObject* watched, QEvent* event)
{
    return event->type() == QEvent::ToolTip || QObject::eventFilter(watched, event);
}
