// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QObject>

/// An event filter for the application: on a link at the start of a text, Shift+Tab moves the focus out of the text. Qt
/// would only select the same link again.
class BacktabFilter : public QObject
{
    Q_OBJECT

public:
    using QObject::QObject;

    bool eventFilter(QObject* watched, QEvent* event) override;
};
