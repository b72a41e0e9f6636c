// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modpacks/TechnicPackTask.h"
#include "modpacks/TechnicSolderPack.h"

#include <QUrl>

class QTemporaryDir;

namespace Technic {

/// Installs one build of a pack from a Solder server, which has an archive for each of its mods.
class SolderPackInstallTask : public PackTask
{
    Q_OBJECT

public:
    SolderPackInstallTask(QUrl solderUrl, QString pack, QString version, const QString& minecraftVersion);

protected:
    bool downloadAndExtract() override;

private:
    bool fetchModList();
    bool downloadMods(const QTemporaryDir& archives);
    bool extractMods(const QTemporaryDir& archives);

    const QUrl m_solderUrl;
    const QString m_pack;
    const QString m_version;
    QList<TechnicSolder::BuildMod> m_mods;
};

} // namespace Technic
