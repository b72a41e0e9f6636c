// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QStringList>

/// Differences between the operating systems.
namespace Platform {

/// Removes the dock and thread options of macOS on other systems, where Java refuses to start with them.
QStringList filterJavaArguments(QStringList arguments);

} // namespace Platform
