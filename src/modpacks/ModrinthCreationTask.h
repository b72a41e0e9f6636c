// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modpacks/ModrinthIndex.h"
#include "modpacks/PlatformPackTask.h"

/// Installs a Modrinth pack, whose index has the URL and the digest of each file.
class ModrinthCreationTask : public PlatformPackTask
{
    Q_OBJECT

public:
    explicit ModrinthCreationTask(const ExtractedPack& pack);

protected:
    std::unique_ptr<MinecraftInstance> createInstance() override;

    bool readIndex() override;
    std::optional<QSet<QString>> keepUnchangedFiles(const QString& installedIndex) override;
    AddedComponents::Pack readPackComponents(const QString& recordsPath) const override;
    QStringList overrideListNames() const override;

private:
    QSet<QString> leaveOutUnchanged(const QList<ModrinthIndex::File>& installedFiles);

    // These return false when the installation is over. This task may be deleted then.
    bool chooseOptionalFiles(bool askPlayer);
    bool unpackOverrides();
    bool confirmNameChange();
    bool ensureMetadata();

    Task::Ptr createDownloads();
    QString loaderName() const;
    QStringList untrustedFiles() const;
    std::unique_ptr<MinecraftInstance> buildInstance();

    ModrinthIndex m_pack;    ///< in an update, without unchanged files
    bool m_isRepair = false; ///< an update in which no file has changed reinstalls all of them
    QString m_instanceName;
};
