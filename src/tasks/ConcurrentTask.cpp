// SPDX-License-Identifier: GPL-3.0-or-later
#include "tasks/ConcurrentTask.h"

#include <algorithm>
#include <utility>

namespace {

// Runs queued subtasks, a limited number at a time, and reports them as one task. Queued calls of
// `executeNextSubTask` each start one subtask if a slot is free, and the end of a subtask
// schedules the next call. Subtasks move from the queue to the running set and then to the
// finished set, and failed ones into the failed set as well. When nothing is queued or running,
// the result is emitted. Of the two derived kinds, one ends at the first failure, the other at the
// first success.
constexpr int maxReasons = 10; // shown in one message box
constexpr int maxSyncing = 16; // each has an open file

} // namespace

// Needs at least one slot, as without one nothing would be scheduled and the task would not end.
ConcurrentTask::ConcurrentTask(const QString& name, int width) : m_width(std::max(width, 1))
{
    setObjectName(name);
}

void ConcurrentTask::executeTask()
{
    // Subtasks of an aborted run may still be ending, but do not belong to this run.
    for (const Task::Ptr& task : std::as_const(m_running)) {
        disconnect(task.get(), nullptr, &m_listener, nullptr);
        m_steps.remove(task->getUid());
    }
    m_running.clear();

    // Schedules one call per slot. With four slots and two subtasks, the last two calls find an
    // empty queue and do nothing. Without subtasks, the first call ends the task.
    for (int i = 0; i < m_width; ++i)
        scheduleNextSubTask();
}

int ConcurrentTask::countUsedSlots() const
{
    const auto syncingCount = std::count_if(m_running.begin(), m_running.end(),
                                            [](const Task::Ptr& task) { return task->isSyncingToDisk(); });
    // Subtasks that are syncing free their slots, up to the limit: of 20 running subtasks with 18
    // syncing, 20 - 16 = 4 slots are used.
    return int(m_running.size() - std::min<qsizetype>(syncingCount, maxSyncing));
}

void ConcurrentTask::scheduleNextSubTask()
{
    // Queued, so that the current handler returns first and many short subtasks do not nest their
    // calls.
    QMetaObject::invokeMethod(this, &ConcurrentTask::executeNextSubTask, Qt::QueuedConnection);
}

void ConcurrentTask::executeNextSubTask()
{
    // Also drops calls that were still queued when the task ended.
    if (!isRunning() || countUsedSlots() >= m_width)
        return;
    if (!m_queue.isEmpty()) {
        startSubTask(m_queue.dequeue());
        return;
    }
    // While others are running, an empty queue is not the end. The last subtask to finish
    // schedules the call that gets past this check.
    if (m_running.isEmpty())
        endWithResults();
}

void ConcurrentTask::endWithResults()
{
    if (m_failed.isEmpty()) {
        emitSucceeded();
        return;
    }
    QStringList reasons;
    for (const Task::Ptr& task : std::as_const(m_failed)) {
        if (const QString reason = task->failReason(); !reason.isEmpty())
            reasons.append(reason);
    }
    reasons.removeDuplicates(); // without a network, thousands of downloads fail with the same reason
    // Of 25 different reasons, the first 10 are shown, followed by "…".
    if (reasons.size() > maxReasons)
        reasons = reasons.first(maxReasons) + QStringList("…");
    if (m_failed.size() == 1)
        emitFailed(reasons.isEmpty() ? tr("Task failed") : reasons.first());
    else if (reasons.isEmpty())
        emitFailed(tr("Multiple subtasks failed"));
    else
        emitFailed(tr("Multiple subtasks failed\n%1").arg(reasons.join('\n')));
}

void ConcurrentTask::startSubTask(Task::Ptr task)
{
    // `m_listener` receives all these signals, so one `disconnect` removes them without touching
    // other connections to the subtask. The lambdas that capture `task` also keep it alive until
    // then.
    connect(task.get(), &Task::succeeded, &m_listener, [this, task] { subTaskSucceeded(task); });
    connect(task.get(), &Task::failed, &m_listener,
            [this, task](const QString& reason) { subTaskFailed(task, reason); });
    // A subtask that is aborted on its own counts as failed.
    connect(task.get(), &Task::aborted, &m_listener, [this, task] { subTaskFailed(task, "Aborted"); });
    // Syncing may have freed a slot, so another subtask can start before this one ends.
    connect(task.get(), &Task::diskSyncStarted, &m_listener, [this] { scheduleNextSubTask(); });
    connect(task.get(), &Task::status, &m_listener, [this, task](const QString& text) { subTaskStatus(task, text); });
    connect(task.get(), &Task::details, &m_listener, [this, task](const QString& text) { subTaskDetails(task, text); });
    connect(task.get(), &Task::stepProgress, &m_listener,
            [this](const TaskStepProgress& step) { emit stepProgress(step); });
    connect(task.get(), &Task::progress, &m_listener,
            [this, task](qint64 current, qint64 total) { subTaskProgress(task, current, total); });

    // Inserted before the subtask starts, so that the next scheduled call already counts its slot.
    m_running.insert(task.get(), task);
    const auto step = std::make_shared<TaskStepProgress>();
    step->uid = task->getUid();
    m_steps.insert(step->uid, step);
    updateState();
    if (const QString text = task->getStatus(); !text.isEmpty()) // a restarted task does not emit an unchanged status
        subTaskStatus(task, text);

    // The composite may have been aborted, or even restarted, before this call is executed.
    const auto startIfStillWanted = [this, task] {
        // `invokeMethod` starts the subtask in the thread it belongs to.
        if (isRunning() && m_running.contains(task.get()) && !task->isRunning()) // others may have started it
            QMetaObject::invokeMethod(task.get(), &Task::start);
    };
    QMetaObject::invokeMethod(this, startIfStillWanted, Qt::QueuedConnection);
}

// The reason is not used here, as `endWithResults` asks the failed subtasks for theirs.
void ConcurrentTask::subTaskFailed(Task::Ptr task, const QString&)
{
    subTaskFinished(std::move(task), TaskStepState::Failed);
}

void ConcurrentTask::subTaskFinished(Task::Ptr task, TaskStepState state)
{
    // A failed subtask is in both sets. `MultipleOptionsTask` compares their sizes to see whether
    // one has succeeded.
    m_finished.insert(task.get(), task);
    if (state == TaskStepState::Failed)
        m_failed.insert(task.get(), task);
    m_running.remove(task.get());
    disconnect(task.get(), nullptr, &m_listener, nullptr);

    TaskStepProgress step;
    step.uid = task->getUid();
    if (const auto record = m_steps.take(step.uid)) // `clear` may have removed it
        step = *record;
    step.state = state;
    emit stepProgress(step);

    updateState();
    scheduleNextSubTask();
}

// Changes the stored record instead of a new one, so each report also carries the values set
// earlier.
void ConcurrentTask::reportStep(const Task::Ptr& task, const std::function<void(TaskStepProgress&)>& change)
{
    const auto record = m_steps.value(task->getUid());
    if (!record) // removed by `clear`
        return;
    change(*record);
    record->state = TaskStepState::Running;
    emit stepProgress(*record);
}

void ConcurrentTask::subTaskStatus(Task::Ptr task, const QString& msg)
{
    reportStep(task, [&msg](TaskStepProgress& step) { step.status = msg; });
    if (totalSize() == 1)
        setStatus(msg);
}

void ConcurrentTask::subTaskDetails(Task::Ptr task, const QString& msg)
{
    reportStep(task, [&msg](TaskStepProgress& step) { step.details = msg; });
    if (totalSize() == 1)
        setDetails(msg);
}

void ConcurrentTask::subTaskProgress(Task::Ptr task, qint64 current, qint64 total)
{
    reportStep(task, [current, total](TaskStepProgress& step) {
        // `std::exchange` returns the former value: when `current` goes from 30 to 50,
        // `old_current` becomes 30.
        step.old_current = std::exchange(step.current, current);
        step.old_total = std::exchange(step.total, total);
    });
    // A single subtask also sets the progress and status of the composite, which `updateState` would overwrite.
    if (totalSize() == 1)
        setProgress(current, total);
    else
        updateState();
}

void ConcurrentTask::updateState()
{
    if (totalSize() > 1) {
        // Counts whole subtasks, regardless of how far the running ones are.
        setProgress(m_finished.size(), totalSize());
        setStatus(tr("Executing %1 task(s) (%2 out of %3 are done)")
                      .arg(QString::number(m_running.size()), QString::number(m_finished.size()),
                           QString::number(totalSize())));
    } else if (!m_queue.isEmpty()) {
        setStatus(tr("Waiting for a task to start..."));
    } else if (!m_running.isEmpty()) {
        setStatus(tr("Executing 1 task:"));
    } else if (!m_finished.isEmpty()) {
        setStatus(tr("Task finished."));
    } else {
        setStatus(tr("Please wait..."));
    }
}

bool ConcurrentTask::abort()
{
    // Emptied first, so that a subtask ending during the abort does not make room for another.
    m_queue.clear();
    if (m_running.isEmpty()) {
        if (isRunning()) {
            emitAborted();
        } else {
            // Listeners are also told when the task is aborted while it is not running.
            emit aborted();
            emit finished();
        }
        return true;
    }

    // Becomes false when one subtask refuses. `abort()` stands before the `&&` below, so the
    // remaining ones are still asked.
    bool allStopped = true;
    const TaskSet running = m_running; // copied, as a subtask may end inside its own abort()
    for (const Task::Ptr& task : running) {
        // How the subtask ends no longer decides how this task ends.
        disconnect(task.get(), &Task::aborted, &m_listener, nullptr);
        disconnect(task.get(), &Task::failed, &m_listener, nullptr);
        if (task->isRunning()) // otherwise its queued start is dropped
            allStopped = task->abort() && allStopped;
    }
    if (allStopped)
        emitAborted();
    else
        emitFailed(tr("Failed to abort all running tasks."));
    return allStopped;
}

// Does not touch the running subtasks. They keep their slots and are counted again when they end,
// but without their step records.
void ConcurrentTask::clear()
{
    m_finished.clear();
    m_failed.clear();
    m_queue.clear();
    m_steps.clear();
    m_progress = 0;
}

void SequentialTask::subTaskFailed(Task::Ptr task, const QString& msg)
{
    qWarning() << msg;
    // Records the failure before the task ends. The call that this schedules finds the task no
    // longer running, so the rest of the queue is not started.
    ConcurrentTask::subTaskFailed(std::move(task), msg);
    emitFailed(msg);
}

void SequentialTask::updateState()
{
    setProgress(m_finished.size(), totalSize());
    // With two finished and one running of five, this shows task 3 out of 5.
    setStatus(tr("Executing task %1 out of %2")
                  .arg(QString::number(m_running.size() + m_finished.size()), QString::number(totalSize())));
}

void MultipleOptionsTask::executeNextSubTask()
{
    if (!isRunning())
        return;
    // The sizes differ once a subtask has finished without failing: three finished and two failed
    // mean one success. The options still queued are then not tried.
    if (m_finished.size() != m_failed.size()) {
        emitSucceeded();
    } else if (!m_queue.isEmpty() || !m_running.isEmpty()) {
        // Only reached with something queued or running, so the base class does not decide the
        // result.
        ConcurrentTask::executeNextSubTask();
    } else {
        emitFailed(tr("All attempts have failed!"));
        qWarning() << "All attempts have failed!";
    }
}

void MultipleOptionsTask::updateState()
{
    setProgress(m_finished.size(), totalSize());
    setStatus(tr("Attempting task %1 out of %2")
                  .arg(QString::number(m_running.size() + m_finished.size()), QString::number(totalSize())));
}
