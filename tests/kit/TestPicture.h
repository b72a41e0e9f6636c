// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QBuffer>
#include <QCryptographicHash>
#include <QImage>

inline QByteArray pictureFile(const QImage& picture, const char* format)
{
    QByteArray data;
    QBuffer buffer(&data);
    picture.save(&buffer, format);
    return data;
}

/// Returns the bytes of a red picture's file.
inline QByteArray testPicture(int width, int height, const char* format = "png")
{
    QImage picture(width, height, QImage::Format_RGB32);
    picture.fill(Qt::red);
    return pictureFile(picture, format);
}

/// Returns the bytes of a picture's file, with a pattern made from the name.
inline QByteArray patternPicture(const QString& name, const QSize& size, const char* format = "png")
{
    const QByteArray digest = QCryptographicHash::hash(name.toUtf8(), QCryptographicHash::Sha1);
    const int hue = quint8(digest[0]) * 359 / 255;
    QImage picture(8, 8, QImage::Format_RGB32);
    for (int y = 0; y < 8; ++y) {
        for (int x = 0; x < 4; ++x) {
            const QColor color = QColor::fromHsv(hue, 140, digest[1 + y] >> x & 1 ? 220 : 110);
            picture.setPixelColor(x, y, color);
            picture.setPixelColor(7 - x, y, color);
        }
    }
    return pictureFile(picture.scaled(size), format);
}
