// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

/// A player in plain colours, with something on the head.
struct PaintedSkin
{
    QString name;
    bool isSlim;
    const char* hair;
    const char* face;
    const char* shirt;
    const char* trousers;
    const char* hat = nullptr; ///< on the outer layer
};

/// The files of the pictures, with all sides that the game shows.
QByteArray paintSkin(const PaintedSkin& skin);
/// Gives wings of the same colours to an elytra.
QByteArray paintCape(const char* color, const char* emblem);
