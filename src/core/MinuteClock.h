// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QObject>

#include <chrono>

class QSocketNotifier;

/// Tells when what shows the time in minutes is out of date: at each full minute, and at once when the machine has
/// slept or its time was set.
class MinuteClock : public QObject
{
    Q_OBJECT

public:
    explicit MinuteClock(QObject* parent = nullptr);
    ~MinuteClock() override;

    /// From the next minute on, or no more.
    void setRunning(bool isRunning);

    /// Shorter ones are for tests.
    static inline std::chrono::milliseconds s_minute = std::chrono::minutes(1);

signals:
    void changed();

private:
    void waitForNextMinute();

    const int m_timer;
    QSocketNotifier* const m_notifier;
};
