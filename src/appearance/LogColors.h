// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "launch/MessageLevel.h"

#include <QColor>
#include <QMap>

/// The colours of log lines. A level that is missing here looks like any other text.
struct LogColors
{
    QMap<MessageLevel, QColor> background;
    QMap<MessageLevel, QColor> foreground;
};
