// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QTimer>

#include <chrono>

class SeenByPlayer;

/// A timer for what only serves to be looked at. It goes on until it is stopped, but a time that runs out while players
/// cannot see the widget is told when they can again: once, and at once.
class SeenTimer : public QObject
{
    Q_OBJECT

public:
    /// Belongs to the widget.
    SeenTimer(QWidget* widget, std::chrono::milliseconds interval);

    void start();
    void stop();

signals:
    void timeout();

private:
    void look();

    SeenByPlayer* const m_seen;
    QTimer m_timer{this}; ///< stands still once its time has run out unseen
    bool m_isStarted = false;
};
