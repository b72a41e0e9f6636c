// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/PlatformRecords.h"
#include "tasks/Task.h"

#include <QDir>

/// Notes in the index folder of a resource folder which version of which project a file is. Replaces the record that
/// the project has there, under whatever name. All is done when `start` returns.
class LocalResourceUpdateTask : public Task
{
    Q_OBJECT

public:
    LocalResourceUpdateTask(const QDir& indexFolder, const ModPlatform::IndexedPack& project,
                            const ModPlatform::IndexedVersion& version);

protected:
    void executeTask() override;

private:
    const QDir m_indexFolder;
    ModPlatform::IndexedPack m_project;
    const ModPlatform::IndexedVersion m_version;
};
