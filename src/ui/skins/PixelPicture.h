// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QLabel>

/// Enlarges a small picture to the size of the widget, with sharp pixels.
class PixelPicture : public QLabel
{
public:
    explicit PixelPicture(QWidget* parent = nullptr);

    // Not the size of the picture, with which the layout could never shrink again.
    QSize sizeHint() const override { return minimumSizeHint(); }
    QSize minimumSizeHint() const override { return {60, 60}; }

protected:
    void paintEvent(QPaintEvent* event) override;
};
