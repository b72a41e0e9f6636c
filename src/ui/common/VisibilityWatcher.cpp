// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/VisibilityWatcher.h"

#include <QEvent>
#include <QWidget>
#include <QWindow>

#include <utility>

VisibilityWatcher::VisibilityWatcher(QWidget* widget) : QObject(widget), m_widget(widget)
{
    widget->installEventFilter(this);
    checkVisibility();
}

bool VisibilityWatcher::eventFilter(QObject* watched, QEvent* event)
{
    switch (event->type()) {
    case QEvent::Show:
    case QEvent::Hide:
    case QEvent::Expose: // sent to the window, also when the player switches desktops
    case QEvent::WindowStateChange:
        // Event filters run before the widget changes its state.
        QMetaObject::invokeMethod(this, &VisibilityWatcher::checkVisibility, Qt::QueuedConnection);
        break;
    default:
        break;
    }
    return QObject::eventFilter(watched, event);
}

void VisibilityWatcher::checkVisibility()
{
    // The widget may have moved to another window. The filter on the old one is harmless.
    QWidget* const window = m_widget->window();
    QWindow* const handle = window->windowHandle();
    if (window != m_widget)
        window->installEventFilter(this);
    if (handle)
        handle->installEventFilter(this);

    const bool isVisible = m_widget->isVisible() && !window->isMinimized() && handle && handle->isExposed();
    if (std::exchange(m_isVisible, isVisible) != isVisible)
        emit changed(isVisible);
}
