// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QStringList>

/// Where the systems that the launcher runs on differ.
namespace Platform {

/// Without the options that only Java on macOS knows: any other refuses to start with them.
QStringList gameJavaArguments(QStringList arguments);

} // namespace Platform
