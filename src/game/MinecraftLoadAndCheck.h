// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "game/MinecraftInstance.h"
#include "net/Mode.h"
#include "tasks/Task.h"

#include <QPointer>

/// Reads an instance's components anew, and ends when what they need of each other is settled. Before that, it waits
/// for a resolution that is going on and may still change components.
class MinecraftLoadAndCheck : public Task
{
    Q_OBJECT

public:
    MinecraftLoadAndCheck(MinecraftInstance* instance, Net::Mode mode) : m_instance(instance), m_mode(mode) {}

    bool canAbort() const override { return true; }

public slots:
    bool abort() override;

protected:
    void executeTask() override;

private:
    void follow(const Task::Ptr& resolution, void (MinecraftLoadAndCheck::*next)());
    void check();

    const QPointer<MinecraftInstance> m_instance; ///< may be deleted a moment before this task
    const Net::Mode m_mode;
    Task::Ptr m_resolution; ///< that this task has begun
};
