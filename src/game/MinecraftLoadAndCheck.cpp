// SPDX-License-Identifier: GPL-3.0-or-later
#include "game/MinecraftLoadAndCheck.h"

#include "game/ComponentUpdateTask.h"
#include "game/MinecraftInstance.h"
#include "game/PackProfile.h"

void MinecraftLoadAndCheck::executeTask()
{
    m_abortRequested = false;
    PackProfile& components = *m_instance->getPackProfile();
    const PackProfile::LoadResult result = components.reload(m_mode);
    if (!result.success) {
        emitFailed(result.error);
        return;
    }

    // Without downloads the resolution is over before `reload` returns.
    m_followed = components.getCurrentTask();
    if (m_followed)
        follow(m_followed);
    else if (!components.lastFailure().isEmpty())
        emitFailed(components.lastFailure());
    else
        emitSucceeded();
}

void MinecraftLoadAndCheck::follow(const Task::Ptr& task)
{
    m_followed = task;
    // A window of the instance may read the list again, which replaces the resolution: the next turn of the event loop
    // tells whether there is another one to wait for.
    connect(task.get(), &Task::finished, this, &MinecraftLoadAndCheck::followedFinished, Qt::QueuedConnection);
    propagateFromOther(task.get());
}

void MinecraftLoadAndCheck::followedFinished()
{
    if (!isRunning())
        return;
    const Task::Ptr current = m_instance->getPackProfile()->getCurrentTask();
    if (current && current != m_followed && !m_abortRequested) {
        follow(current);
        return;
    }

    if (m_followed->wasSuccessful())
        emitSucceeded();
    else if (m_followed->wasAborted() || m_abortRequested)
        emitAborted();
    else
        emitFailed(m_followed->failReason());
}

bool MinecraftLoadAndCheck::abort()
{
    if (m_followed && m_followed->canAbort()) {
        m_abortRequested = true;
        return m_followed->abort();
    }
    if (canAbort() && isRunning())
        emitAborted();
    return canAbort();
}
