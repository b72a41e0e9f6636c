// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modpacks/BlockedMod.h"
#include "modpacks/FtbRecords.h"
#include "modpacks/ModpackTask.h"

namespace Flame {
struct ManifestFile;
}

namespace FTB {

/// Installs one version of a modpack of the FTB service as a new instance. For each file, the service has a URL or the
/// ids at CurseForge.
class PackInstallTask : public ModpackTask
{
    Q_OBJECT

public:
    PackInstallTask(const Modpack& pack, QString versionName, QWidget* parent);

protected:
    std::unique_ptr<MinecraftInstance> createInstance() override;

private:
    bool fetchManifest();
    bool resolveMods();
    void addBlockedMod(const Flame::ManifestFile& found, const PackFile& file);
    bool askForBlockedMods();
    bool downloadPack();
    std::unique_ptr<MinecraftInstance> buildInstance();

    const Modpack m_pack;
    const QString m_versionName;
    Version m_version;
    QList<BlockedMod> m_blockedMods;
};

} // namespace FTB
