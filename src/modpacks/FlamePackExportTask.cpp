// SPDX-License-Identifier: GPL-3.0-or-later
#include "modpacks/FlamePackExportTask.h"

FlamePackExportTask::FlamePackExportTask(FlamePackExportOptions&& options) : m_options(std::move(options)) {}

void FlamePackExportTask::executeTask()
{
    emitFailed("Not there yet");
}
