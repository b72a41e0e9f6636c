// SPDX-License-Identifier: GPL-3.0-or-later
#include "accounts/AuthSession.h"
#include "game/MinecraftInstance.h"
#include "game/MinecraftLoadAndCheck.h"
#include "launch/LaunchTask.h"

// Steps join the launch as they are built.

QList<shared_qobject_ptr<Task>> MinecraftInstance::createUpdateTask()
{
    return {};
}

LaunchTask* MinecraftInstance::createLaunchTask(std::shared_ptr<AuthSession> session, std::shared_ptr<MinecraftTarget>)
{
    updateRuntimeContext();
    auto launch = LaunchTask::create(this);
    LaunchTask* const task = launch.get();
    const bool isOffline = session->launchMode == LaunchMode::Offline;
    task->appendStep(makeShared<TaskStepWrapper>(
        task, makeShared<MinecraftLoadAndCheck>(this, isOffline ? Net::Mode::Offline : Net::Mode::Online)));
    setLaunchTask(std::move(launch));
    return task;
}
