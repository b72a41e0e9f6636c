// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QLabel>

/// Draws the community's name.
class TarnwickWordmark : public QLabel
{
public:
    TarnwickWordmark(QWidget* parent, int width);

protected:
    void paintEvent(QPaintEvent* event) override;
};
