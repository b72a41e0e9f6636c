// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QObject>

/// An event filter for the application: Shift+Tab leaves a text that begins with a link. Qt would select the first link
/// again each time.
class BacktabFilter : public QObject
{
    Q_OBJECT

public:
    using QObject::QObject;

    bool eventFilter(QObject* watched, QEvent* event) override;
};
