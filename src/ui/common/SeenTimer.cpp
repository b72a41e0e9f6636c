// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/SeenTimer.h"

#include "ui/common/SeenByPlayer.h"

#include <QWidget>

// Repeats a single-shot timer by hand: `look` runs when the time is up and when visibility
// changes, and goes on only if both allow it.
SeenTimer::SeenTimer(QWidget* widget, std::chrono::milliseconds interval)
    : QObject(widget), m_seen(new SeenByPlayer(widget))
{
    m_timer.setSingleShot(true);
    m_timer.setInterval(interval);
    connect(&m_timer, &QTimer::timeout, this, &SeenTimer::look);
    connect(m_seen, &SeenByPlayer::changed, this, &SeenTimer::look);
}

void SeenTimer::start()
{
    m_isStarted = true;
    m_timer.start();
}

void SeenTimer::stop()
{
    m_isStarted = false;
    m_timer.stop();
}

void SeenTimer::look()
{
    // With an interval of 1000 ms, hidden from 400 to 5000, `timeout` comes at 5000, then at 6000.
    if (!m_isStarted || m_timer.isActive() || !m_seen->isSeen())
        return;
    // Restarted before the signal, so that a slot can still call `stop`.
    m_timer.start();
    emit timeout();
}
