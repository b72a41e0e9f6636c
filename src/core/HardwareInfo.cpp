// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/HardwareInfo.h"

#include <QDebug>
#include <QFile>
#include <QProcess>
#include <QRegularExpression>

namespace {

/// /proc/meminfo counts in "kB", which are KiB.
std::optional<quint64> memoryKiB(const QByteArray& name)
{
    const auto value = HardwareInfo::procInfoValue(name);
    bool ok = false;
    // "16384 kB" becomes 16384. A missing value or one without a number leaves `ok` false.
    const quint64 amount = value ? value->split(' ').first().toULongLong(&ok) : 0;
    return ok ? std::optional(amount) : std::nullopt;
}

} // namespace

namespace HardwareInfo {

// Returns the first match, looking in meminfo before cpuinfo. As cpuinfo repeats its names for
// each processor, the value is that of the first one.
std::optional<QByteArray> procInfoValue(const QByteArray& name)
{
    for (const char* path : {"/proc/meminfo", "/proc/cpuinfo"}) {
        QFile file(path);
        if (!file.open(QIODevice::ReadOnly))
            continue;
        // These files have no size, so `atEnd` is true from the start.
        for (QByteArray line = file.readLine(); !line.isEmpty(); line = file.readLine()) {
            // Cuts at the first colon, so the value may contain more of them. Trimming removes the
            // tabs that pad the names in cpuinfo. Its blank lines between processors still hold a
            // line break, so they do not end the loop, and are skipped for having no colon.
            const qsizetype colon = line.indexOf(':');
            if (colon > 0 && line.left(colon).trimmed() == name)
                return line.mid(colon + 1).trimmed();
        }
    }
    return std::nullopt;
}

QString cpuInfo()
{
    const auto model = procInfoValue("model name");
    if (!model)
        qWarning() << "Could not get CPU model: /proc/cpuinfo";
    return QString::fromUtf8(model.value_or(QByteArray()));
}

quint64 totalRamMiB()
{
    const auto total = memoryKiB("MemTotal");
    if (!total)
        qWarning() << "Could not get total RAM: /proc/meminfo";
    // From KiB to MiB, rounded down: 16000000 becomes 15625. An unknown amount gives 0.
    return total.value_or(0) >> 10;
}

quint64 availableRamMiB()
{
    const auto available = memoryKiB("MemAvailable");
    if (!available)
        qWarning() << "Could not get available RAM: /proc/meminfo";
    return available.value_or(0) >> 10;
}

QStringList gpuInfo()
{
    int status = 0;
    const QStringList lines = readCommandOutput("lspci", status);
    // The message takes the place of the list. An empty list means that lspci worked but named no
    // graphics adapter.
    if (status != 0)
        return {"GPU discovery failed: could not read from lspci"};
    return parseGpus(lines);
}

QStringList parseGpus(const QStringList& lines)
{
    // For example "01:00.0 VGA compatible controller: Maker Name (rev a1)".
    static const QRegularExpression adapter("^\\S+ (?:VGA compatible|3D|Display) controller: (.*)$");
    QStringList gpus;
    for (const QString& line : lines) {
        const auto match = adapter.match(line);
        // The example above gives "GPU: Maker Name (rev a1)". Lines of other devices do not match
        // and are left out.
        if (match.hasMatch())
            gpus << "GPU: " + match.captured(1).trimmed();
    }
    return gpus;
}

QStringList readCommandOutput(const QString& command, int& status, std::chrono::milliseconds limit)
{
    // Stays -1 when the command does not start, does not end in time or crashes, so callers can
    // tell these from an exit code of 0.
    status = -1;
    QProcess process;
    process.startCommand(command, QIODevice::ReadOnly);
    if (!process.waitForStarted()) {
        qWarning().noquote() << "Could not execute command '" + command + "': " + process.errorString();
        return {};
    }
    process.waitForFinished(int(limit.count()));
    // Asks for the state, as `waitForFinished` also returns false for a process that has already
    // ended.
    if (process.state() != QProcess::NotRunning) {
        qWarning().noquote() << "Command '" + command + "' did not end in time";
        process.kill();
        // Waits for the killed process, as a QProcess must not be destroyed while it is running.
        process.waitForFinished();
        return {};
    }
    if (process.exitStatus() == QProcess::NormalExit)
        status = process.exitCode();
    if (status != 0)
        qWarning().noquote() << "Command '" + command + "' exited with code " + QString::number(status);
    // Output is returned even after a failure, so callers must check `status`.
    return QString::fromUtf8(process.readAllStandardOutput()).split('\n', Qt::SkipEmptyParts);
}

} // namespace HardwareInfo

namespace MacOSHardwareInfo {

int memoryPressureLevel()
{
    const auto available = memoryKiB("MemAvailable");
    const auto total = memoryKiB("MemTotal");
    if (!available || !total) {
        qWarning() << "Could not get memory pressure level: /proc/meminfo";
        // Unknown memory counts as the lowest level.
        return 1;
    }
    return memoryPressureLevel(*available, *total);
}

int memoryPressureLevel(quint64 availableRam, quint64 totalRam)
{
    // Level 4 is below 5 % and level 2 below 10 %; multiplying avoids the rounding of a division.
    // With a total of 16000, 799 gives 4, 800 gives 2 and 1600 gives 1. Both amounts need the same
    // unit.
    if (availableRam * 20 < totalRam)
        return 4;
    return availableRam * 10 < totalRam ? 2 : 1;
}

QString memoryPressureLevelName()
{
    return memoryPressureLevelName(memoryPressureLevel());
}

QString memoryPressureLevelName(int level)
{
    switch (level) {
    case 1:
        return "Green";
    case 2:
        return "Yellow";
    case 4:
        return "Red";
    // There is no level 3; it gives an empty name, like other unknown numbers.
    default:
        return {};
    }
}

} // namespace MacOSHardwareInfo
