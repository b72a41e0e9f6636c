// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QTimer>

#include <chrono>

class VisibilityWatcher;

/// A repeating timer that pauses while the player cannot see the widget. A timeout that was due meanwhile is emitted
/// once, as soon as the widget is visible again.
class VisibilityTimer : public QObject
{
    Q_OBJECT

public:
    /// `widget` becomes the parent.
    VisibilityTimer(QWidget* widget, std::chrono::milliseconds interval);

    void start();
    void stop();

signals:
    void timeout();

private:
    void emitIfVisible();

    VisibilityWatcher* const m_watcher;
    QTimer m_timer{this}; ///< stays stopped after a timeout while the widget cannot be seen
    bool m_isStarted = false;
};
