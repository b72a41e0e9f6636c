// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QLabel>

/// The community's name, drawn.
class TarnwickWordmark : public QLabel
{
public:
    TarnwickWordmark(QWidget* parent, int width);

protected:
    void paintEvent(QPaintEvent* event) override;
};
