// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "game/MinecraftInstance.h"
#include "net/Mode.h"
#include "tasks/Task.h"

#include <QPointer>

/// Reads an instance's components anew, and ends when what they need of each other is settled.
class MinecraftLoadAndCheck : public Task
{
    Q_OBJECT

public:
    MinecraftLoadAndCheck(MinecraftInstance* instance, Net::Mode mode) : m_instance(instance), m_mode(mode) {}

    bool canAbort() const override { return !m_followed || m_followed->canAbort(); }

public slots:
    bool abort() override;

protected:
    void executeTask() override;

private:
    void followOrEnd();

    const QPointer<MinecraftInstance> m_instance; ///< a launch goes with it, but this task a moment later
    const Net::Mode m_mode;
    Task::Ptr m_followed; ///< the resolution of the component list
    bool m_abortRequested = false;
};
