// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modpacks/FlameManifest.h"
#include "modpacks/PlatformPackTask.h"

#include <QSet>

#include <optional>

struct PackLoader;

/// Installs modpacks of CurseForge. Their archives have a manifest, and one folder of overrides.
class FlameCreationTask : public PlatformPackTask
{
    Q_OBJECT

public:
    explicit FlameCreationTask(const ExtractedPack& pack);

protected:
    bool readIndex() override;
    std::optional<QSet<QString>> keepUnchangedFiles(const QString& installedIndex) override;
    AddedComponents::Pack readPackComponents(const QString& recordsPath) const override;
    QStringList overrideListNames() const override { return {"overrides"}; }
    std::unique_ptr<MinecraftInstance> createInstance() override;

private:
    bool readManifest(const QString& path, Flame::Manifest& manifest);
    bool resolveFileNames(Flame::Manifest& installed);
    static QStringList possiblePaths(const Flame::ManifestFile& file);

    // These return false to end the installation.
    bool unpackOverrides();
    bool findLoader();
    bool getVersionForLoader();

    // FlameCreationTaskFiles.cpp: installing the files of the manifest. The return values have the same meaning.
    bool installManifestFiles();
    bool resolveFiles();
    bool chooseOptionalFiles();
    std::optional<QList<BlockedMod>> askForBlockedMods();
    bool downloadFiles();
    bool validateOtherResources();
    bool writeModMetadata();
    bool isEnabled(const Flame::ManifestFile& file) const;
    QString installPath(const Flame::ManifestFile& file) const; ///< below the game folder

    QString nameOfInstance() const;
    void setMemory(SettingsObject& settings);

    Flame::Manifest m_pack;
    const PackLoader* m_loader = nullptr; ///< null for a pack without one
    QString m_loaderVersion;
    QStringList m_selectedOptionalMods;
    QSet<int> m_foundMods; ///< ids of files that turned out to be mods
    bool m_hasDataPacks = false;
};
