// SPDX-License-Identifier: GPL-3.0-or-later
#include "game/MinecraftLoadAndCheck.h"

#include "game/ComponentUpdateTask.h"
#include "game/MinecraftInstance.h"
#include "game/PackProfile.h"

void MinecraftLoadAndCheck::executeTask()
{
    m_followed.reset();
    m_abortRequested = false;
    const QPointer<Task> alive(this);
    const PackProfile::LoadResult result = m_instance->getPackProfile()->reload(m_mode);
    if (!alive || !isRunning()) // it handles events, and somebody gave up
        return;
    if (!result.success)
        emitFailed(result.error);
    else
        followOrEnd();
}

void MinecraftLoadAndCheck::followOrEnd()
{
    if (!isRunning() || !m_instance)
        return;
    const PackProfile& components = *m_instance->getPackProfile();
    if (m_abortRequested) {
        emitAborted();
    } else if (const Task::Ptr current = components.getCurrentTask()) {
        m_followed = current;
        // A window of the instance may read the list again, which puts another resolution in the place of this one:
        // the next turn of the event loop tells.
        connect(current.get(), &Task::finished, this, &MinecraftLoadAndCheck::followOrEnd, Qt::QueuedConnection);
        propagateFromOther(current.get());
    } else if (components.lastFailure().isEmpty()) {
        if (m_instance->launchProfile())
            emitSucceeded();
        else
            emitFailed(tr("The components of this instance cannot be put together. The launcher's log says why."));
    } else if (m_followed && m_followed->failReason() != components.lastFailure()) {
        executeTask(); // the other one has failed already: without the network, perhaps, which this one may use
    } else {
        emitFailed(components.lastFailure());
    }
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
