// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/Platform.h"

#include "core/SysInfo.h"

namespace Platform {

QStringList filterJavaArguments(QStringList arguments)
{
    if (SysInfo::currentSystem() == "osx")
        return arguments;
    // Dock options carry a value after the colon, so only their prefix is compared. The thread
    // option must match as a whole.
    arguments.removeIf(
        [](const QString& argument) { return argument.startsWith("-Xdock:") || argument == "-XstartOnFirstThread"; });
    return arguments;
}

} // namespace Platform
