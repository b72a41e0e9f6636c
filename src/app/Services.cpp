// SPDX-License-Identifier: GPL-3.0-or-later
#include "app/Services.h"

#include "accounts/AccountList.h"
#include "app/Application.h"
#include "app/GlobalSettings.h"
#include "app/InstanceQuestionBoxes.h"
#include "app/NetworkJobFailedDialog.h"
#include "app/PageDialog.h"
#include "appearance/IconList.h"
#include "appearance/ThemeManager.h"
#include "appearance/TranslationsModel.h"
#include "core/BuildConfig.h"
#include "core/FileSystem.h"
#include "core/MacPlatformUpdater.h"
#include "core/SecretStore.h"
#include "game/GameFilesTask.h"
#include "game/MCEditTool.h"
#include "game/MinecraftInstance.h"
#include "game/Profilers.h"
#include "instances/InstanceImportTask.h"
#include "instances/InstanceList.h"
#include "java/JavaInstallList.h"
#include "meta/Index.h"
#include "modpacks/FlameCreationTask.h"
#include "modpacks/ModrinthCreationTask.h"
#include "modpacks/TechnicPackTask.h"
#include "net/HttpMetaCache.h"
#include "net/NetJob.h"
#include "net/NetworkManager.h"
#include "net/SystemProxies.h"
#include "tasks/SharedQObjectPtr.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/instance/InstanceWindow.h"
#include "ui/main/MainWindow.h"
#include "ui/modpacks/PackQuestionBoxes.h"
#include "ui/settings/SettingsPages.h"

#include <QDir>
#include <QNetworkProxy>
#include <QTimer>

using namespace std::chrono_literals;

namespace {

// Gives the start of the log line that updateProxySettings writes. NoProxy does not get here, as
// that function returns before it.
const char* proxyName(QNetworkProxy::ProxyType type)
{
    switch (type) {
    case QNetworkProxy::DefaultProxy:
        return "Default proxy: ";
    case QNetworkProxy::Socks5Proxy:
        return "Socks5 proxy: ";
    case QNetworkProxy::HttpProxy:
        return "HTTP proxy: ";
    case QNetworkProxy::HttpCachingProxy:
        return "HTTP caching: ";
    case QNetworkProxy::FtpCachingProxy:
        return "FTP caching: ";
    default:
        return "DERP proxy: ";
    }
}

// Passed to the instance list as a function, so that the list can create instances through their
// base class. The new instance takes over its own settings; the global ones stay with Services.
std::unique_ptr<BaseInstance> makeGameInstance(SettingsObject* globalSettings, std::unique_ptr<SettingsObject> settings,
                                               const QString& rootDir)
{
    return std::make_unique<MinecraftInstance>(globalSettings, std::move(settings), rootDir);
}

} // namespace

// Sets the hooks through which instance and import code reaches the message boxes and the
// installers of each kind of pack. No service is created yet; that is left to the start functions.
Services::Services(Application& app) : m_app(app)
{
    InstanceQuestions::setCurrent(std::make_unique<InstanceQuestionBoxes>());
    PackQuestions::setCurrent(std::make_unique<PackQuestionBoxes>());
    InstanceImportTask::s_makeGameFilesTask = &GameFilesTask::forFolder;
    InstanceImportTask::s_installers[PackKind::Flame] = [](const ExtractedPack& pack) {
        return std::make_unique<FlameCreationTask>(pack);
    };
    InstanceImportTask::s_installers[PackKind::Modrinth] = [](const ExtractedPack& pack) {
        return std::make_unique<ModrinthCreationTask>(pack);
    };
    InstanceImportTask::s_installers[PackKind::Technic] = [](const ExtractedPack&) {
        return std::make_unique<Technic::PackTask>(); // the import has put the files into the staging folder
    };
}

Services::~Services()
{
    // Accounts and sign-ins use the network until they are deleted. Delete them here, as no event loop runs any more.
    // The last launches of the instances also hold accounts.
    m_instances.reset();
    m_accounts.reset();
    // Without a receiver, this deletes every object of this thread that waits for deleteLater. It
    // has to happen in the body of the destructor, because m_network is a member and still exists
    // here.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
}

// Has to run before the other start functions, which use m_settings without a check. The secret
// store comes first, as the settings get a plain pointer to it.
void Services::createSettings()
{
    m_secrets = SecretStore::system(BuildConfig.launcherName);
    auto settings = std::make_unique<GlobalSettings>(m_secrets.get(), logModel());
    // The proxy password and the keys may become readable after the start, so whatever depends on
    // them is worked out again. The handler uses m_network, so the signal must not arrive before
    // startNetwork has created it.
    connect(settings.get(), &GlobalSettings::secretsFound, this, [this] {
        applyProxySettings();
        updateCapabilities();
    });
    // Moved after the connection, which needs the type GlobalSettings; the member knows just the
    // base class.
    m_settings = std::move(settings);
    for (const char* id : {"MSAClientIDOverride", "FlameKeyOverride"})
        connect(m_settings->getSetting(id).get(), &Setting::SettingChanged, this, &Services::updateCapabilities);
}

void Services::startNetwork()
{
    // Created before the proxy is applied, because updateProxySettings also writes to the manager.
    m_network = std::make_unique<NetworkManager>();
    applyProxySettings();
    NetJob::s_openRetryWindow = &NetworkJobFailedDialog::openFor;
    qInfo() << "<> Network done.";
}

// Hands the saved proxy to updateProxySettings. Runs at the start of the network and again when
// secrets are found, as the password may have been missing the first time.
void Services::applyProxySettings()
{
    const QString type = m_settings->get("ProxyType").toString();
    // Only reads the password if there is a proxy, as asking the key store takes a moment.
    const bool hasPassword = type == "SOCKS5" || type == "HTTP";
    // For types other than SOCKS5 and HTTP, updateProxySettings ignores address, port, user and
    // password, so an empty password does no harm there.
    updateProxySettings(type, m_settings->get("ProxyAddr").toString(), m_settings->get("ProxyPort").toInt(),
                        m_settings->get("ProxyUser").toString(),
                        hasPassword ? m_settings->get("ProxyPass").toString() : QString());
}

void Services::loadAppearance()
{
    const QStringList builtIn = {":/icons/bellweir/32x32/instances/", ":/icons/bellweir/50x50/instances/",
                                 ":/icons/bellweir/128x128/instances/", ":/icons/bellweir/scalable/instances/"};
    m_icons = std::make_unique<IconList>(builtIn, m_settings->get("IconsDir").toString());
    // Reads the value from the setting itself, so that one function can serve both the change and
    // the reset.
    const auto follow = [this](const Setting& folder) { m_icons->SettingChanged(folder, folder.get()); };
    const auto setting = m_settings->getSetting("IconsDir");
    connect(setting.get(), &Setting::SettingChanged, m_icons.get(), follow);
    connect(setting.get(), &Setting::settingReset, m_icons.get(), follow);
    qInfo() << "<> Instance icons initialized.";

    m_themeManager = std::make_unique<ThemeManager>();
}

void Services::loadInstances()
{
    const QString folder = m_settings->get("InstanceDir").toString();
    qInfo() << "Instance path              :" << folder;
    // Java separates an archive from the entry inside it with '!', so such a folder can confuse
    // it. This is just logged, and the instances are loaded anyway.
    if (FS::checkProblemticPathJava(QDir(folder)))
        qWarning() << "Your instance path contains '!' and this is known to cause java problems!";
    m_instances = std::make_unique<InstanceList>(m_settings.get(), folder, nullptr, &makeGameInstance);
    const auto setting = m_settings->getSetting("InstanceDir");
    // Connected once the list exists, because the slot uses it. A reset also changes the folder,
    // so both signals lead to the same slot.
    connect(setting.get(), &Setting::SettingChanged, this, &Services::changeInstancesFolder);
    connect(setting.get(), &Setting::settingReset, this, &Services::changeInstancesFolder);
    qInfo() << "Loading Instances...";
    m_instances->loadList();
    // Lets the icon list ask whether an instance uses an icon. The test walks the instances at the
    // time of the call, so later additions count too, and an empty list gives false. It must not
    // be called after the destructor has released the instances.
    m_icons->setUsedKeys([this](const QString& key) {
        for (int row = 0; row < m_instances->count(); ++row) {
            if (m_instances->at(row)->iconKey() == key)
                return true;
        }
        return false;
    });
    qInfo() << "<> Instances loaded.";
}

void Services::changeInstancesFolder(const Setting& setting)
{
    // Opened first, as the windows of the old instances close, and the launcher ends with the last window.
    MainWindow* const window = m_app.showMainWindow(false);
    const QString folder = setting.get().toString();
    // True means that the list has dealt with the change. Otherwise the player gets a message with
    // the absolute path, because the setting may hold one relative to the working directory.
    if (m_instances->on_InstFolderChanged(setting, folder))
        return;
    const QString text = Application::tr("The launcher could not make this folder for your instances:\n%1\n\n"
                                         "It goes on with the old folder until it ends. Make sure that the new one is "
                                         "there at the next start, or choose another one.")
                             .arg(QDir::toNativeSeparators(QFileInfo(folder).absoluteFilePath()));
    CustomMessageBox::showMessage(window, Application::tr("Instance Folder"), text, QMessageBox::Warning);
}

void Services::loadAccounts()
{
    m_accounts = std::make_unique<AccountList>();
    qInfo() << "Loading accounts...";
    // The path is relative, so the file lies in the working directory. It is set before the list
    // is loaded.
    m_accounts->setListFilePath("accounts.json", true);
    m_accounts->loadList();
    // Not before the window has been painted: the first renewal asks the key store, which can take half a second.
    QTimer::singleShot(1s, m_accounts.get(), &AccountList::fillQueue);
    // The secret store may open after the timer has fired; the queue is then filled again.
    connect(m_secrets.get(), &SecretStore::opened, m_accounts.get(), &AccountList::fillQueue);
    qInfo() << "<> Accounts loaded.";
}

void Services::loadHttpMetaCache()
{
    m_metacache = std::make_unique<HttpMetaCache>("metacache");
    constexpr std::pair<const char*, const char*> bases[] = {
        {"asset_indexes", "assets/indexes"},
        {"libraries", "libraries"},
        {"fmllibs", "mods/minecraftforge/libs"},
        {"general", "cache"},
        {"ATLauncherPacks", "cache/ATLauncherPacks"},
        {"FTBPacks", "cache/FTBPacks"},
        {"TechnicPacks", "cache/TechnicPacks"},
        {"FlamePacks", "cache/FlamePacks"},
        {"FlameMods", "cache/FlameMods"},
        {"ModrinthPacks", "cache/ModrinthPacks"},
        {"ModrinthModpacks", "cache/ModrinthModpacks"},
        {"translations", "translations"},
        {"meta", "meta"},
        {"java", "cache/java"},
        {"feed", "cache/feed"},
    };
    // Makes the folders absolute now, so that a later change of the working directory does not
    // move them. From /data, the base "general" becomes /data/cache.
    for (const auto& [base, folder] : bases)
        m_metacache->addBase(base, QDir(folder).absolutePath());
    m_metacache->Load();
    // These are mostly archives that have been installed. Keeps pictures and news, which are shown again.
    const auto deleteOldFiles = [this] {
        // The folder of "general" is the whole cache folder, so it also contains those of packs,
        // mods and Java. The names in the list are the exceptions.
        m_metacache->deleteOldFiles(m_metacache->getBasePath("general"), {"logos", "images", "feed"});
    };
    // Waits so that deleting does not compete with the start. If the cache is destroyed earlier,
    // the timer does nothing.
    QTimer::singleShot(10s, m_metacache.get(), deleteOldFiles);
    qInfo() << "<> Cache initialized.";
}

void Services::loadTranslations()
{
    m_translations = std::make_unique<TranslationsModel>("translations");
    m_translations->downloadIndex();
    qInfo() << "Your language is" << m_translations->selectedLanguage();
    qInfo() << "<> Translations loaded.";
}

void Services::registerTools()
{
    m_profilers = {{"jprofiler", std::make_shared<JProfilerFactory>()},
                   {"jvisualvm", std::make_shared<JVisualVMFactory>()},
                   {"generic", std::make_shared<GenericProfilerFactory>()}};
    // The const view keeps the loop from detaching the map. Each profiler registers its settings
    // with the global ones, so createSettings has to come before.
    for (const auto& profiler : std::as_const(m_profilers))
        profiler->registerSettings(m_settings.get());
    m_mcedit = std::make_unique<MCEditTool>(m_settings.get());
}

// Starts from nothing, so that a key that has been removed also loses its flag. With a client ID
// and no Flame key, the result is SupportsMSA alone.
void Services::updateCapabilities()
{
    m_capabilities = None;
    m_capabilities.setFlag(SupportsMSA, !getMSAClientID().isEmpty());
    m_capabilities.setFlag(SupportsFlame, !getFlameAPIKey().isEmpty());
}

// Until this has run there is no updater, and triggerUpdateCheck does no more than log that.
void Services::startUpdater()
{
    qDebug() << "Initializing updater";
    m_updater = std::make_unique<MacPlatformUpdater>(UpdateFramework::system());
    qDebug() << "<> Updater started.";
}

// The model belongs to Application. It is already needed in createSettings, which passes it to the
// settings.
LogModel* Services::logModel() const
{
    return m_app.logModel();
}

// Later calls return the same object, which stays owned here. The member is mutable because a
// const getter fills it.
JavaInstallList* Services::javalist() const
{
    if (!m_javalist)
        m_javalist = std::make_unique<JavaInstallList>();
    return m_javalist.get();
}

Meta::Index* Services::metadataIndex() const
{
    if (!m_metadataIndex)
        m_metadataIndex = std::make_unique<Meta::Index>();
    return m_metadataIndex.get();
}

// Sets the proxy for the whole application and for the shared network manager. "SOCKS5" and "HTTP"
// use the given server and "None" turns proxies off. Any other type keeps DefaultProxy, which
// means asking SystemProxies.
void Services::updateProxySettings(const QString& type, const QString& address, int port, const QString& user,
                                   const QString& password)
{
    QNetworkProxy proxy(QNetworkProxy::DefaultProxy);
    // The port has to lie between 0 and 65535, as the cast keeps the low 16 bits: 65616 would
    // become 80.
    if (type == "SOCKS5" || type == "HTTP")
        proxy = QNetworkProxy(type == "HTTP" ? QNetworkProxy::HttpProxy : QNetworkProxy::Socks5Proxy, address,
                              static_cast<quint16>(port), user, password);
    else if (type == "None")
        proxy = QNetworkProxy::NoProxy;

    qDebug() << "Detecting proxy settings...";
    // Qt takes ownership of the factory. A fixed proxy set in the other branch replaces a factory
    // from an earlier call, so switching between the two works while the launcher runs.
    if (proxy.type() == QNetworkProxy::DefaultProxy)
        QNetworkProxyFactory::setApplicationProxyFactory(new SystemProxies);
    else
        QNetworkProxy::setApplicationProxy(proxy);
    // With DefaultProxy, the manager falls back to the proxy of the application, and thus to the
    // factory above.
    m_network->setProxy(proxy);
    if (proxy.type() == QNetworkProxy::NoProxy) {
        qDebug() << "Using no proxy is an option!";
        return;
    }
    // Leaves user and password out of the log. For the default type, host and port are unset, so
    // the line ends in ":0".
    qDebug() << QString(proxyName(proxy.type())) + QString("%1:%2").arg(proxy.hostName()).arg(proxy.port());
}

void Services::triggerUpdateCheck()
{
    if (!m_updater) {
        qDebug() << "Updater not available.";
        return;
    }
    qDebug() << "Checking for updates.";
    // Set before the check, so that it already applies to this one.
    m_updater->setBetaAllowed(false);
    m_updater->checkForUpdates();
}

// This and the next few methods pass the call on to Application, so that callers need no more than
// the interface.
bool Services::launch(const LaunchRequest& request)
{
    return m_app.launch(request);
}

bool Services::kill(BaseInstance* instance)
{
    return m_app.kill(instance);
}

void Services::showInstanceWindow(BaseInstance* instance, const QString& openPage)
{
    m_app.showInstanceWindow(instance, openPage);
}

void Services::showLogWindow()
{
    m_app.showLogWindow();
}

bool Services::updatesAreAllowed() const
{
    return m_app.updatesAreAllowed();
}

// Prefers the main window. The separate dialog opens if that returns false, and then without a
// field to focus.
void Services::ShowGlobalSettings(QWidget* parent, const QString& openPage)
{
    if (!m_app.showSettingsInMainWindow(openPage))
        execSettings(parent, openPage, {});
}

// Blocks until the dialog is closed. Saving is suspended meanwhile, so every way out after
// suspendSave has to reach resumeSave.
void Services::execSettings(QWidget* parent, const QString& openPage, const QString& field)
{
    emit globalSettingsAboutToOpen();
    m_settings->suspendSave();
    // Declared before the dialog and therefore destroyed after it, as the dialog keeps a plain
    // pointer to its provider.
    SettingsPages pages;
    PageDialog dialog(&pages, openPage, parent);
    // Passes the signal on. It arrives during exec, while saving is still suspended.
    connect(&dialog, &PageDialog::applied, this, &AppServices::globalSettingsApplied);
    // The scrolling that this queues runs in the event loop of exec.
    if (!field.isEmpty())
        dialog.focusField(field);
    dialog.exec();
    m_settings->resumeSave();
}

// The provider is a temporary and gone when this returns, so the pages have to work without it.
QList<BasePage*> Services::createTarnwickSettingsPages() const
{
    return SettingsPages().getPages();
}
