// SPDX-License-Identifier: GPL-3.0-or-later
#include "game/MinecraftInstance.h"

#include "core/AppServices.h"
#include "core/FileSystem.h"
#include "core/Json.h"
#include "game/ExternalTools.h"
#include "game/PackProfile.h"
#include "launch/LaunchRequest.h"
#include "meta/JavaVersion.h"
#include "meta/LaunchProfile.h"
#include "resources/ModFolderModel.h"
#include "resources/PackFolderModels.h"
#include "resources/WorldList.h"

#include <QActionGroup>
#include <QMenu>

#include <utility>

namespace {

QString absoluteFolder(const QString& parent, const QString& name)
{
    return QDir(FS::PathCombine(parent, name)).absolutePath();
}

const QList<std::pair<QString, QVariant>>& instanceOnlySettings()
{
    static const QList<std::pair<QString, QVariant>> settings = {
        // The server or world to join, and the account
        {"JoinServerOnLaunch", false},
        {"JoinServerOnLaunchAddress", ""},
        {"JoinWorldOnLaunch", ""},
        {"UseAccountForInstance", false},
        {"InstanceAccountId", ""},
        // The options of the last export
        {"ExportName", ""},
        {"ExportVersion", "1.0.0"},
        {"ExportSummary", ""},
        {"ExportAuthor", ""},
        {"ExportOptionalFiles", true},
        {"ExportRecommendedRAM", {}},
        // Resources
        {"GlobalDataPacksEnabled", false},
        {"GlobalDataPacksPath", ""},
        {"OverrideModDownloadLoaders", false},
        {"ModDownloadLoaders", "[]"},
    };
    return settings;
}

} // namespace

MinecraftInstance::MinecraftInstance(SettingsObject* globalSettings, std::unique_ptr<SettingsObject> settings,
                                     const QString& rootDir)
    : BaseInstance(globalSettings, std::move(settings), rootDir)
{
}

MinecraftInstance::~MinecraftInstance() = default;

PackProfile* MinecraftInstance::getPackProfile() const
{
    if (!m_components) {
        auto* const instance = const_cast<MinecraftInstance*>(this);
        m_components = std::make_unique<PackProfile>(instance);
        connect(m_components.get(), &PackProfile::minecraftChanged, instance,
                [instance] { emit instance->propertiesChanged(instance); });
    }
    return m_components.get();
}

std::shared_ptr<const LaunchProfile> MinecraftInstance::launchProfile() const
{
    return getPackProfile()->getProfile();
}

void MinecraftInstance::saveNow()
{
    emit aboutToSave();
    if (m_components)
        m_components->saveNow();
}

void MinecraftInstance::reloadComponents()
{
    if (m_components)
        m_components->discardAndReload();
}

void MinecraftInstance::loadSpecificSettings()
{
    if (std::exchange(m_specificSettingsLoaded, true))
        return;

    // Don't call `settings()`, which calls this function.
    for (const char* id : {"OverrideJavaLocation", "OverrideJavaArgs", "AutomaticJava"})
        m_settings->registerSetting(id, false);
    if (m_globalSettings) {
        registerGameOverrides();
        if (m_settings->get("InstanceType").toString() != "OneSix")
            m_settings->set("InstanceType", "OneSix");
    }
    for (const auto& [id, defaultValue] : instanceOnlySettings())
        m_settings->registerSetting(id, defaultValue);
    for (const char* id : {"GlobalDataPacksEnabled", "GlobalDataPacksPath"})
        connect(m_settings->getSetting(id).get(), &Setting::SettingChanged, this,
                &MinecraftInstance::forgetDataPackList);

    qDebug() << "Instance-type specific settings were loaded!";
    updateRuntimeContext();
}

void MinecraftInstance::registerGameOverrides()
{
    static const GatedSettings overrides = {
        {{"OverrideJavaLocation"}, {"JavaPath", "IgnoreJavaCompatibility"}},
        {{"OverrideJavaArgs"}, {"JvmArgs"}},
        {{"OverrideWindow"}, {"LaunchMaximized", "MinecraftWinWidth", "MinecraftWinHeight"}},
        {{"OverrideMemory"}, {"MinMemAlloc", "MaxMemAlloc", "PermGen", "LowMemWarning"}},
        {{"OverrideNativeWorkarounds"}, {"UseNativeOpenAL", "CustomOpenALPath", "UseNativeGLFW", "CustomGLFWPath"}},
        {{"OverridePerformance"}, {"EnableFeralGamemode", "EnableMangoHud", "UseDiscreteGpu", "UseZink"}},
        {{"OverrideMiscellaneous"}, {"CloseAfterLaunch", "QuitAfterGameStop"}},
        {{"OverrideLegacySettings"}, {"OnlineFixes"}},
        {{"OverrideEnv"}, {"Env"}},
    };
    registerOverrides(overrides);
    // The results of a Java check are stored globally, and also in an instance that has its own Java.
    registerPassthroughs({"JavaSignature", "JavaArchitecture", "JavaRealArchitecture", "JavaVersion", "JavaVendor"},
                         m_settings->getSetting("OverrideJavaLocation"));
}

void MinecraftInstance::updateRuntimeContext()
{
    const QString architecture = m_settings->get("JavaArchitecture").toString();
    QString realArchitecture = m_settings->get("JavaRealArchitecture").toString();
    if (realArchitecture.isEmpty()) // no Java was checked yet; assume a native one
        realArchitecture = QSysInfo::currentCpuArchitecture();
    if (architecture == m_runtimeContext.javaArchitecture && realArchitecture == m_runtimeContext.javaRealArchitecture)
        return;
    m_runtimeContext.javaArchitecture = architecture;
    m_runtimeContext.javaRealArchitecture = realArchitecture;
    if (m_components)
        m_components->invalidateLaunchProfile();
}

QSet<QString> MinecraftInstance::traits() const
{
    const auto profile = launchProfile();
    return profile ? profile->getTraits() : QSet<QString>{"version-incomplete"};
}

std::optional<QString> MinecraftInstance::gameVersion() const
{
    return m_components && m_components->isLoaded() ? std::optional(m_components->getComponentVersion("net.minecraft"))
                                                    : std::nullopt;
}

QList<ModPlatform::ModLoaderType> MinecraftInstance::modLoaders() const
{
    return getPackProfile()->getModLoadersList();
}

ModPlatform::ModLoaderTypes MinecraftInstance::modDownloadLoaders()
{
    ModPlatform::ModLoaderTypes loaders;
    if (!settings()->get("OverrideModDownloadLoaders").toBool())
        return getPackProfile()->getSupportedModLoaders().value_or(loaders);
    for (const QString& name : Json::toStringList(settings()->get("ModDownloadLoaders").toString()))
        loaders |= ModPlatform::getModLoaderFromString(name);
    return loaders;
}

JavaVersion MinecraftInstance::getJavaVersion()
{
    return settings()->get("JavaVersion").toString();
}

void MinecraftInstance::populateLaunchMenu(QMenu* menu)
{
    const auto addLaunch = [&](const QString& text, const QKeySequence& shortcut, LaunchMode mode) {
        QAction* const action = menu->addAction(text);
        action->setShortcut(shortcut);
        connect(action, &QAction::triggered, this, [this, mode] { AppServices::instance()->launch({this, mode}); });
    };
    addLaunch(tr("&Launch"), QKeySequence::Open, LaunchMode::Normal);
    addLaunch(tr("Launch &Offline"), QKeySequence(tr("Ctrl+Shift+O"), QKeySequence::NativeText), LaunchMode::Offline);

    menu->addSection(tr("Profilers"));
    addProfilerChoices(menu);
}

void MinecraftInstance::addProfilerChoices(QMenu* menu)
{
    const QString chosen = settings()->get("Profiler").toString();
    auto* const group = new QActionGroup(menu);
    const auto addProfiler = [&](const QString& text, const QString& id) {
        QAction* const action = group->addAction(menu->addAction(text));
        action->setData(id);
        action->setCheckable(true);
        return action;
    };
    addProfiler(tr("&No Profiler"), {})->setChecked(true);
    for (const auto& [id, factory] : AppServices::instance()->profilers().asKeyValueRange()) {
        QAction* const action = addProfiler(factory->name(), id);
        // Check only when the menu is shown, as the check accesses the disk.
        connect(menu, &QMenu::aboutToShow, action, [action, factory = factory] {
            QString error;
            action->setEnabled(factory->check(&error));
        });
        if (id == chosen)
            action->setChecked(true);
    }
    connect(group, &QActionGroup::triggered, this, [this](const QAction* action) {
        settings()->set("Profiler", action->data().toString());
        emit profilerChanged();
    });
}

QString MinecraftInstance::gameRoot() const
{
    const QString plain = FS::PathCombine(instanceRoot(), "minecraft");
    const QString hidden = FS::PathCombine(instanceRoot(), ".minecraft");
    return QFileInfo::exists(hidden) && !QFileInfo::exists(plain) ? hidden : plain;
}

QString MinecraftInstance::binRoot() const
{
    return FS::PathCombine(gameRoot(), "bin");
}

QString MinecraftInstance::getNativePath() const
{
    return absoluteFolder(instanceRoot(), "natives");
}

QString MinecraftInstance::getLocalLibraryPath() const
{
    return absoluteFolder(instanceRoot(), "libraries");
}

QString MinecraftInstance::jarModsDir() const
{
    return absoluteFolder(instanceRoot(), "jarmods");
}

QString MinecraftInstance::modsRoot() const
{
    return FS::PathCombine(gameRoot(), "mods");
}

QString MinecraftInstance::coreModsDir() const
{
    return FS::PathCombine(gameRoot(), "coremods");
}

QString MinecraftInstance::nilModsDir() const
{
    return FS::PathCombine(gameRoot(), "nilmods");
}

QString MinecraftInstance::dataPacksDir()
{
    const QString chosen = settings()->get("GlobalDataPacksPath").toString();
    return QDir(gameRoot()).filePath(chosen.isEmpty() ? "datapacks" : chosen);
}

QString MinecraftInstance::resourcePacksDir() const
{
    return FS::PathCombine(gameRoot(), "resourcepacks");
}

QString MinecraftInstance::texturePacksDir() const
{
    return FS::PathCombine(gameRoot(), "texturepacks");
}

QString MinecraftInstance::shaderPacksDir() const
{
    return FS::PathCombine(gameRoot(), "shaderpacks");
}

QString MinecraftInstance::instanceConfigFolder() const
{
    return FS::PathCombine(gameRoot(), "config");
}

QString MinecraftInstance::libDir() const
{
    return FS::PathCombine(gameRoot(), "lib");
}

QString MinecraftInstance::worldDir() const
{
    return FS::PathCombine(gameRoot(), "saves");
}

QString MinecraftInstance::resourcesDir() const
{
    return FS::PathCombine(gameRoot(), "resources");
}

QDir MinecraftInstance::librariesPath() const
{
    return QDir::current().absoluteFilePath("libraries");
}
