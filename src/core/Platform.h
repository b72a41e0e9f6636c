// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QStringList>

/// Where the systems that the launcher runs on differ.
namespace Platform {

/// What Java takes on this system: any but that of macOS refuses to start with the options for its dock and threads.
QStringList gameJavaArguments(QStringList arguments);

} // namespace Platform
