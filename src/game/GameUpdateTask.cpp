// SPDX-License-Identifier: GPL-3.0-or-later
#include "game/GameUpdateTask.h"

#include "game/MinecraftInstance.h"

// Runs the download jobs of its subclasses one at a time: startJob() stores a job, forwards its
// signals and starts it, abort() stops the one that runs, and the destruction of the instance cuts
// the job's signals off.
GameUpdateTask::GameUpdateTask(MinecraftInstance* instance, Net::Mode mode) : m_instance(instance), m_mode(mode)
{
    // The instance may be deleted a moment before this task.
    connect(instance, &QObject::destroyed, this, [this] {
        if (m_job)
            m_job->disconnect(this);
    });
}

bool GameUpdateTask::abort()
{
    // The job's own `aborted` signal then ends this task through emitAborted().
    if (m_job && m_job->isRunning())
        return m_job->abort();
    if (!isRunning())
        qWarning() << "Prematurely aborted" << metaObject()->className();
    return Task::abort();
}

void GameUpdateTask::startJob(const NetJob::Ptr& job)
{
    m_job = job;
    connect(job.get(), &Task::aborted, this, &GameUpdateTask::emitAborted);
    connect(job.get(), &Task::progress, this, &GameUpdateTask::setProgress);
    connect(job.get(), &Task::stepProgress, this, &GameUpdateTask::propagateStepProgress);
    job->start();
}
