// SPDX-License-Identifier: GPL-3.0-or-later
#include "game/MinecraftLoadAndCheck.h"

#include "game/ComponentUpdateTask.h"
#include "game/MinecraftInstance.h"
#include "game/PackProfile.h"

#include <algorithm>
#include <utility>

namespace {

/// Whether linked components have not followed a change of versions yet.
bool hasPendingUpdates(const PackProfile& components)
{
    const QList<ComponentPtr>& list = components.components();
    return std::any_of(list.begin(), list.end(),
                       [](const ComponentPtr& component) { return component->hasUpdateAction(); });
}

} // namespace

void MinecraftLoadAndCheck::executeTask()
{
    // `check` may switch `m_mode` to online. The wanted mode stays unchanged, so that each run
    // starts from it again.
    m_mode = m_wantedMode;
    load();
}

// Starts over after waiting for a resolution that was already running, because `reload` does not
// read the file while one is active.
void MinecraftLoadAndCheck::load()
{
    PackProfile& components = *m_instance->getPackProfile();
    if (m_mode == Net::Mode::Offline)
        components.abortOptionalRefresh();
    if (const Task::Ptr current = components.getCurrentTask()) {
        waitForResolution(current, &MinecraftLoadAndCheck::load);
        return;
    }
    const PackProfile::LoadResult result = components.reload(m_mode);
    // Null if the resolution has already ended inside `reload`; then there is nothing to wait for.
    m_resolution = components.getCurrentTask();
    if (!result.success)
        emitFailed(result.error);
    else if (m_resolution)
        waitForResolution(m_resolution, &MinecraftLoadAndCheck::check);
    else
        check();
}

/// Calls `next` from the event loop after the resolution, as another one may have replaced it by then.
void MinecraftLoadAndCheck::waitForResolution(const Task::Ptr& resolution, void (MinecraftLoadAndCheck::*next)())
{
    // The call is queued, so by the time it arrives this task may have ended or the instance may
    // be gone.
    const auto callNext = [this, next] {
        if (isRunning() && m_instance)
            (this->*next)();
    };
    connect(resolution.get(), &Task::finished, this, callNext, Qt::QueuedConnection);
    propagateFromOther(resolution.get());
}

void MinecraftLoadAndCheck::check()
{
    PackProfile& components = *m_instance->getPackProfile();
    components.saveNow(); // the player's pre-launch command may change the file
    const bool isResolved = components.lastFailure().isEmpty() && !hasPendingUpdates(components);
    if (components.getCurrentTask()) {
        load();
    } else if (m_mode == Net::Mode::Offline && m_fetchesMissing && !isResolved) {
        // Happens at most once in a run, as this branch requires offline mode. The second attempt
        // ends with a result instead of looping.
        m_mode = Net::Mode::Online;
        load();
    } else if (!components.lastFailure().isEmpty()) {
        emitFailed(components.lastFailure());
    } else if (!m_instance->launchProfile()) {
        emitFailed(tr("The components of this instance cannot be put together. The launcher's log says why."));
    } else {
        emitSucceeded();
    }
}

bool MinecraftLoadAndCheck::abort()
{
    // Taken out of the member first, so a nested call cannot abort it twice. A resolution that
    // someone else started is not stored here and continues.
    const Task::Ptr resolution = std::exchange(m_resolution, {});
    if (isRunning())
        emitAborted();
    if (resolution)
        resolution->abort();
    return true;
}
