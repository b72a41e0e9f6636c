// SPDX-License-Identifier: GPL-3.0-or-later
#include "game/GameUpdateTask.h"

bool GameUpdateTask::abort()
{
    if (m_job)
        return m_job->abort();
    qWarning() << "Prematurely aborted" << metaObject()->className();
    return true;
}

void GameUpdateTask::startJob(const NetJob::Ptr& job)
{
    m_job = job;
    connect(job.get(), &Task::aborted, this, &GameUpdateTask::emitAborted);
    connect(job.get(), &Task::progress, this, &GameUpdateTask::setProgress);
    connect(job.get(), &Task::stepProgress, this, &GameUpdateTask::propagateStepProgress);
    job->start();
}
