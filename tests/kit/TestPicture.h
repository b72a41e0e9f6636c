// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QBuffer>
#include <QImage>

/// The file of a red picture.
inline QByteArray testPicture(int width, int height, const char* format = "png")
{
    QImage picture(width, height, QImage::Format_RGB32);
    picture.fill(Qt::red);
    QByteArray data;
    QBuffer buffer(&data);
    picture.save(&buffer, format);
    return data;
}
