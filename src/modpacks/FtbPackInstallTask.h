// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modpacks/BlockedMod.h"
#include "modpacks/FtbRecords.h"
#include "modpacks/ModpackTask.h"

namespace FTB {

/// Installs one version of a modpack of the FTB service as a new instance. The service has an address for each file,
/// or says which one of CurseForge it is.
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
    bool supplyBlockedMods();
    bool downloadPack();
    std::unique_ptr<MinecraftInstance> buildInstance();

    QString gameFolder() const;

    const Modpack m_pack;
    const QString m_versionName;
    Version m_version;
    QList<BlockedMod> m_blockedMods;
};

} // namespace FTB
