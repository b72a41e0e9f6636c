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
    /// `support` must outlive this task.
    PackInstallTask(UserInteractionSupport* support, QString packName, QString versionName, QWidget* parent = nullptr);
    ~PackInstallTask() override;

protected:
    std::unique_ptr<MinecraftInstance> createInstance() override;

private:
    using VersionPtr = std::shared_ptr<Meta::Version>;

    // The steps. They return false or null to end the installation.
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
    bool checkTypes(const VersionMod& mod);
    std::optional<QStringList> askForBlockedMods(const QList<VersionMod>& mods);
    QString addDownload(NetJob& job, const VersionMod& mod);
    bool queue(const VersionMod& mod, const QString& localPath);

    // For the components, in `AtlPackInstallTaskComponents.cpp`.
    VersionPtr loadComponent(const QString& uid, const QString& version);
    QString getVersionForLoader(const QString& uid);
    bool createLibrariesComponent(PackProfile& components);
    bool createPackComponent(PackProfile& components);

    UserInteractionSupport* const m_support;
    const QString m_packName;
    const QString m_packSafeName; ///< the name in the URLs of the service
    const QString m_versionName;

    PackVersion m_packVersion;
    VersionPtr m_gameVersion;
    QMap<QString, VersionPtr> m_extraComponents; ///< by uid; they replace the loader that the version names
    QString m_loaderUid;
    QString m_loaderVersion;
    QList<std::shared_ptr<Library>> m_libraries; ///< the pack's own

    QList<PackFile> m_files; ///< to install after the download
    QStringList m_jarMods;   ///< their paths after the installation
};

} // namespace ATLauncher
