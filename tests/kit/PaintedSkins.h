// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

/// A skin in plain colours, with an optional hat.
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

/// Returns the skin as a PNG, with all sides that the game shows.
QByteArray paintSkin(const PaintedSkin& skin);
/// Returns the cape as a PNG. An elytra gets wings of the same colours.
QByteArray paintCape(const char* color, const char* emblem);
