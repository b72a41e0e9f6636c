// SPDX-License-Identifier: GPL-3.0-or-later
#include "kit/CommunityPictures.h"

#include <QBuffer>
#include <QHash>
#include <QImage>
#include <QPainter>

#include <cmath>

namespace {

/// Scales without smoothing, so that the picture is made of blocks, like the game.
QByteArray enlarge(const QImage& image, int factor, const char* format)
{
    QByteArray file;
    QBuffer buffer(&file);
    // scaled() does not smooth unless asked to. The last number is the quality, which matters for
    // the JPEG; a PNG loses nothing.
    image.scaled(image.size() * factor).save(&buffer, format, 80);
    return file;
}

void drawSky(QPainter& painter, const QRect& area)
{
    QLinearGradient evening(area.topLeft(), area.bottomLeft());
    evening.setColorAt(0, "#2b3a67");
    evening.setColorAt(0.6, "#c8705a");
    evening.setColorAt(1, "#f5c26b");
    painter.fillRect(area, evening);
    // The low light in the sky. drawRiver() brightens its ripples below it, so the two have to
    // move together.
    painter.fillRect(88, 27, 8, 8, "#fff0b8");
}

void drawHills(QPainter& painter, int height, int wave, const QColor& color)
{
    for (int x = 0; x < painter.device()->width(); ++x) {
        // 6.3 is about two pi, so the wave is the length of the long swell in pixels. The two
        // sines add up to at most 6: a height of 37 gives tops from 31 to 43.
        const int top = height - int(std::lround(4 * std::sin(x * 6.3 / wave) + 2 * std::sin(x * 0.31)));
        painter.fillRect(x, top, 1, painter.device()->height() - top, color);
    }
}

void drawHouse(QPainter& painter, int x, int bottom)
{
    painter.fillRect(x, bottom - 7, 11, 7, "#7a5638");
    // Each row of the roof is two pixels narrower and one higher, from 13 wide at the eaves to 5
    // at the top.
    for (int row = 0; row < 5; ++row)
        painter.fillRect(x - 1 + row, bottom - 8 - row, 13 - 2 * row, 1, "#4a2f2a");
    for (const int window : {2, 7})
        painter.fillRect(x + window, bottom - 5, 2, 2, "#ffd76a");
}

void drawMillhouse(QPainter& painter, int x, int bottom)
{
    for (int row = 0; row < 22; ++row) {
        // The tower widens downwards in steps: 5 pixels for rows 0 to 7, then 7, and 9 from row
        // 16.
        const int half = 2 + row / 8;
        painter.fillRect(x + 5 - half, bottom - 22 + row, 2 * half + 1, 1, "#d8cdb8");
    }
    painter.fillRect(x + 2, bottom - 25, 7, 3, "#4a2f2a");
    painter.fillRect(x + 4, bottom - 5, 3, 5, "#4a2f2a");
    painter.fillRect(x + 4, bottom - 13, 2, 2, "#ffd76a");
    // Four diagonal sails around one hub. They begin two steps out, which leaves the middle free.
    for (int step = 2; step < 13; ++step) {
        for (const QPoint& direction : {QPoint(1, 1), QPoint(1, -1), QPoint(-1, 1), QPoint(-1, -1)})
            painter.fillRect(QRect(QPoint(x + 5, bottom - 23) + step * direction, QSize(2, 2)), "#f3ead8");
    }
}

void drawRiver(QPainter& painter, const QRect& area)
{
    painter.fillRect(area, "#3f5f86");
    for (int row = 1; row < area.height(); row += 2) {
        // The start shifts from row to row, 13 for row 1 and 5 for row 3, so that the ripples do
        // not line up in columns.
        for (int x = (row * 13) % 17; x < area.width(); x += 17)
            painter.fillRect(x, area.top() + row, 6, 1, x > 75 && x < 100 ? "#f5c26b" : "#6d8bb0");
    }
}

} // namespace

QByteArray drawFace(const FaceColors& colors)
{
    // Eight rows of eight letters. Each letter needs an entry in the table below.
    const QByteArray shape = QByteArray("HHHHHHHH"
                                        "HHHHHHHH"
                                        "HSSSSSSH"
                                        "hSSSSSSh"
                                        "hWESSEWh"
                                        "hSSDDSSh"
                                        "hSDDDDSh"
                                        "hSSSSSSh");
    // The small h marks the sides of the face, which are hair if it is long and skin otherwise.
    const QHash<char, QColor> colorOf{{'H', colors.hair}, {'h', colors.isHairLong ? colors.hair : colors.skin},
                                      {'S', colors.skin}, {'W', Qt::white},
                                      {'E', colors.eyes}, {'D', colors.skin.darker(130)}};
    QImage face(8, 8, QImage::Format_RGB32);
    for (int i = 0; i < shape.size(); ++i)
        face.setPixelColor(i % 8, i / 8, colorOf[shape[i]]);
    return enlarge(face, 8, "PNG");
}

QByteArray drawMill()
{
    QImage view(120, 67, QImage::Format_RGB32);
    QPainter painter(&view);
    // Painted from back to front, as each step covers the one before. A new QImage has undefined
    // pixels: the sky fills rows 0 to 45, and the first hills reach from row 43 or higher to the
    // bottom, so none remain.
    drawSky(painter, {0, 0, 120, 46});
    drawHills(painter, 37, 70, "#5b5670");
    drawHills(painter, 44, 110, "#3f5a45");
    drawMillhouse(painter, 26, 52);
    drawHouse(painter, 50, 52);
    drawHouse(painter, 66, 54);
    drawHouse(painter, 98, 53);
    drawRiver(painter, {0, 55, 120, 12});
    painter.end();
    // 120 by 67 blocks become 960 by 536 pixels.
    return enlarge(view, 8, "JPEG");
}
