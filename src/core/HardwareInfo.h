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

/// Returns one line for each graphics adapter, or a line with an error. Blocks while lspci runs.
QStringList gpuInfo();

/// Extracts the graphics adapters from the output of lspci.
QStringList parseGpus(const QStringList& lines);

/// Runs a command and returns its output. `status` is its exit code, or -1 if it did not start, crashed or timed out.
QStringList readCommandOutput(const QString& command, int& status,
                              std::chrono::milliseconds limit = std::chrono::seconds(10));

/// A value of /proc/meminfo or /proc/cpuinfo, by its name there.
std::optional<QByteArray> procInfoValue(const QByteArray& name);

} // namespace HardwareInfo

/// Memory pressure in the levels of macOS: 1 normal, 2 warning, 4 critical. Linux has no such levels, so they are
/// derived from the share of available memory.
namespace MacOSHardwareInfo {

int memoryPressureLevel();
int memoryPressureLevel(quint64 availableRam, quint64 totalRam);
QString memoryPressureLevelName();
QString memoryPressureLevelName(int level);

} // namespace MacOSHardwareInfo
