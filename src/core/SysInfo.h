// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

/// The operating system and processor, named as in the game's metadata and for the managed Java runtimes.
namespace SysInfo {

QString currentSystem();
QString useQTForArch();

/// The default for the maximum size of the Java heap, in MiB.
int defaultMaxJvmMem();
int defaultMaxJvmMem(quint64 totalRamMiB);

/// The platform whose managed Java runtimes run here; empty when there are none.
QString getSupportedJavaArchitecture();
QString getSupportedJavaArchitecture(const QString& system, const QString& architecture);

} // namespace SysInfo
