// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "game/MinecraftInstance.h"
#include "net/Mode.h"
#include "tasks/Task.h"

#include <QPointer>

/// Reloads an instance's components, and ends when their dependencies are resolved. First waits for a running
/// resolution; in offline mode, only for one that changes components.
class MinecraftLoadAndCheck : public Task
{
    Q_OBJECT

public:
    /// With `fetchesMissing`, offline mode uses the metadata service if the local copies are not sufficient.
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
    void waitForResolution(const Task::Ptr& resolution, void (MinecraftLoadAndCheck::*next)());
    void check();

    const QPointer<MinecraftInstance> m_instance; ///< may be deleted a moment before this task
    const Net::Mode m_wantedMode;
    const bool m_fetchesMissing;
    Net::Mode m_mode = Net::Mode::Offline;
    Task::Ptr m_resolution; ///< the resolution that this task has started
};
