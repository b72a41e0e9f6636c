// SPDX-License-Identifier: GPL-3.0-or-later
#include "tasks/RunToEnd.h"

#include "tasks/Task.h"

#include <QEventLoop>
#include <QTimer>

void runToEnd(Task& task)
{
    QEventLoop loop;
    QObject::connect(&task, &Task::finished, &loop, &QEventLoop::quit);
    task.start();
    if (task.isRunning()) // otherwise nobody would end the loop
        loop.exec();
}

void startAndWaitAtMost(std::chrono::milliseconds time, Task& task)
{
    QEventLoop loop;
    QObject::connect(&task, &Task::finished, &loop, &QEventLoop::quit);
    QTimer::singleShot(time, &loop, &QEventLoop::quit);
    task.start();
    if (task.isRunning())
        loop.exec(QEventLoop::ExcludeUserInputEvents);
}
