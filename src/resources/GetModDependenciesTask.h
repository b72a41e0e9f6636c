// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/Packwiz.h"
#include "net/JsonRequest.h"
#include "resources/PackDependency.h"
#include "tasks/ConcurrentTask.h"

class ModFolderModel;
class ModTarget;

/// Finds the dependencies of the mods that are about to be installed, recursively, without those that are already
/// selected or installed. Looks up each one only on the platform of the mod that needs it. Dependencies that the
/// platform no longer has are skipped with a warning.
class GetModDependenciesTask : public SequentialTask
{
    Q_OBJECT

public:
    struct ExtraInfo
    {
        bool mayBeInstalled = false; ///< whether there is a file whose name differs only in digits
        QStringList requiredBy;      ///< names of the projects
    };

    GetModDependenciesTask(const ModTarget& instance, ModFolderModel* folder,
                           const QList<PackDependency::Ptr>& selected);

    // Valid after the task has succeeded.

    const QList<PackDependency::Ptr>& getDependencies() const { return m_found; }
    /// Details on the dependencies and the selected mods, by project id.
    QHash<QString, ExtraInfo> getExtraInfo() const;

private:
    using Dependency = ModPlatform::Dependency;
    using Provider = ModPlatform::ResourceProvider;

    class LookUp;

    bool fitsInstance(const PackDependency& chosen) const;
    bool isKnown(const Dependency& dependency, Provider provider) const;
    Dependency getOverride(const Dependency& dependency, Provider provider) const;

    /// Looks up the dependencies of a version. `level` is the remaining depth of the recursion.
    void lookUpDependencies(const ModPlatform::IndexedVersion& version, Provider provider, int level);
    void lookUp(const Dependency& dependency, Provider provider, int level);
    shared_qobject_ptr<LookUp> createProjectLookUp(const PackDependency::Ptr& found, int level);
    void handleUnavailable(const PackDependency::Ptr& missing, int level);
    Net::JsonRequest::Ptr getProjectInfo(const PackDependency::Ptr& found);
    void readProjectInfo(const PackDependency::Ptr& found, const QJsonDocument& answer);
    void processVersion(const PackDependency::Ptr& found, int level);
    void lookUpFabricVariant(const PackDependency& missing, int level);
    bool identifyProject(const PackDependency::Ptr& found, int level);
    bool isInstalledOrChosen(const PackDependency& found) const;
    bool needs(const PackDependency& pack, const PackDependency& other) const;
    QStringList requirersOf(const PackDependency& pack) const;

    const QList<PackDependency::Ptr> m_selected;
    QList<PackDependency::Ptr> m_found;   ///< including those that are still being looked up
    QList<PackDependency::Ptr> m_missing; ///< no longer available on their platform

    QString m_gameVersion;
    QList<ModPlatform::ModLoaderType> m_loaders; ///< the preferred one first
    QList<std::shared_ptr<const Packwiz::V1::Mod>> m_installedRecords;
    QSet<QString> m_installedNames; ///< from `normalizedName`
    QSet<QString> m_installedNamesWithoutDigits;
};
