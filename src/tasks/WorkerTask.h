// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "tasks/Task.h"

#include <QFutureWatcher>
#include <QPromise>
#include <QThreadPool>

#include <atomic>
#include <optional>
#include <type_traits>

/// Lets a function of a `WorkerTask` ask whether it shall stop, from any thread.
using IsAborted = std::function<bool()>;

/// Runs a function on the thread pool, and succeeds when it has returned. The function owns copies of all it uses: the
/// task itself, its signals and its end stay on their own thread, and it can be let go of at any time.
///
/// An aborted task ends at once and drops the result; a function that has not begun never runs. One that leaves
/// something behind takes an `IsAborted`, and removes what it made when that says so: its task ends only when it has
/// returned, and succeeds when it was done before it asked.
template <typename Result>
class WorkerTask : public Task
{
public:
    /// `work` is called as `work()` or `work(isAborted)`, and must not throw. The pool has to outlive the task.
    template <typename Function>
    explicit WorkerTask(Function work, QThreadPool* threads = QThreadPool::globalInstance())
        : Task(false), m_threads(threads), m_isWaitedFor(std::is_invocable_v<Function, const IsAborted&>)
    {
        if constexpr (std::is_invocable_v<Function, const IsAborted&>)
            m_work = std::move(work);
        else
            m_work = [work = std::move(work)](const IsAborted&) { return work(); };
    }

    ~WorkerTask() override { letGo(); }

    /// When the last holder lets go: whoever waits hears nothing more.
    void deleteLater()
    {
        letGo();
        Task::deleteLater();
    }

    /// Of a task that has succeeded.
    Result& result() { return *m_run->result; }

    bool canAbort() const override { return true; }

    bool abort() override
    {
        if (!isRunning())
            return true;
        cancel();
        if (!m_isWaitedFor || !m_isAtWork) // a receiver of `started` may be the one who aborts
            emitAborted();
        return true;
    }

protected:
    /// The function has returned. Ends the task.
    virtual void finishWork() { emitSucceeded(); }

    void executeTask() override
    {
        const auto run = std::make_shared<Run>();
        m_run = run;
        m_isAtWork = true;
        const auto promise = std::make_shared<QPromise<void>>();
        auto* watcher = new QFutureWatcher<void>(this);
        connect(watcher, &QFutureWatcherBase::finished, this, [this, run, watcher] {
            watcher->deleteLater();
            if (run != m_run || !isRunning()) // aborted, and maybe started again
                return;
            m_isAtWork = false;
            if (run->result && !run->hasNoticed)
                finishWork();
            else
                emitAborted();
        });
        watcher->setFuture(promise->future());
        m_threads->start([run, promise, work = m_work] {
            promise->start();
            if (!run->isAborted)
                run->result = work([&run] { return run->isAborted && (run->hasNoticed = true); });
            promise->finish();
        });
    }

private:
    struct Run
    {
        std::atomic_bool isAborted = false;
        std::atomic_bool hasNoticed = false; ///< the function has
        std::optional<Result> result;
    };

    void cancel()
    {
        if (m_run)
            m_run->isAborted = true;
    }

    void letGo()
    {
        cancel();
        if (isRunning())
            m_state = State::AbortedByUser;
    }

    QThreadPool* const m_threads;
    const bool m_isWaitedFor;
    std::function<Result(const IsAborted&)> m_work;
    std::shared_ptr<Run> m_run; ///< the latest one, shared with the function's thread
    bool m_isAtWork = false;
};
