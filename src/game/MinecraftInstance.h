// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "formats/ArchiveOperations.h"
#include "instances/BaseInstance.h"
#include "instances/ModTarget.h"

#include <QDir>

class JavaVersion;
class LaunchProfile;
class DataPackFolderModel;
class ModFolderModel;
class PackProfile;
class ResourceFolderModel;
class ResourcePackFolderModel;
class ShaderPackFolderModel;
class TexturePackFolderModel;
class WorldList;

/// An instance of the game: its components and folders, and all data for its launch.
///
/// Functions that use the launch profile need loaded components. A launch loads them in `MinecraftLoadAndCheck`. The
/// constructor reads nothing from the disk.
class MinecraftInstance : public BaseInstance, public ModTarget
{
    Q_OBJECT

public:
    MinecraftInstance(SettingsObject* globalSettings, std::unique_ptr<SettingsObject> settings, const QString& rootDir);
    ~MinecraftInstance() override;

    PackProfile* getPackProfile() const;
    /// The combination of all components. Null when that fails; `MinecraftLoadAndCheck` then ends the launch.
    std::shared_ptr<const LaunchProfile> launchProfile() const;

    // MinecraftInstance.cpp: settings and folders
    void saveNow() override;
    void reloadComponents() override;
    void loadSpecificSettings() override;
    void updateRuntimeContext() override;
    QString typeName() const override { return "Minecraft"; }
    QSet<QString> traits() const override;
    std::optional<QString> gameVersion() const override;
    QList<ModPlatform::ModLoaderType> modLoaders() const override;
    /// The loaders whose mods are offered: the player's choice, else all whose mods work in this instance.
    ModPlatform::ModLoaderTypes modDownloadLoaders();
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

    // MinecraftInstanceJavaCommand.cpp: the arguments and environment of the Java process
    QStringList getClassPath();
    QStringList getNativeJars();
    QString getMainClass() const;
    QList<BWRZip::JarMod> getJarMods() const;
    QStringList extraArguments() override;
    QStringList javaArguments();
    /// The absolute path of the `java` that the settings name; empty when there is none.
    QString getJavaProgram();
    QString getLauncher(); ///< "standard", or "legacy" for the oldest versions
    bool shouldApplyOnlineFixes();
    QMap<QString, QString> makeProfileVarMapping(const LaunchProfile& profile) const;
    QMap<QString, QString> getVariables() override;
    QProcessEnvironment createEnvironment() override;
    QProcessEnvironment createLaunchEnvironment() override { return createEnvironment(); }

    // MinecraftInstanceScript.cpp: the arguments of the game
    QStringList processMinecraftArgs(const AuthSession* session, const MinecraftTarget* targetToJoin) const;
    /// Empty when there is no launch profile.
    QString createLaunchScript(const AuthSession* session, const MinecraftTarget* targetToJoin);

    // MinecraftInstanceDescription.cpp: descriptions for the log and the status bar
    QStringList verboseDescription(std::shared_ptr<AuthSession> session,
                                   std::shared_ptr<MinecraftTarget> targetToJoin) override;
    static QMap<QString, QString> createCensorFilterFromSession(const AuthSession* session);
    QStringList getLogFileSearchPaths() override;
    /// Reads the components file, so only call this for the selected instance.
    QString getStatusbarDescription() override;

    // MinecraftInstanceResources.cpp: mods, packs and worlds. Each list is created on the first call, and kept.
    ModFolderModel* loaderModList();
    ModFolderModel* coreModList();
    ModFolderModel* nilModList();
    ResourcePackFolderModel* resourcePackList();
    TexturePackFolderModel* texturePackList();
    ShaderPackFolderModel* shaderPackList();
    /// Null unless all worlds of the instance share data packs. Deleted later when these settings change.
    DataPackFolderModel* dataPackList();
    WorldList* worldList();
    /// All lists above except `worldList`. `dataPackList` may be null.
    QList<ResourceFolderModel*> resourceLists();

    // MinecraftInstanceLaunch.cpp: the steps of a launch
    QList<shared_qobject_ptr<Task>> createUpdateTask() override;
    LaunchTask* createLaunchTask(std::shared_ptr<AuthSession> session,
                                 std::shared_ptr<MinecraftTarget> targetToJoin) override;

private:
    void registerGameOverrides();
    void addProfilerChoices(QMenu* menu);
    template <typename List>
    List* getOrCreateList(std::unique_ptr<List>& list, const QString& folder, bool createFolder = true);
    void forgetDataPackList();

    mutable std::unique_ptr<PackProfile> m_components; ///< created on demand, as the start creates all instances
    std::unique_ptr<ModFolderModel> m_loaderMods;
    std::unique_ptr<ModFolderModel> m_coreMods;
    std::unique_ptr<ModFolderModel> m_nilMods;
    std::unique_ptr<ResourcePackFolderModel> m_resourcePacks;
    std::unique_ptr<TexturePackFolderModel> m_texturePacks;
    std::unique_ptr<ShaderPackFolderModel> m_shaderPacks;
    std::unique_ptr<DataPackFolderModel> m_dataPacks;
    std::unique_ptr<WorldList> m_worlds;
};

/// Replaces each `${name}` by its value. Unknown names are removed.
QString expandProfileTokens(const QString& text, const QMap<QString, QString>& variables);
