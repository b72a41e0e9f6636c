// SPDX-License-Identifier: GPL-3.0-or-later
#include "tasks/SharedTask.h"

#include <utility>

SharedTask::SharedTask(SharedWork& sharedWork, std::function<Task::Ptr()> make)
    : Task(false), m_sharedWork(sharedWork), m_make(std::move(make))
{
}

SharedTask::~SharedTask()
{
    if (isRunning())
        leave();
}

void SharedTask::executeTask()
{
    leave(); // the work of an earlier run
    auto work = m_sharedWork.task.toStrongRef();
    const bool isUnderWay = work && work->isRunning();
    if (isUnderWay && m_sharedWork.waiting == 0) {
        const auto begin = [this] {
            if (isRunning() && !m_work)
                executeTask();
        };
        connect(work.get(), &Task::finished, this, begin, Qt::QueuedConnection);
        return;
    }
    if (!isUnderWay) {
        work = m_make();
        if (!work) {
            emitAborted();
            return;
        }
        m_sharedWork = {work, 0};
    }
    ++m_sharedWork.waiting;
    m_work = work;
    connect(work.get(), &Task::succeeded, this, &SharedTask::emitSucceeded);
    connect(work.get(), &Task::failed, this, &SharedTask::emitFailed);
    connect(work.get(), &Task::aborted, this, &SharedTask::emitAborted);
    propagateFromOther(work.get());
    if (!isUnderWay && m_work == work) // a slot may have aborted this task
        work->start();
}

bool SharedTask::abort()
{
    if (isRunning()) {
        leave();
        emitAborted();
    }
    return true;
}

void SharedTask::leave()
{
    const auto work = std::exchange(m_work, {});
    if (!work) // this task does not wait for any work
        return;
    work->disconnect(this);
    if (!work->isRunning() || m_sharedWork.task != work || --m_sharedWork.waiting > 0)
        return;
    // Aborting may take a moment. This connection keeps the work alive until it has ended.
    connect(work.get(), &Task::finished, work.get(), [work] {}, Qt::SingleShotConnection);
    work->abort();
}
