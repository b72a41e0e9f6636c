// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modpacks/PackExportTask.h"

class MinecraftInstance;

struct FlamePackExportOptions
{
    QString name;
    QString version;
    QString author;
    bool optionalFiles = false; ///< whether players may do without the files that are disabled
    MinecraftInstance* instance = nullptr;
    QString output; ///< the archive
    PackExportTask::FileFilter filter = {};
    int recommendedRam = 0; ///< in MiB; none below 1
};

/// Makes a modpack of CurseForge.
class FlamePackExportTask : public PackExportTask
{
    Q_OBJECT

public:
    explicit FlamePackExportTask(FlamePackExportOptions&& options);

protected:
    void executeTask() override;

private:
    const FlamePackExportOptions m_options;
};
