// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QTimer>

#include <functional>

/// For what a service is asked about the row that the player chooses. A held key passes dozens of rows in a second, and
/// services refuse everything for a while when they are asked that often. So only a row that is chosen after a pause is
/// asked about at once; then it is the one where the player stops.
class RowPause
{
public:
    RowPause();

    /// Forgets the question before, if that still waits.
    void ask(std::function<void()> question);

private:
    QTimer m_pause;
    std::function<void()> m_question;
};
