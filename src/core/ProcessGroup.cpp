// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/ProcessGroup.h"

#include <csignal>

#include <sys/prctl.h>
#include <unistd.h>

ProcessGroup::ProcessGroup(QObject* parent) : QProcess(parent)
{
    setChildProcessModifier([] { ::setsid(); });
}

ProcessGroup::~ProcessGroup()
{
    if (state() != NotRunning)
        kill();
}

void ProcessGroup::endChildWithLauncher()
{
    setChildProcessModifier([] {
        ::setsid();
        ::prctl(PR_SET_PDEATHSIG, SIGTERM);
    });
}

void ProcessGroup::terminate()
{
    if (!send(SIGTERM))
        QProcess::terminate();
}

void ProcessGroup::kill()
{
    if (!send(SIGKILL))
        QProcess::kill();
}

/// Signals the whole group. Returns false also while the child has not created it yet.
bool ProcessGroup::send(int signal) const
{
    const auto group = pid_t(processId());
    return group > 0 && ::kill(-group, signal) == 0;
}
