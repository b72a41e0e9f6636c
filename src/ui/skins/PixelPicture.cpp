// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/skins/PixelPicture.h"

#include <QPainter>

// Paints the label's pixmap as large as fits, centred and with its proportions kept.
PixelPicture::PixelPicture(QWidget* parent) : QLabel(parent)
{
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
}

void PixelPicture::paintEvent(QPaintEvent*)
{
    const QPixmap picture = pixmap();
    // A picture of 64x32 in a widget of 200x200 is drawn as 200x100.
    QRect area({}, picture.size().scaled(size(), Qt::KeepAspectRatio));
    area.moveCenter(rect().center());
    QPainter(this).drawPixmap(area, picture);
}
