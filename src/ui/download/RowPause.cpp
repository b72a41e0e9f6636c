// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/RowPause.h"

#include <utility>

using namespace std::chrono_literals;

// Every call of ask restarts the same 350 ms timer: a question runs at once if the timer was idle,
// and otherwise waits in m_question until the timer ends.
RowPause::RowPause()
{
    m_pause.setSingleShot(true);
    m_pause.setInterval(350ms);
    m_pause.callOnTimeout([this] {
        if (const auto question = std::exchange(m_question, {}))
            question();
    });
}

void RowPause::ask(std::function<void()> question)
{
    const bool isMoving = m_pause.isActive();
    m_pause.start();
    m_question = std::move(question);
    if (!isMoving)
        std::exchange(m_question, {})();
}
