// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QTimer>

#include <functional>

/// Limits how often a service is asked about the selected row. A held arrow key passes dozens of rows in a second, and
/// services block clients that send so many requests. After a pause, a request starts at once. While the selection
/// keeps moving, only the request for the last row is sent.
class RequestThrottle
{
public:
    RequestThrottle();

    /// Calls `request` at once or after a pause. Drops the previous one if it still waits.
    void schedule(std::function<void()> request);

private:
    QTimer m_timer;
    std::function<void()> m_pendingRequest;
};
