// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "resources/CheckUpdateTask.h"

/// Asks CurseForge for the files of each project, and chooses the newest one that fits.
class FlameCheckUpdate : public CheckUpdateTask
{
    Q_OBJECT

public:
    using CheckUpdateTask::CheckUpdateTask;

protected:
    void executeTask() override;
};
