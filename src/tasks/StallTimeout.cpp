// SPDX-License-Identifier: GPL-3.0-or-later
#include "tasks/StallTimeout.h"

#include "tasks/Task.h"

#include <QTimer>

void addStallTimeout(Task& task, std::chrono::milliseconds limit, QObject* context,
                     const std::function<void()>& onStalled)
{
    auto* timer = new QTimer(&task);
    timer->setInterval(limit);
    QObject::connect(timer, &QTimer::timeout, context, onStalled);
    QObject::connect(&task, &Task::stepProgress, timer, qOverload<>(&QTimer::start));
    QObject::connect(&task, &Task::finished, timer, &QTimer::stop);
    timer->start();
}
