// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "tasks/Task.h"

#include <QFutureWatcher>
#include <QMutex>
#include <QPromise>
#include <QScopedValueRollback>
#include <QThreadPool>
#include <QTimer>

#include <atomic>
#include <optional>
#include <tuple>
#include <type_traits>
#include <utility>

/// Returns true once the `WorkerTask` was aborted. Passed to the function that it runs; thread-safe.
using IsAborted = std::function<bool()>;

/// The `IsAborted` of the function that runs on this thread, for code that does not get it as a parameter.
inline thread_local const IsAborted* currentIsAborted = nullptr;

/// Whether this thread runs a function of a `WorkerTask` that was aborted.
inline bool isWorkAborted()
{
    return currentIsAborted && (*currentIsAborted)();
}

/// Reports progress, which the `WorkerTask` emits after a short delay. Passed to its function; thread-safe.
using ReportProgress = std::function<void(const QString& status, qint64 current, qint64 total)>;

/// Runs a function on the thread pool, and succeeds when that has returned. The function must own copies of all data it
/// uses, as the task can be deleted while it runs. All signals are emitted on the task's own thread.
///
/// An aborted task ends at once and drops the result; a function that has not started never runs. A function that
/// creates files takes an `IsAborted`, and removes the files when that returns true. The task then ends only after the
/// function, and succeeds if the function finished without noticing the abort.
template <typename Result>
class WorkerTask : public Task
{
public:
    /// `work` is called as `work()`, `work(isAborted)` or `work(isAborted, reportProgress)`, and must not throw. The
    /// pool must outlive the task.
    template <typename Function>
    explicit WorkerTask(Function work, QThreadPool* threads = QThreadPool::globalInstance(), bool debug = false)
        : Task(debug), m_threads(threads), m_waitsOnAbort(!std::is_invocable_v<Function>)
    {
        if constexpr (std::is_invocable_v<Function>)
            m_work = [work = std::move(work)](const IsAborted&, const ReportProgress&) { return work(); };
        else if constexpr (std::is_invocable_v<Function, const IsAborted&>)
            m_work = [work = std::move(work)](const IsAborted& isAborted, const auto&) { return work(isAborted); };
        else
            m_work = std::move(work);
    }

    ~WorkerTask() override { WorkerTask::stopSilently(); }

    void stopSilently() override
    {
        cancel();
        if (isRunning())
            m_state = State::AbortedByUser;
    }

    /// Only valid after the function has returned.
    Result& result() { return *m_run->result; }

    bool canAbort() const override { return true; }

    bool abort() override
    {
        if (!isRunning())
            return false;
        cancel();
        if (!m_waitsOnAbort || !m_isAtWork) // a slot of `started` may abort before the function starts
            emitAborted();
        return true;
    }

protected:
    /// Called when the function has returned. Ends the task.
    virtual void finishWork() { emitSucceeded(); }

    void executeTask() override
    {
        if (!isRunning()) // a slot of a subclass's signal may have aborted the task
            return;
        const auto run = std::make_shared<Run>();
        m_run = run;
        m_isAtWork = true;
        const auto promise = std::make_shared<QPromise<void>>();
        auto* watcher = new QFutureWatcher<void>(this);
        if (m_waitsOnAbort) { // functions without parameters cannot report progress
            auto* timer = new QTimer(watcher);
            const auto tick = [this, run, timer] { isRunning() ? showReports(*run) : timer->stop(); };
            connect(timer, &QTimer::timeout, this, tick);
            timer->start(20);
        }
        connect(watcher, &QFutureWatcherBase::finished, this, [this, run, watcher] {
            watcher->deleteLater();
            showReports(*run);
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
            if (!run->isAborted) {
                const IsAborted isAborted = [&run] { return run->isAborted && (run->hasNoticed = true); };
                const QScopedValueRollback current(currentIsAborted, &isAborted);
                run->result = work(isAborted, std::bind_front(&Run::report, run.get()));
            }
            promise->finish();
        });
    }

private:
    struct Run
    {
        std::atomic_bool isAborted = false;
        std::atomic_bool hasNoticed = false; ///< whether `IsAborted` has returned true
        std::optional<Result> result;

        /// Collected until the next timeout: waking the task's thread for each report would slow the work by a fifth.
        QList<std::tuple<QString, qint64, qint64>> reports;
        QMutex reportsMutex;

        void report(const QString& status, qint64 current, qint64 total)
        {
            const QMutexLocker lock(&reportsMutex);
            if (reports.size() > 1 && std::get<0>(reports.last()) == status)
                reports.removeLast(); // the new one would replace it at once
            reports.append({status, current, total});
        }
    };

    void showReports(Run& run)
    {
        QMutexLocker lock(&run.reportsMutex);
        const auto reports = std::exchange(run.reports, {});
        lock.unlock();
        for (const auto& [status, current, total] : reports) {
            if (!isRunning()) // a slot may have aborted or released the task
                return;
            setStatus(status);
            setProgress(current, total);
        }
    }

    void cancel()
    {
        if (m_run)
            m_run->isAborted = true;
    }

    QThreadPool* const m_threads;
    const bool m_waitsOnAbort;
    std::function<Result(const IsAborted&, const ReportProgress&)> m_work;
    std::shared_ptr<Run> m_run; ///< the latest one, shared with the function's thread
    bool m_isAtWork = false;
};

/// Runs a function that returns an error message, or an empty text on success.
class FallibleTask : public WorkerTask<QString>
{
public:
    using WorkerTask::WorkerTask;

protected:
    void finishWork() override { result().isEmpty() ? emitSucceeded() : emitFailed(result()); }
};
