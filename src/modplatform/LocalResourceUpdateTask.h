// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/Packwiz.h"
#include "tasks/Task.h"

#include <QDir>

/// Writes the metadata file of an installed file, with its project and version, and replaces older metadata of that
/// file. Runs synchronously: the task has ended when `start` returns.
class LocalResourceUpdateTask : public Task
{
    Q_OBJECT

public:
    LocalResourceUpdateTask(const QDir& indexFolder, const ModPlatform::IndexedPack& project,
                            const ModPlatform::IndexedVersion& version);

    /// The written metadata. Valid after the task has succeeded.
    const Packwiz::V1::Mod& record() const { return m_record; }

protected:
    void executeTask() override;

private:
    const QDir m_indexFolder;
    ModPlatform::IndexedPack m_project;
    const ModPlatform::IndexedVersion m_version;
    Packwiz::V1::Mod m_record;
};
