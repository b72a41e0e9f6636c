// SPDX-License-Identifier: GPL-3.0-or-later
#include "tasks/Silence.h"

#include "tasks/Task.h"

#include <QTimer>

void limitSilence(Task& task, std::chrono::milliseconds limit, QObject* context, const std::function<void()>& giveUp)
{
    auto* patience = new QTimer(&task);
    patience->setInterval(limit);
    QObject::connect(patience, &QTimer::timeout, context, giveUp);
    QObject::connect(&task, &Task::stepProgress, patience, qOverload<>(&QTimer::start));
    QObject::connect(&task, &Task::finished, patience, &QTimer::stop);
    patience->start();
}
