// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/Packwiz.h"
#include "net/JsonRequest.h"
#include "resources/PackDependency.h"
#include "tasks/ConcurrentTask.h"

class ModFolderModel;
class ModTarget;

/// Finds out what mods need that are about to be installed, and what that needs in turn. It leaves out what is chosen
/// or installed already. Each platform is asked only about its own mods. What it does not have any more is left out,
/// with a warning.
class GetModDependenciesTask : public SequentialTask
{
    Q_OBJECT

public:
    struct ExtraInfo
    {
        bool mayBeInstalled = false; ///< in another version, to judge by the names of the files
        QStringList requiredBy;      ///< names of the projects
    };

    GetModDependenciesTask(const ModTarget& instance, ModFolderModel* folder,
                           const QList<PackDependency::Ptr>& selected);

    // Once it has succeeded.

    const QList<PackDependency::Ptr>& getDependencies() const { return m_found; }
    /// About the dependencies and the chosen mods, by the ids of their projects as text.
    QHash<QString, ExtraInfo> getExtraInfo() const;

private:
    using Dependency = ModPlatform::Dependency;
    using Provider = ModPlatform::ResourceProvider;

    class LookUp;

    bool fitsInstance(const PackDependency& chosen) const;
    bool isKnown(const Dependency& dependency, Provider provider) const;
    Dependency getOverride(const Dependency& dependency, Provider provider) const;

    /// Looks for what the version needs. `level` is how many more may stand in one chain.
    void lookUpNeeds(const ModPlatform::IndexedVersion& version, Provider provider, int level);
    void lookUp(const Dependency& dependency, Provider provider, int level);
    shared_qobject_ptr<LookUp> createLookUp(const PackDependency::Ptr& found, int level);
    void takeMissing(const PackDependency::Ptr& missing, int level);
    Net::JsonRequest::Ptr getProjectInfo(const PackDependency::Ptr& found);
    void readProjectInfo(const PackDependency::Ptr& found, const QJsonDocument& answer);
    void readVersion(const PackDependency::Ptr& found, int level);
    void takeFabricInstead(const PackDependency& missing, int level);
    bool identifyProject(const PackDependency::Ptr& found, int level);
    bool isInstalled(const PackDependency& found) const;
    bool needs(const PackDependency& pack, const PackDependency& other) const;
    QStringList requirersOf(const PackDependency& pack) const;

    const QList<PackDependency::Ptr> m_selected;
    QList<PackDependency::Ptr> m_found;   ///< also those that are still looked up
    QList<PackDependency::Ptr> m_missing; ///< on their platform

    QString m_gameVersion;
    QList<ModPlatform::ModLoaderType> m_loaders; ///< the best one first
    QList<std::shared_ptr<const Packwiz::V1::Mod>> m_installedRecords;
    QSet<QString> m_installedNames; ///< of files, without what people change in them
    QSet<QString> m_installedNamesWithoutDigits;
};
