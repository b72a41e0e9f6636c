// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QByteArray>
#include <QSize>
#include <QString>

class QWidget;

/// What a window remembers of itself, such as the place of its tool bars. The launcher's settings hold it as text.
/// A dialog needs none of this: `Dialog` keeps its geometry.
namespace WindowState {

QByteArray stored(const QString& setting);
void store(const QString& setting, const QByteArray& state);

/// Gives the window the size and place that were stored. What was left on a larger screen comes back inside this one.
void restoreGeometry(QWidget& window, const QString& setting);

/// What the window's screen has for it, beside a title bar. No window may need more: what does not fit has to scroll.
QSize roomFor(const QWidget& window);

} // namespace WindowState
