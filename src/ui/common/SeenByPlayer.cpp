// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/SeenByPlayer.h"

#include <QEvent>
#include <QWidget>
#include <QWindow>

#include <utility>

SeenByPlayer::SeenByPlayer(QWidget* widget) : QObject(widget), m_widget(widget)
{
    widget->installEventFilter(this);
    look();
}

bool SeenByPlayer::eventFilter(QObject* watched, QEvent* event)
{
    switch (event->type()) {
    case QEvent::Show:
    case QEvent::Hide:
    case QEvent::Expose: // sent to the window, also when the player switches desktops
    case QEvent::WindowStateChange:
        // Event filters run before the widget changes its state.
        QMetaObject::invokeMethod(this, &SeenByPlayer::look, Qt::QueuedConnection);
        break;
    default:
        break;
    }
    return QObject::eventFilter(watched, event);
}

void SeenByPlayer::look()
{
    // The widget may have moved to another window. The filter on the old one is harmless.
    QWidget* const window = m_widget->window();
    QWindow* const handle = window->windowHandle();
    if (window != m_widget)
        window->installEventFilter(this);
    if (handle)
        handle->installEventFilter(this);

    const bool isSeen = m_widget->isVisible() && !window->isMinimized() && handle && handle->isExposed();
    if (std::exchange(m_isSeen, isSeen) != isSeen)
        emit changed(isSeen);
}
