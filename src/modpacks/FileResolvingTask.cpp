// SPDX-License-Identifier: GPL-3.0-or-later
#include "modpacks/FileResolvingTask.h"

// Ends the task as failed at once, without sending a request.
void Flame::FileResolvingTask::executeTask()
{
    emitFailed();
}
