// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "tasks/Task.h"

#include <QHash>
#include <QQueue>

#include <functional>

/// Runs other tasks as its own work, at most `width` of them at once, and fails at the end when one of them failed.
/// A task that only waits for the disk leaves its place to the next.
/// Every hand-over goes through the event loop, so a subtask may end inside its own `start()`.
/// A width below 1, which a settings file may hold, counts as 1.
/// A composite that is started again keeps what it knows of ended subtasks until `clear()`.
class ConcurrentTask : public Task
{
    Q_OBJECT

public:
    ConcurrentTask(const QString& name, int width);

    /// Also while running: the task starts when the next one ends.
    void addTask(Task::Ptr task) { m_queue.enqueue(std::move(task)); }

    bool hasMultipleSteps() const override { return totalSize() > 1; }
    bool canAbort() const override { return true; }
    TaskStepProgressList getStepProgress() const override { return m_steps.values(); }

public slots:
    bool abort() override;

    /// Forgets what is queued and what has ended; running subtasks go on.
    void clear();

protected slots:
    void executeTask() override;

    /// Starts at most one subtask, or ends the composite when nothing is left.
    virtual void executeNextSubTask();

    void subTaskSucceeded(Task::Ptr task) { subTaskFinished(std::move(task), TaskStepState::Succeeded); }
    virtual void subTaskFailed(Task::Ptr task, const QString& msg);
    void subTaskFinished(Task::Ptr task, TaskStepState state);
    void subTaskStatus(Task::Ptr task, const QString& msg);
    void subTaskDetails(Task::Ptr task, const QString& msg);
    void subTaskProgress(Task::Ptr task, qint64 current, qint64 total);

protected:
    using TaskSet = QHash<Task*, Task::Ptr>;

    void startSubTask(Task::Ptr task);

    /// How many of the running subtasks count against the width.
    virtual int countBusy() const;
    void scheduleNextSubTask();

    /// Shows how far the composite is; called whenever its counts change.
    virtual void updateState();

    int totalSize() const { return int(m_queue.size() + m_running.size() + m_finished.size()); }

    QQueue<Task::Ptr> m_queue;
    TaskSet m_running;
    TaskSet m_finished; ///< failed and succeeded together
    TaskSet m_failed;
    QHash<QUuid, std::shared_ptr<TaskStepProgress>> m_steps; ///< of the running subtasks
    int m_width;

private:
    void reportStep(const Task::Ptr& task, const std::function<void(TaskStepProgress&)>& change);

    QObject m_listener{this}; ///< the context of its own connections to subtasks: others may use the task as theirs
};

/// One subtask after the other; fails with the first that fails.
class SequentialTask : public ConcurrentTask
{
    Q_OBJECT

public:
    explicit SequentialTask(const QString& name) : ConcurrentTask(name, 1) {}

protected slots:
    void subTaskFailed(Task::Ptr task, const QString& msg) override;

protected:
    int countBusy() const override { return int(m_running.size()); }
    void updateState() override;
};

/// Tries one subtask after the other until one succeeds.
class MultipleOptionsTask : public ConcurrentTask
{
    Q_OBJECT

public:
    explicit MultipleOptionsTask(const QString& name) : ConcurrentTask(name, 1) {}

private slots:
    void executeNextSubTask() override;
    int countBusy() const override { return int(m_running.size()); }
    void updateState() override;
};
