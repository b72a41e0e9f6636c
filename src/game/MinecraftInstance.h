// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "formats/ArchiveOperations.h"
#include "instances/BaseInstance.h"
#include "instances/ModTarget.h"

#include <QDir>

class JavaVersion;
class LaunchProfile;
class PackProfile;

/// An instance of the game: its components, its folders, and all that a launch needs to know of it.
///
/// What reads the launch profile may be called once the components are loaded, as the steps of a launch are that follow
/// `MinecraftLoadAndCheck`. To make an instance reads nothing from the disk.
class MinecraftInstance : public BaseInstance, public ModTarget
{
    Q_OBJECT

public:
    MinecraftInstance(SettingsObject* globalSettings, std::unique_ptr<SettingsObject> settings, const QString& rootDir);
    ~MinecraftInstance() override;

    PackProfile* getPackProfile() const;
    /// What the components add up to. Null when they cannot be applied; then `MinecraftLoadAndCheck` ends the launch.
    std::shared_ptr<const LaunchProfile> launchProfile() const;

    // MinecraftInstance.cpp: settings and folders
    void saveNow() override;
    void loadSpecificSettings() override;
    void updateRuntimeContext() override;
    QString typeName() const override { return "Minecraft"; }
    QSet<QString> traits() const override;
    std::optional<QString> gameVersion() const override;
    bool canEdit() const override { return true; }
    bool canExport() const override { return true; }
    void populateLaunchMenu(QMenu* menu) override;
    JavaVersion getJavaVersion();

    QString gameRoot() const override;
    QString binRoot() const;
    QString getNativePath() const;
    QString getLocalLibraryPath() const;
    QString jarModsDir() const;
    QString modsRoot() const override;
    QString modsCacheLocation() const;
    QString coreModsDir() const;
    QString nilModsDir() const;
    QString dataPacksDir();
    QString resourcePacksDir() const;
    QString texturePacksDir() const;
    QString shaderPacksDir() const;
    QString instanceConfigFolder() const override;
    QString libDir() const;
    QString worldDir() const;
    QString resourcesDir() const;
    // Shared by all instances.
    QDir librariesPath() const;
    QDir versionsPath() const;

    // JavaCommand.cpp: what the Java process gets
    QStringList getClassPath();
    QStringList getNativeJars();
    QString getMainClass() const;
    QList<BWRZip::JarMod> getJarMods() const;
    QStringList extraArguments() override;
    QStringList javaArguments();
    QString getLauncher(); ///< "standard", or "legacy" for the oldest versions
    bool shouldApplyOnlineFixes();
    QMap<QString, QString> makeProfileVarMapping(const LaunchProfile& profile) const;
    QMap<QString, QString> getVariables() override;
    QProcessEnvironment createEnvironment() override;
    QProcessEnvironment createLaunchEnvironment() override { return createEnvironment(); }

    // LaunchScript.cpp: what the game gets
    QStringList processMinecraftArgs(const AuthSession* session, const MinecraftTarget* targetToJoin) const;
    /// Empty when there is no launch profile.
    QString createLaunchScript(const AuthSession* session, const MinecraftTarget* targetToJoin);

    // InstanceDescription.cpp: what players read
    QStringList verboseDescription(std::shared_ptr<AuthSession> session,
                                   std::shared_ptr<MinecraftTarget> targetToJoin) override;
    static QMap<QString, QString> createCensorFilterFromSession(const AuthSession* session);
    QStringList getLogFileSearchPaths() override;
    /// Reads the components file, so ask it of the selected instance only.
    QString getStatusbarDescription() override;

    // GameLaunch.cpp: the steps of a launch
    QList<shared_qobject_ptr<Task>> createUpdateTask() override;
    LaunchTask* createLaunchTask(std::shared_ptr<AuthSession> session,
                                 std::shared_ptr<MinecraftTarget> targetToJoin) override;

private:
    void registerGameOverrides();
    void addProfilers(QMenu* menu);

    mutable std::unique_ptr<PackProfile> m_components; ///< made when first asked for, as the start makes all instances
};

/// Fills in what stands as `${name}`. A name that is not in the map leaves nothing.
QString expandProfileTokens(const QString& text, const QMap<QString, QString>& variables);
