// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QByteArray>
#include <QSize>
#include <QString>

class QWidget;

/// Stores the state of a window, such as its tool bars, as text in the launcher's settings. A dialog does not need
/// this: `Dialog` stores its own geometry.
namespace WindowState {

QByteArray stored(const QString& setting);
void store(const QString& setting, const QByteArray& state);

/// Restores the stored size and position, but keeps the window inside the screen.
void restoreGeometry(QWidget& window, const QString& setting);

/// The room on the window's screen, without a title bar. No window may need more: what does not fit has to scroll.
QSize maxWindowSize(const QWidget& window);

} // namespace WindowState
