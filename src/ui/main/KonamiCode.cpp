// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/KonamiCode.h"

#include <QKeyEvent>

namespace {

constexpr int konamiKeys[] = {Qt::Key_Up,    Qt::Key_Up,   Qt::Key_Down,  Qt::Key_Down, Qt::Key_Left,
                              Qt::Key_Right, Qt::Key_Left, Qt::Key_Right, Qt::Key_B,    Qt::Key_A};

} // namespace

void KonamiCode::input(QEvent* event)
{
    if (event->type() != QEvent::KeyPress)
        return;
    // A wrong key is not the first of a new sequence either.
    if (static_cast<QKeyEvent*>(event)->key() != konamiKeys[m_progress]) {
        m_progress = 0;
        return;
    }
    if (++m_progress == std::ssize(konamiKeys)) {
        m_progress = 0;
        emit triggered();
    }
}
