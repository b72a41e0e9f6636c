// SPDX-License-Identifier: GPL-3.0-or-later
#include "modpacks/ModrinthPackExportTask.h"

ModrinthPackExportTask::ModrinthPackExportTask(const QString&, const QString&, const QString&, bool, MinecraftInstance*,
                                               const QString&, FileFilter)
{
}

void ModrinthPackExportTask::executeTask()
{
    emitFailed("Not there yet");
}
