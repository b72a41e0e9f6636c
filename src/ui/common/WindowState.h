// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QByteArray>
#include <QString>

/// What a window remembers of itself, such as the place of its tool bars. The launcher's settings hold it as text.
/// The geometry of a dialog needs none of this: `Dialog` keeps it.
namespace WindowState {

QByteArray stored(const QString& setting);
void store(const QString& setting, const QByteArray& state);

} // namespace WindowState
