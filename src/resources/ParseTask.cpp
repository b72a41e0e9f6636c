// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/ParseTask.h"

#include <QCoreApplication>

QThreadPool* ParseTask::threads()
{
    static QThreadPool threads;
    [[maybe_unused]] static const bool isWaitedFor = [] {
        qAddPostRoutine([] {
            threads.clear();
            threads.waitForDone(); // while all that they use is still there
        });
        return true;
    }();
    return &threads;
}
