// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QByteArray>
#include <QStringList>

#include <chrono>
#include <optional>

/// Processor, memory and graphics of this machine, for the launch log and the warnings about memory.
namespace HardwareInfo {

QString cpuInfo();
quint64 totalRamMiB();
quint64 availableRamMiB();

/// One line for each graphics adapter, or one that says why there is none. Waits for another program.
QStringList gpuInfo();

/// The adapters among the lines that lspci prints.
QStringList parseGpus(const QStringList& lines);

/// What a command prints; `status` is its exit code, or -1 when it did not start, crashed or ran into the limit.
QStringList readCommandLines(const QString& command, int& status,
                             std::chrono::milliseconds limit = std::chrono::seconds(10));

/// A value of /proc/meminfo or /proc/cpuinfo, by the name that stands before it.
std::optional<QByteArray> kernelValue(const QByteArray& name);

} // namespace HardwareInfo

/// How short memory is, in the levels that macOS knows: 1 normal, 2 warning, 4 critical.
/// Linux has no such levels; here they follow from the share of memory that is still available.
namespace MacOSHardwareInfo {

int memoryPressureLevel();
int memoryPressureLevel(quint64 availableRam, quint64 totalRam);
QString memoryPressureLevelName();
QString memoryPressureLevelName(int level);

} // namespace MacOSHardwareInfo
