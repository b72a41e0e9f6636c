// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modpacks/AtlPackFiles.h"
#include "modpacks/ModpackTask.h"

class PackProfile;
namespace Meta {
class Version;
}
struct Library;
class NetJob;

namespace ATLauncher {

class UserInteractionSupport;

/// Installs one version of an ATLauncher pack.
class PackInstallTask : public ModpackTask
{
    Q_OBJECT

public:
    /// `support` has to outlive this task.
    PackInstallTask(UserInteractionSupport* support, QString packName, QString versionName, QWidget* parent = nullptr);
    ~PackInstallTask() override;

protected:
    std::unique_ptr<MinecraftInstance> createInstance() override;

private:
    using VersionPtr = std::shared_ptr<Meta::Version>;

    // The steps. Each tells whether the installation goes on, as `runPart` does.
    bool fetchVersion();
    bool installConfigs();
    bool downloadMods();
    bool extractMods();
    bool loadComponents();
    bool fetchLibraries();
    std::unique_ptr<MinecraftInstance> install();

    QUrl versionUrl(const QString& file) const;

    // For the mods.
    std::optional<QList<VersionMod>> chooseMods();
    bool isKnown(const VersionMod& mod);
    std::optional<QStringList> supplyMods(const QList<VersionMod>& mods);
    QString addDownload(NetJob& job, const VersionMod& mod);
    bool queue(const VersionMod& mod, const QString& localPath);

    // For the components, in `AtlPackComponents.cpp`.
    VersionPtr loadComponent(const QString& uid, const QString& version);
    QString getVersionForLoader(const QString& uid);
    bool createLibrariesComponent(PackProfile& components);
    bool createPackComponent(PackProfile& components);

    UserInteractionSupport* const m_support;
    const QString m_packName;
    const QString m_packSafeName; ///< under which the service has it
    const QString m_versionName;

    PackVersion m_packVersion;
    VersionPtr m_gameVersion;
    QMap<QString, VersionPtr> m_extraComponents; ///< by uid; these go before the loader that the version names
    QString m_loaderUid;
    QString m_loaderVersion;
    QList<std::shared_ptr<Library>> m_libraries; ///< of the pack itself

    QList<PackFile> m_files; ///< that are on the disk now, or will be
    QStringList m_jarMods;   ///< where they will be
};

} // namespace ATLauncher
