// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "tasks/Task.h"

#include <QPointer>
#include <QWidget>

class QLabel;
class QProgressBar;

/// Shows how far a task is, within a window that stays in use. It appears when the task starts.
class ProgressWidget : public QWidget
{
    Q_OBJECT

public:
    explicit ProgressWidget(QWidget* parent = nullptr, bool hasStatusLabel = true);

    void setHideWhenDone(bool hide) { m_hideWhenDone = hide; }
    /// Back to no progress at all.
    void reset();
    /// With the placeholders of QProgressBar. An empty text shows the bar alone.
    void progressFormat(const QString& format);

public slots:
    /// Follows this task instead of the one before, which may run on.
    void watch(Task* task);
    void start(Task* task);
    /// Waits for the end, while the window stays in use. Whether the task succeeded.
    bool exec(Task::Ptr task);

private:
    void handleTaskFinish();
    void handleTaskStatus(const QString& status);
    void handleTaskProgress(qint64 current, qint64 total);

    QLabel* m_label = nullptr;
    QProgressBar* m_bar;
    QPointer<Task> m_task;
    bool m_hideWhenDone = false;
};
