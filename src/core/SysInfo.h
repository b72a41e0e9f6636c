// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

/// The system and processor, in the words of the game's metadata and of the managed Java runtimes.
namespace SysInfo {

QString currentSystem();
QString useQTForArch();

/// The Java heap in MiB that players get unless they choose another.
int defaultMaxJvmMem();
int defaultMaxJvmMem(quint64 totalRamMiB);

/// Which managed Java runtimes run here; empty on a system that has none.
QString getSupportedJavaArchitecture();
QString getSupportedJavaArchitecture(const QString& system, const QString& architecture);

} // namespace SysInfo
