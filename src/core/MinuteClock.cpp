// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/MinuteClock.h"

#include <QDateTime>
#include <QSocketNotifier>

#include <sys/timerfd.h>
#include <unistd.h>

// Not a `QTimer`, which stands still while the machine sleeps and does not know when the time is set.
MinuteClock::MinuteClock(QObject* parent)
    : QObject(parent)
    , m_timer(timerfd_create(CLOCK_REALTIME, TFD_NONBLOCK | TFD_CLOEXEC))
    , m_notifier(new QSocketNotifier(m_timer, QSocketNotifier::Read, this))
{
    m_notifier->setEnabled(false);
    connect(m_notifier, &QSocketNotifier::activated, this, [this] {
        waitForNextMinute();
        emit changed();
    });
}

MinuteClock::~MinuteClock()
{
    m_notifier->setEnabled(false);
    close(m_timer);
}

void MinuteClock::setRunning(bool isRunning)
{
    m_notifier->setEnabled(isRunning);
    if (isRunning)
        waitForNextMinute();
}

void MinuteClock::waitForNextMinute()
{
    const std::chrono::milliseconds now(QDateTime::currentMSecsSinceEpoch());
    const auto next = std::chrono::duration_cast<std::chrono::seconds>((now / s_minute + 1) * s_minute);
    const itimerspec time{.it_interval = {}, .it_value = {.tv_sec = next.count(), .tv_nsec = 0}};
    // This also takes back what there was to read.
    timerfd_settime(m_timer, TFD_TIMER_ABSTIME | TFD_TIMER_CANCEL_ON_SET, &time, nullptr);
}
