// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "tasks/Task.h"

#include <QHash>
#include <QQueue>

#include <functional>

/// Runs subtasks, at most `width` at once, and fails at the end if any of them failed. Subtasks that only wait for the
/// disk do not count. Each subtask is started from the event loop, so it may end inside its own `start()`. A width
/// below 1, which a settings file may hold, counts as 1. A restart keeps the results of ended subtasks until `clear()`.
class ConcurrentTask : public Task
{
    Q_OBJECT

public:
    ConcurrentTask(const QString& name, int width);

    /// Queues a subtask. If this composite is running, it starts the subtask when another one ends.
    void addTask(Task::Ptr task) { m_queue.enqueue(std::move(task)); }

    bool hasMultipleSteps() const override { return totalSize() > 1; }
    bool canAbort() const override { return true; }
    TaskStepProgressList getStepProgress() const override { return m_steps.values(); }

public slots:
    bool abort() override;

    /// Removes queued and ended subtasks; running ones continue.
    void clear();

protected slots:
    void executeTask() override;

    /// Starts at most one subtask, or ends the composite when nothing is left.
    virtual void executeNextSubTask();

    void subTaskSucceeded(Task::Ptr task) { subTaskFinished(std::move(task), TaskStepState::Succeeded); }
    virtual void subTaskFailed(Task::Ptr task, const QString& msg);
    virtual void subTaskFinished(Task::Ptr task, TaskStepState state);
    void subTaskStatus(Task::Ptr task, const QString& msg);
    void subTaskDetails(Task::Ptr task, const QString& msg);
    void subTaskProgress(Task::Ptr task, qint64 current, qint64 total);

protected:
    using TaskSet = QHash<Task*, Task::Ptr>;

    void startSubTask(Task::Ptr task);

    /// How many of the running subtasks count against the width.
    virtual int countUsedSlots() const;
    void scheduleNextSubTask();
    /// Ends the composite: as failed if any subtask has failed.
    void endWithResults();

    /// Updates progress and status; called whenever the number of queued, running or ended subtasks changes.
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

    QObject m_listener{this}; ///< context of this class's connections, to disconnect only these from a subtask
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
    int countUsedSlots() const override { return int(m_running.size()); }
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
    int countUsedSlots() const override { return int(m_running.size()); }
    void updateState() override;
};
