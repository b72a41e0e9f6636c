// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "launch/MessageLevel.h"

#include <QColor>
#include <QMap>

/// The colours of log lines. Levels without an entry look like normal text.
struct LogColors
{
    QMap<MessageLevel, QColor> background;
    QMap<MessageLevel, QColor> foreground;
};
