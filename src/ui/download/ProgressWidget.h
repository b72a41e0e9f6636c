// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "tasks/Task.h"

#include <QPointer>
#include <QWidget>

class QLabel;
class QProgressBar;

/// Shows the progress of a task in a window that stays usable. Appears when the task starts.
class ProgressWidget : public QWidget
{
    Q_OBJECT

public:
    explicit ProgressWidget(QWidget* parent = nullptr, bool hasStatusLabel = true);

    void setHideWhenDone(bool hide) { m_hideWhenDone = hide; }
    /// Clears the progress bar.
    void reset();
    /// Sets the text of the bar, with the placeholders of `QProgressBar`. An empty `format` hides the text.
    void progressFormat(const QString& format);

public slots:
    /// Shows the progress of this task instead of the previous one, which may continue.
    void watch(Task* task);
    void start(Task* task);
    /// Starts the task, and runs an event loop until the task has ended. Returns whether the task succeeded.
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
