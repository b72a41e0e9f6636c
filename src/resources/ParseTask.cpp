// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/ParseTask.h"

#include <QCoreApplication>

QThreadPool* ParseTask::threads()
{
    static QThreadPool threads;
    [[maybe_unused]] static const bool isWaitedFor = [] {
        qAddPostRoutine([] {
            threads.clear();
            threads.waitForDone(); // before the objects that they use are deleted
        });
        return true;
    }();
    return &threads;
}
