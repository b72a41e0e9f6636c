// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QObject>

/// On the application: spin boxes, combo boxes and sliders take the mouse wheel only while they have the focus, which
/// it does not give them. So a player who scrolls past them, or whose hand slips, changes nothing.
class WheelFilter : public QObject
{
    Q_OBJECT

public:
    using QObject::QObject;

    bool eventFilter(QObject* watched, QEvent* event) override;
};
