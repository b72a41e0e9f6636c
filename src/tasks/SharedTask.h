// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "tasks/Task.h"

#include <functional>

/// Waits for work that others may need at the same time, such as the download of one file. The work is done once, for
/// all tasks that wait for it, and aborted when the last of them is aborted or deleted.
class SharedTask : public Task
{
    Q_OBJECT

public:
    /// Refers to the running work; shared by all tasks that wait for it.
    struct SharedWork
    {
        QWeakPointer<Task> task;
        int waiting = 0; ///< number of tasks; 0 while the work is being aborted
    };

    /// `make` creates the work if none is running. If it returns null, this task ends as aborted. `sharedWork` has to
    /// exist until this task has ended.
    SharedTask(SharedWork& sharedWork, std::function<Task::Ptr()> make);
    ~SharedTask() override;

    /// Returns true before the start, when the work is not known yet.
    bool hasMultipleSteps() const override { return !m_work || m_work->hasMultipleSteps(); }
    bool canAbort() const override { return true; }

public slots:
    bool abort() override;

protected:
    void executeTask() override;

private:
    void leave();

    SharedWork& m_sharedWork;
    const std::function<Task::Ptr()> m_make;
    QSharedPointer<Task> m_work;
};
