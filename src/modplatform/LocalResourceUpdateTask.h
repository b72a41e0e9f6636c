// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/Packwiz.h"
#include "tasks/Task.h"

#include <QDir>

/// Notes in the index folder of a resource folder which version of which project a file is, in place of what was noted
/// of the file before. All is done when `start` returns.
class LocalResourceUpdateTask : public Task
{
    Q_OBJECT

public:
    LocalResourceUpdateTask(const QDir& indexFolder, const ModPlatform::IndexedPack& project,
                            const ModPlatform::IndexedVersion& version);

    /// Once it has succeeded.
    const Packwiz::V1::Mod& record() const { return m_record; }

protected:
    void executeTask() override;

private:
    const QDir m_indexFolder;
    ModPlatform::IndexedPack m_project;
    const ModPlatform::IndexedVersion m_version;
    Packwiz::V1::Mod m_record;
};
