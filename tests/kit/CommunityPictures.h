// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QByteArray>
#include <QColor>

struct FaceColors
{
    QColor hair;
    QColor skin;
    QColor eyes;
    bool isHairLong = false;
};

/// The face of a player from the front, as a PNG.
QByteArray drawFace(const FaceColors& colors);

/// The mill beside the river, in the evening. A JPEG of the largest size that posts may have.
QByteArray drawMill();
