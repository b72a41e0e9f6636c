// SPDX-License-Identifier: GPL-3.0-or-later
#include "kit/PaintedSkins.h"

#include "kit/TestPicture.h"

#include <QPainter>

namespace {

/// Where the sides of a box lie in a picture: top and bottom in one row, below them the four others around the player.
struct UnfoldedBox
{
    // The top left corner of the whole unfolded area, which is 2 * (width + depth) wide and depth
    // + height high. The sides start `depth` rows further down.
    QPoint place;
    int width;
    int height;
    int depth;

    // Spans all four sides at once. `from` counts rows from their upper edge, so (0, height)
    // covers them completely.
    QRect around(int from, int rows) const { return {place.x(), place.y() + depth + from, 2 * (width + depth), rows}; }
    QRect top() const { return {place.x() + depth, place.y(), width, depth}; }
    QRect bottom() const { return top().translated(width, 0); }
    // The last of the four sides, after one side, the front and the other side: depth + width +
    // depth columns from the left.
    QRect back() const { return {place.x() + 2 * depth + width, place.y() + depth, width, height}; }
};

void paintBox(QPainter& painter, const UnfoldedBox& box, const QColor& color)
{
    for (const QRect& part : {box.top(), box.bottom(), box.around(0, box.height)})
        painter.fillRect(part, color);
}

/// Paints the lowest rows of a leg or an arm, and its bottom side.
void paintEnd(QPainter& painter, const UnfoldedBox& box, int rows, const QColor& color)
{
    // With a height of 12 and 7 rows, this covers rows 5 to 11 of the sides.
    painter.fillRect(box.around(box.height - rows, rows), color);
    painter.fillRect(box.bottom(), color);
}

void paintHead(QPainter& painter, const PaintedSkin& skin)
{
    const QColor face(skin.face);
    // Hair covers the whole head first. The face is painted over it, so the order of these calls
    // decides what remains visible.
    paintBox(painter, {{0, 0}, 8, 8, 8}, skin.hair);
    painter.fillRect(16, 0, 8, 8, face);
    painter.fillRect(8, 10, 8, 6, face);
    // The front spans columns 8 to 15. This strip covers 5 to 18, so the face reaches three
    // columns into each neighbouring side.
    painter.fillRect(5, 12, 14, 4, face);
    // Three strips, each inside the one before, make both eyes: white remains at columns 9 and 14,
    // the iris at 10 and 13, and skin between them.
    painter.fillRect(9, 12, 6, 1, Qt::white);
    painter.fillRect(10, 12, 4, 1, QColor("#483a89"));
    painter.fillRect(11, 12, 2, 1, face);
    painter.fillRect(10, 14, 4, 1, face.darker(130));
    if (!skin.hat)
        return;
    const UnfoldedBox hat{{32, 0}, 8, 8, 8};
    painter.fillRect(hat.top(), skin.hat);
    painter.fillRect(hat.around(0, 2), skin.hat);
}

/// Varies the colours slightly, so that cloth and hair look woven.
void weave(QImage& picture)
{
    for (int y = 0; y < picture.height(); ++y) {
        for (int x = 0; x < picture.width(); ++x) {
            // The factor is 100, 102, 104 or 106 and depends only on the position, so the same
            // skin always gives the same pixels. At (1, 1) the sum is 9, the remainder 1 and the
            // factor 102. Transparent pixels are left alone.
            if (const QColor color = picture.pixelColor(x, y); color.alpha() != 0)
                picture.setPixelColor(x, y, color.darker(100 + (x * 5 + y * 3 + x * y) % 4 * 2));
        }
    }
}

QImage makeCanvas(int height)
{
    QImage picture(64, height, QImage::Format_ARGB32);
    // A new `QImage` has undefined content, so parts that nobody paints must be cleared first.
    picture.fill(Qt::transparent);
    return picture;
}

} // namespace

QByteArray paintSkin(const PaintedSkin& skin)
{
    QImage picture = makeCanvas(64);
    QPainter painter(&picture);
    paintHead(painter, skin);
    const UnfoldedBox body{{16, 16}, 8, 12, 4};
    paintBox(painter, body, skin.shirt);
    // The lowest row of the body looks like a belt, in a darker shade of the trousers.
    paintEnd(painter, body, 1, QColor(skin.trousers).darker());
    for (const QPoint& arm : {QPoint(40, 16), QPoint(32, 48)}) {
        // Slim arms are 3 pixels wide, which shortens the strip around them from 16 to 14 columns.
        const UnfoldedBox box{arm, skin.isSlim ? 3 : 4, 12, 4};
        paintBox(painter, box, skin.shirt);
        // Seven of twelve rows become bare skin, which leaves a sleeve of five rows.
        paintEnd(painter, box, 7, skin.face);
    }
    for (const QPoint& leg : {QPoint(0, 16), QPoint(16, 48)}) {
        const UnfoldedBox box{leg, 4, 12, 4};
        paintBox(painter, box, skin.trousers);
        paintEnd(painter, box, 2, "#4a4a4a");
    }
    // The painter must release the picture before `weave` changes its pixels directly.
    painter.end();
    weave(picture);
    return pictureFile(picture, "png");
}

QByteArray paintCape(const char* color, const char* emblem)
{
    QImage picture = makeCanvas(32);
    QPainter painter(&picture);
    paintBox(painter, {{0, 0}, 10, 16, 1}, color);
    painter.fillRect(3, 6, 6, 6, emblem);
    painter.fillRect(5, 4, 2, 10, emblem);

    // The cape's area takes 2 * (10 + 1) = 22 columns, so the wing starts right beside it.
    const UnfoldedBox wing{{22, 0}, 10, 20, 2};
    paintBox(painter, wing, color);
    // Draws strokes at offsets 1, 4 and 7. The back starts at column 36, so they lie in columns
    // 37, 40 and 43 and end at the wing's lower edge, row 21.
    for (int feather = 1; feather < wing.width; feather += 3)
        painter.fillRect(wing.back().x() + feather, 8, 1, 14, emblem);
    painter.end();
    weave(picture);
    return pictureFile(picture, "png");
}
