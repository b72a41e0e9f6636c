// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QColor>
#include <QSize>
#include <QString>

class QPainter;

/// Draws the text as a QR code into the middle of the area, with a quiet margin. Nothing when it is too long for one.
void paintQR(QPainter& painter, const QSize& size, const QString& text, const QColor& color);
