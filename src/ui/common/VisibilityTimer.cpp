// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/VisibilityTimer.h"

#include "ui/common/VisibilityWatcher.h"

#include <QWidget>

// Emits a timeout after each interval while the widget is visible. Otherwise the single-shot timer
// is not started again, and its rest marks a timeout as due, which the watcher's next change to
// visible emits.
VisibilityTimer::VisibilityTimer(QWidget* widget, std::chrono::milliseconds interval)
    : QObject(widget), m_watcher(new VisibilityWatcher(widget))
{
    m_timer.setSingleShot(true);
    m_timer.setInterval(interval);
    connect(&m_timer, &QTimer::timeout, this, &VisibilityTimer::emitIfVisible);
    connect(m_watcher, &VisibilityWatcher::changed, this, &VisibilityTimer::emitIfVisible);
}

void VisibilityTimer::start()
{
    m_isStarted = true;
    m_timer.start();
}

void VisibilityTimer::stop()
{
    m_isStarted = false;
    m_timer.stop();
}

void VisibilityTimer::emitIfVisible()
{
    if (!m_isStarted || m_timer.isActive() || !m_watcher->isVisible())
        return;
    // Restarted before the signal, so that a slot can still call `stop()`.
    m_timer.start();
    emit timeout();
}
