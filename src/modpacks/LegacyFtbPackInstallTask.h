// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modpacks/LegacyFtbModpack.h"
#include "modpacks/ModpackTask.h"

class QNetworkAccessManager;

namespace LegacyFTB {

/// Installs one version of a legacy FTB pack as a new instance. A version is one archive, which contains the game
/// folder, and files to put into the game's own jar.
class PackInstallTask : public ModpackTask
{
    Q_OBJECT

public:
    PackInstallTask(QNetworkAccessManager* network, const Modpack& pack, QString version);

protected:
    std::unique_ptr<MinecraftInstance> createInstance() override;

private:
    bool downloadPack();
    bool unzip();
    std::unique_ptr<MinecraftInstance> install();
    bool installForge(PackProfile& components);

    QString stagedPath(const QString& path) const;

    QNetworkAccessManager* const m_network;
    const Modpack m_pack;
    const QString m_version;
    QString m_archivePath;
};

} // namespace LegacyFTB
