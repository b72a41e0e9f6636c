// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QObject>

/// An event filter for the application: the mouse wheel only changes spin boxes, combo boxes and sliders that have the
/// focus, and does not give it to them. So players who scroll past them change nothing.
class WheelFilter : public QObject
{
    Q_OBJECT

public:
    using QObject::QObject;

    bool eventFilter(QObject* watched, QEvent* event) override;
};
