// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "resources/CheckUpdateTask.h"

/// Asks Modrinth for the newest versions by the hashes of all files at once, for one loader after the other.
class ModrinthCheckUpdate : public CheckUpdateTask
{
    Q_OBJECT

public:
    using CheckUpdateTask::CheckUpdateTask;

protected:
    void executeTask() override;
};
