// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/Platform.h"

namespace Platform {

QStringList gameJavaArguments(QStringList arguments)
{
    arguments.removeIf(
        [](const QString& argument) { return argument.startsWith("-Xdock:") || argument == "-XstartOnFirstThread"; });
    return arguments;
}

} // namespace Platform
