// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modpacks/PackExportTask.h"

class MinecraftInstance;

/// Makes a modpack of Modrinth.
class ModrinthPackExportTask : public PackExportTask
{
    Q_OBJECT

public:
    /// With `optionalFiles`, players may do without the files that are disabled.
    ModrinthPackExportTask(const QString& name, const QString& version, const QString& summary, bool optionalFiles,
                           MinecraftInstance* instance, const QString& output, FileFilter filter);

protected:
    void executeTask() override;
};
