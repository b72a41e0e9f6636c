// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/community/TarnwickWordmark.h"

#include <QPainter>

// Fits one resource picture to the given width, keeping its proportions: a 600 by 150 picture in a
// width of 200 gets a height of 50, while a picture that fails to load gets 30.
TarnwickWordmark::TarnwickWordmark(QWidget* parent, int width) : QLabel(parent)
{
    const QPixmap picture(":/tarnwick/wordmark.png");
    setPixmap(picture);
    setFixedSize(width, picture.isNull() ? 30 : qRound(double(width) * picture.height() / picture.width()));
    setAccessibleName("Tarnwick");
}

void TarnwickWordmark::paintEvent(QPaintEvent*)
{
    const QPixmap picture = pixmap();
    QPainter painter(this);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawPixmap(QRectF(contentsRect()), picture, QRectF(picture.rect()));
}
