// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "net/Mode.h"
#include "net/NetJob.h"

class MinecraftInstance;

/// Brings some of an instance's game files up to date, with one download job after another.
class GameUpdateTask : public Task
{
    Q_OBJECT

public:
    /// Offline, what is there is used as it is.
    explicit GameUpdateTask(MinecraftInstance* instance, Net::Mode mode = Net::Mode::Online);

    bool canAbort() const override { return true; }

public slots:
    bool abort() override;

protected:
    /// Replaces the previous job. The task shows the new job's progress, and is aborted with it. The caller handles its
    /// success and failure.
    void startJob(const NetJob::Ptr& job);

    MinecraftInstance* const m_instance;
    const Net::Mode m_mode;
    NetJob::Ptr m_job;
};
