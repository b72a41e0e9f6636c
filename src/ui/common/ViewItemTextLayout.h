// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QList>
#include <QString>

#include <utility>

class QTextLayout;

/// Breaks the layout's text into lines, and returns the natural width and the text of each. Sets `height` to that of
/// all lines together.
QList<std::pair<qreal, QString>> viewItemTextLayout(QTextLayout& layout, int lineWidth, qreal& height);
