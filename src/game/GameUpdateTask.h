// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "net/Mode.h"
#include "net/NetJob.h"

class MinecraftInstance;

/// Base class for tasks that update an instance's game files, with one download job after another.
class GameUpdateTask : public Task
{
    Q_OBJECT

public:
    /// In offline mode, existing files are used without checking for newer ones.
    explicit GameUpdateTask(MinecraftInstance* instance, Net::Mode mode = Net::Mode::Online);

    bool canAbort() const override { return true; }

public slots:
    bool abort() override;

protected:
    /// Starts a job in place of the previous one. Forwards its progress and its abort; the caller handles success and
    /// failure.
    void startJob(const NetJob::Ptr& job);

    MinecraftInstance* const m_instance;
    const Net::Mode m_mode;
    NetJob::Ptr m_job;
};
