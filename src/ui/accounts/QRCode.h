// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QColor>
#include <QSize>
#include <QString>

class QPainter;

/// Paints the text as a QR code in the middle of the area, with a margin. Paints nothing if the text is too long.
void paintQR(QPainter& painter, const QSize& size, const QString& text, const QColor& color);
