// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/SysInfo.h"

#include "core/HardwareInfo.h"

#include <QSysInfo>

namespace SysInfo {

// Names the platform and derives defaults from it. The overloads without parameters pass this
// machine's values to those with parameters, which depend on nothing else.
QString currentSystem()
{
    return "linux";
}

QString useQTForArch()
{
    return QSysInfo::currentCpuArchitecture();
}

int defaultMaxJvmMem()
{
    return defaultMaxJvmMem(HardwareInfo::totalRamMiB());
}

int defaultMaxJvmMem(quint64 totalRamMiB)
{
    // Both branches meet at 6144 MiB, as 6144 / 1.5 is 4096. A machine with 3072 MiB gets 2048.
    return totalRamMiB >= 6144 ? 4096 : int(totalRamMiB / 1.5);
}

QString getSupportedJavaArchitecture()
{
    return getSupportedJavaArchitecture(currentSystem(), useQTForArch());
}

QString getSupportedJavaArchitecture(const QString& system, const QString& architecture)
{
    if (system == "osx") {
        // The order matters: "arm64" also contains "64", and "x86_64" contains both "64" and "86".
        if (architecture == "arm64")
            return "mac-os-arm64";
        if (architecture.contains("64"))
            return "mac-os-x64";
        if (architecture.contains("86"))
            return "mac-os-x86";
        return "mac-os-" + architecture;
    }
    if (system != "windows" && system != "linux")
        return {};
    if (architecture == "x86_64")
        return system + "-x64";
    if (architecture == "i386")
        return system + "-x86";
    return system + '-' + architecture;
}

} // namespace SysInfo
