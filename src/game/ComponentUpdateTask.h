// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "net/Mode.h"
#include "tasks/Task.h"

#include <QPointer>

class PackProfile;

/// Loads the version data of an instance's components, does what they have pending, and settles what they need of each
/// other: it adds and removes components, changes their versions, and tells each component its problems.
class ComponentUpdateTask : public Task
{
    Q_OBJECT

public:
    enum class Mode {
        CheckOnly, ///< adds and changes nothing
        Resolve
    };

    ComponentUpdateTask(Mode mode, Net::Mode netMode, PackProfile* profile);
    ~ComponentUpdateTask() override;

    Net::Mode netMode() const { return m_netMode; }
    bool canAbort() const override;

public slots:
    bool abort() override;

protected:
    void executeTask() override;

private:
    const Mode m_mode;
    const Net::Mode m_netMode;
    const QPointer<PackProfile> m_profile;
};
