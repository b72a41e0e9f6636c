// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/ParseTask.h"

QThreadPool* ParseTask::threads()
{
    static QThreadPool threads;
    return &threads;
}
