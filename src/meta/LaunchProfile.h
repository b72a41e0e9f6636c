// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "meta/VersionFile.h"

/// The game as it is launched: the version files of all components, applied to an empty profile one after the other.
/// Later components replace single values, and append to lists. A profile is never changed afterwards, and never
/// changes a version file.
class LaunchProfile : public ProblemProvider
{
public:
    void applyMinecraftVersion(const QString& version);
    void applyMinecraftVersionType(const QString& type);
    void applyMinecraftAssets(const std::shared_ptr<MojangAssetIndexInfo>& assets);
    void applyMainClass(const QString& mainClass);
    void applyAppletClass(const QString& appletClass);
    void applyMinecraftArguments(const QString& arguments);
    void applyAddnJvmArguments(const QStringList& arguments);
    /// Tweakers that were applied before are moved to the end.
    void applyTweakers(const QStringList& tweakers);
    void applyTraits(const QSet<QString>& traits);
    void applyJarMods(const QList<LibraryPtr>& jarMods);
    void applyCompatibleJavaMajors(const QList<int>& majors);
    void applyCompatibleJavaName(const QString& name);
    void applyMainJar(const LibraryPtr& jar);
    /// Keeps only the highest version of an artifact, at the position of the first.
    void applyLibrary(const LibraryPtr& library, const RuntimeContext& context);
    void applyMavenFile(const LibraryPtr& file, const RuntimeContext& context);
    void applyAgent(const Agent& agent, const RuntimeContext& context);
    void applyProblemSeverity(ProblemSeverity severity);

    const QString& getMinecraftVersion() const { return m_minecraftVersion; }
    const QString& getMinecraftVersionType() const { return m_minecraftVersionType; }
    /// Never null: the default is the legacy assets.
    std::shared_ptr<MojangAssetIndexInfo> getMinecraftAssets() const;
    const QString& getMainClass() const { return m_mainClass; }
    const QString& getAppletClass() const { return m_appletClass; }
    const QString& getMinecraftArguments() const { return m_minecraftArguments; }
    const QStringList& getAddnJvmArguments() const { return m_addnJvmArguments; }
    const QStringList& getTweakers() const { return m_tweakers; }
    const QSet<QString>& getTraits() const { return m_traits; }
    bool hasTrait(const QString& trait) const { return m_traits.contains(trait); }
    const QList<LibraryPtr>& getJarMods() const { return m_jarMods; }
    const QList<LibraryPtr>& getLibraries() const { return m_libraries; }
    const QList<LibraryPtr>& getNativeLibraries() const { return m_nativeLibraries; }
    const QList<LibraryPtr>& getMavenFiles() const { return m_mavenFiles; }
    const QList<Agent>& getAgents() const { return m_agents; }
    /// May be null.
    const LibraryPtr& getMainJar() const { return m_mainJar; }
    const QList<int>& getCompatibleJavaMajors() const { return m_compatibleJavaMajors; }
    const QString& getCompatibleJavaName() const { return m_compatibleJavaName; }

    /// Always empty: the components have the problems, and the profile only their highest severity.
    QList<ProblemEntry> getProblems() const override { return {}; }
    ProblemSeverity getProblemSeverity() const override { return m_problemSeverity; }

    /// Fills the lists with the class path and the native libraries; both may be the same list. `moddedJarFolder`
    /// contains the game jar with the jar mods, if there are any.
    void getLibraryFiles(const RuntimeContext& context, QStringList& jarList, QStringList& nativeList,
                         const QString& localLibraryFolder, const QString& moddedJarFolder, bool useModdedJar) const;

private:
    QString m_minecraftVersion;
    QString m_minecraftVersionType;
    std::shared_ptr<MojangAssetIndexInfo> m_minecraftAssets;
    QString m_minecraftArguments;
    QStringList m_addnJvmArguments;
    QStringList m_tweakers;
    QString m_mainClass;
    QString m_appletClass;
    QList<LibraryPtr> m_libraries;
    QList<LibraryPtr> m_mavenFiles;
    QList<Agent> m_agents;
    LibraryPtr m_mainJar;
    QList<LibraryPtr> m_nativeLibraries;
    QSet<QString> m_traits;
    QList<LibraryPtr> m_jarMods;
    QList<int> m_compatibleJavaMajors;
    QString m_compatibleJavaName;
    ProblemSeverity m_problemSeverity = ProblemSeverity::None;
};
