// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/ModrinthCheckUpdate.h"

void ModrinthCheckUpdate::executeTask()
{
    emitSucceeded();
}
