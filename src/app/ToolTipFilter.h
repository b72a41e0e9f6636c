// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QObject>

/// An event filter for the application that hides all tool tips, as the desktop of game consoles places them badly.
class ToolTipFilter : public QObject
{
    Q_OBJECT

public:
    using QObject::QObject;

    bool eventFilter(QObject* watched, QEvent* event) override;
};
