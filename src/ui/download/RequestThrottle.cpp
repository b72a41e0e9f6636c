// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/RequestThrottle.h"

#include <utility>

using namespace std::chrono_literals;

// Runs a request at once when the timer is idle; otherwise the latest one waits until 350 ms pass
// without another call.
RequestThrottle::RequestThrottle()
{
    m_timer.setSingleShot(true);
    m_timer.setInterval(350ms);
    m_timer.callOnTimeout([this] {
        if (const auto request = std::exchange(m_pendingRequest, {}))
            request();
    });
}

void RequestThrottle::schedule(std::function<void()> request)
{
    // Has to be read before `start` makes the timer active.
    const bool isThrottled = m_timer.isActive();
    m_timer.start();
    m_pendingRequest = std::move(request);
    if (!isThrottled)
        std::exchange(m_pendingRequest, {})();
}
