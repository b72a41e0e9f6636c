// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "tasks/Task.h"

/// A task that a test ends by hand, or that does `work` when it is started.
class ScriptedTask : public Task
{
public:
    // Without `work`, a started task keeps running until the test calls one of the emitters made
    // public below.
    explicit ScriptedTask(std::function<void(ScriptedTask&)> work = {}) : m_work(std::move(work))
    {
        setAbortable(true);
    }

    using Task::emitAborted;
    using Task::emitFailed;
    using Task::emitSucceeded;

    bool abort() override
    {
        ++m_aborts;
        // The handler replaces the default completely: it must end the task itself if the abort is
        // to succeed.
        return m_onAbort ? m_onAbort(*this) : Task::abort();
    }

    int m_runs = 0;
    int m_aborts = 0;
    std::function<bool(ScriptedTask&)> m_onAbort;

protected:
    void executeTask() override
    {
        // Counted before the work, which therefore sees 1 in its first run.
        ++m_runs;
        if (m_work)
            m_work(*this);
    }

private:
    std::function<void(ScriptedTask&)> m_work;
};

inline shared_qobject_ptr<ScriptedTask> succeedingTask()
{
    return makeShared<ScriptedTask>([](ScriptedTask& task) { task.emitSucceeded(); });
}

inline shared_qobject_ptr<ScriptedTask> failingTask(const QString& reason)
{
    // The reason is copied, as the task runs after this function has returned.
    return makeShared<ScriptedTask>([reason](ScriptedTask& task) { task.emitFailed(reason); });
}
