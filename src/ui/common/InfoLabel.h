// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

class QPainter;
class QPalette;
class QRect;
class QString;

/// Paints the message of an empty view in the middle of `bounds`.
void paintInfoLabel(QPainter& painter, const QRect& bounds, const QString& text, const QPalette& palette);
