// SPDX-License-Identifier: GPL-3.0-or-later
#include "tasks/RunToEnd.h"

#include "tasks/Task.h"

#include <QEventLoop>

void runToEnd(Task& task)
{
    QEventLoop loop;
    QObject::connect(&task, &Task::finished, &loop, &QEventLoop::quit);
    task.start();
    if (task.isRunning()) // else nobody would end the loop
        loop.exec();
}
