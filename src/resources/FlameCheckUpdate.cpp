// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/FlameCheckUpdate.h"

void FlameCheckUpdate::executeTask()
{
    emitSucceeded();
}
