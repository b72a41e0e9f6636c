// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

class QPainter;
class QPalette;
class QRect;
class QString;

/// What an empty view says in its middle.
void paintInfoLabel(QPainter& painter, const QRect& bounds, const QString& text, const QPalette& palette);
