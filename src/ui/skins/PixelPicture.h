// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QLabel>

/// Shows a picture of few pixels as large as there is room for.
class PixelPicture : public QLabel
{
public:
    explicit PixelPicture(QWidget* parent = nullptr);

    // Not the size of the picture: a layout around it could never shrink again.
    QSize sizeHint() const override { return minimumSizeHint(); }
    QSize minimumSizeHint() const override { return {60, 60}; }

protected:
    void paintEvent(QPaintEvent* event) override;
};
