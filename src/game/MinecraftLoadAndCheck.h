// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "game/MinecraftInstance.h"
#include "net/Mode.h"
#include "tasks/Task.h"

#include <QPointer>

/// Reads an instance's components anew, and ends when what they need of each other is settled. Before that, it waits
/// for a resolution that is going on and may still change components. Offline, it waits for no other.
class MinecraftLoadAndCheck : public Task
{
    Q_OBJECT

public:
    /// With `fetchesMissing`, the metadata service is asked when the copies on the disk do not suffice offline.
    MinecraftLoadAndCheck(MinecraftInstance* instance, Net::Mode mode, bool fetchesMissing = false)
        : m_instance(instance), m_wantedMode(mode), m_fetchesMissing(fetchesMissing)
    {
    }

    bool canAbort() const override { return true; }

public slots:
    bool abort() override;

protected:
    void executeTask() override;

private:
    void load();
    void follow(const Task::Ptr& resolution, void (MinecraftLoadAndCheck::*next)());
    void check();

    const QPointer<MinecraftInstance> m_instance; ///< may be deleted a moment before this task
    const Net::Mode m_wantedMode;
    const bool m_fetchesMissing;
    Net::Mode m_mode = Net::Mode::Offline;
    Task::Ptr m_resolution; ///< that this task has begun
};
