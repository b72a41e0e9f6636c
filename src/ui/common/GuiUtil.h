// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/WindowState.h"

class QWidget;

namespace GuiUtil {

/// For dialogs on the stack of who opens them: a window closes when its instance vanishes, and would delete them, too.
void outliveParent(QWidget* dialog);
/// Makes room for texts that wrap, of which a layout by itself only counts one line. The window never shrinks.
void growToFit(QWidget* window);

inline QByteArray storedWindowState(const QString& setting)
{
    return WindowState::stored(setting);
}
inline void storeWindowState(const QString& setting, const QByteArray& state)
{
    WindowState::store(setting, state);
}

} // namespace GuiUtil
