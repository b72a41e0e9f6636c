// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QLabel>

/// Shows the beginning of a plain text that is too long for it, so that its window needs no room for all of it.
class ElidedLabel : public QLabel
{
public:
    using QLabel::QLabel;

    QSize minimumSizeHint() const override;

protected:
    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
};
