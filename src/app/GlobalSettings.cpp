// SPDX-License-Identifier: GPL-3.0-or-later
#include "app/GlobalSettings.h"

#include "core/BuildConfig.h"
#include "core/SecretStore.h"
#include "core/SysInfo.h"
#include "launch/LaunchHost.h"
#include "launch/LogModel.h"
#include "net/PasteUpload.h"

#include <QFont>
#include <QFontInfo>
#include <QStandardPaths>

namespace {

const QStringList secretIds = {"ProxyPass", "MSAClientIDOverride", "FlameKeyOverride", "ModrinthToken"};

QString detectConsoleFont()
{
    QFont font("Menlo");
    font.setStyleHint(QFont::Monospace);
    font.setFixedPitch(true);
    const QString family = QFontInfo(font).family();
    qDebug() << "Detected default console font: " << family << ", substitutions: " << QFont::substitutions().join(',');
    return family;
}

void limitLog(LogModel* log, SettingsObject* settings)
{
    log->setMaxLines(getConsoleMaxLines(settings));
    log->setStopOnOverflow(shouldStopOnConsoleOverflow(settings));
    log->setOverflowMessage(
        GlobalSettings::tr("Cannot display this log since the log length surpassed %1 lines.").arg(log->getMaxLines()));
}

} // namespace

GlobalSettings::GlobalSettings(SecretStore* secrets, LogModel* log, QObject* parent)
    : INISettingsObject(QStringList{BuildConfig.configFileName, "ostrel.cfg", "bellweir.cfg"}, parent)
    , m_secrets(secrets)
{
    registerAll();
    limitLog(log, this);

    suspendSave();
    moveSecretsToStore();
    migratePasteService();
    for (const char* id : {"MetaURLOverride", "ResourceURLOverride", "LegacyFMLLibsURLOverride"})
        resetInvalidUrlOverride(*getSetting(id));
    resumeSave();
}

void GlobalSettings::registerAll()
{
    struct Entry
    {
        const char* id;
        QVariant defaultValue;
        const char* olderId = nullptr;
    };
    const auto add = [this](std::initializer_list<Entry> entries) {
        for (const Entry& entry : entries) {
            QStringList ids{entry.id};
            if (entry.olderId)
                ids.append(entry.olderId);
            registerSetting(ids, entry.defaultValue);
        }
    };

    add({
        // Main window
        {"IconTheme", "pe_colored"},
        {"BackgroundCat", "pumbrel"},
        {"LastUsedGroupForNewInstance", ""},
        {"MenuBarInsteadOfToolBar", false},

        // Downloads and other tasks
        {"NumberOfConcurrentTasks", 10},
        {"NumberOfConcurrentDownloads", 6},
        {"NumberOfManualRetries", 1},
        {"RequestTimeout", 60},

        // Logs
        {"ConsoleFont", detectConsoleFont()},
        {"ConsoleFontSize", 11},
        {"ConsoleMaxLines", 100000},
        {"ConsoleOverflowStop", true},

        // Folders, and what keeps them reachable
        {"InstanceDir", "instances"},
        {"CentralModsDir", "mods", "ModsDir"},
        {"IconsDir", "icons"},
        {"DownloadsDir", QStandardPaths::writableLocation(QStandardPaths::DownloadLocation)},
        {"DownloadsDirWatchRecursive", false},
        {"MoveModsFromDownloadsDir", false},
        {"SkinsDir", "skins"},
        {"JavaDir", "java"},
        {"InstanceDirBookmark", ""},
        {"CentralModsDirBookmark", ""},
        {"IconsDirBookmark", ""},
        {"DownloadsDirBookmark", ""},
        {"SkinsDirBookmark", ""},
        {"JavaDirBookmark", ""},

        // Tools and language
        {"JsonEditor", ""},
        {"Language", "fr"},
        {"UseSystemLocale", false},

        // Console and game window
        {"ShowConsole", false},
        {"AutoCloseConsole", false},
        {"ShowConsoleOnError", true},
        {"LogPrePostOutput", true},
        {"LaunchMaximized", false, "MCWindowMaximize"},
        {"MinecraftWinWidth", 854, "MCWindowWidth"},
        {"MinecraftWinHeight", 480, "MCWindowHeight"},

        // Proxy
        {"ProxyType", "None"},
        {"ProxyAddr", "127.0.0.1", "ProxyHostName"},
        {"ProxyPort", 8080},
        {"ProxyUser", "", "ProxyUsername"},
        {"ProxyPass", "", "ProxyPassword"},

        // Java
        {"MinMemAlloc", 512, "MinMemoryAlloc"},
        {"MaxMemAlloc", SysInfo::defaultMaxJvmMem(), "MaxMemoryAlloc"},
        {"PermGen", 128},
        {"LowMemWarning", true},
        {"JavaPath", ""},
        {"JavaSignature", ""},
        {"JavaArchitecture", ""},
        {"JavaRealArchitecture", ""},
        {"JavaVersion", ""},
        {"JavaVendor", ""},
        {"LastHostname", ""},
        {"JvmArgs", ""},
        {"IgnoreJavaCompatibility", false},
        {"IgnoreJavaWizard", false},
    });

    const bool noJavaChosen = get("JavaPath").toString().isEmpty();
    add({
        {"AutomaticJavaSwitch", noJavaChosen},
        {"AutomaticJavaDownload", noJavaChosen},
        {"UserAskedAboutAutomaticJavaDownload", false},

        // Workarounds and performance
        {"OnlineFixes", false},
        {"UseNativeOpenAL", false},
        {"CustomOpenALPath", ""},
        {"UseNativeGLFW", false},
        {"CustomGLFWPath", ""},
        {"EnableFeralGamemode", false},
        {"EnableMangoHud", false},
        {"UseDiscreteGpu", false},
        {"UseZink", false},

        // Play time
        {"ShowGameTime", true},
        {"ShowGlobalGameTime", true},
        {"RecordGameTime", true},
        {"ShowGameTimeWithoutDays", false},

        // Mods and modpacks
        {"ModMetadataDisabled", false},
        {"ModDependenciesDisabled", false},
        {"SkipModpackUpdatePrompt", false},
        {"ShowModIncompat", false},

        // Launch
        {"LastOfflinePlayerName", ""},
        {"WrapperCommand", ""},
        {"PreLaunchCommand", "", "PreLaunchCmd"},
        {"PostExitCommand", "", "PostExitCmd"},

        // More of the main window
        {"TheCat", false},
        {"CatOpacity", 100},
        {"CatFit", "fit"},
        {"StatusBarVisible", true},
        {"ToolbarsLocked", false},
        {"InstSortMode", "Name"},
        {"InstRenamingMode", "AskEverytime"},
        {"SelectedInstance", ""},

        // Community home
        {"TarnwickInstanceId", ""},
        {"TarnwickLocalMode", false},
        {"TarnwickLocalState", ""},
        {"TarnwickMicrosoftDevTest", false},
        {"TarnwickPackVersion", ""},
        {"TarnwickPackHash", ""},
        {"TarnwickJoinOnPlay", false},

        // Windows as they were left
        {"MainWindowState", ""},
        {"MainWindowGeometry", ""},
        {"ConsoleWindowState", ""},
        {"ConsoleWindowGeometry", ""},
        {"SettingsGeometry", ""},
        {"PagedGeometry", ""},
        {"NewInstanceGeometry", ""},
        {"UpdateDialogGeometry", ""},
        {"NewsGeometry", ""},
        {"ModDownloadGeometry", ""},
        {"RPDownloadGeometry", ""},
        {"TPDownloadGeometry", ""},
        {"ShaderDownloadGeometry", ""},
        {"DataPackDownloadGeometry", ""},
        {"WorldManagementGeometry", ""},

        // Services
        {"PastebinURL", ""},
        {"PastebinType", 3},
        {"PastebinCustomAPIBase", ""},
        {"MetaURLOverride", ""},
        {"ResourceURLOverride", "", "ResourceURL"},
        {"LegacyFMLLibsURLOverride", ""},

        // Game start and end
        {"CloseAfterLaunch", false},
        {"QuitAfterGameStop", false},
        {"Env", "{}"},

        // Keys and clients
        {"MSAClientIDOverride", ""},
        {"FlameKeyOverride", "", "CFKeyOverride"},
        {"FallbackMRBlockedMods", true},
        {"ModrinthToken", ""},
        {"UserAgentOverride", ""},
        {"FTBAppInstancesPath", ""},
        {"TechnicClientID", ""},
    });
}

void GlobalSettings::resetInvalidUrlOverride(const Setting& setting)
{
    const QString address = setting.get().toString();
    const QUrl url(address, QUrl::TolerantMode);
    if (!address.isEmpty() && (!url.isValid() || (url.scheme() != "http" && url.scheme() != "https")))
        reset(setting.id());
}

/// Earlier versions knew one kind of paste service, at an address of the player's choice.
void GlobalSettings::migratePasteService()
{
    const QString address = get("PastebinURL").toString();
    if (!address.isEmpty() && address != PasteUpload::PasteTypes[PasteUpload::FileUpload].defaultBase) {
        set("PastebinType", int(PasteUpload::FileUpload));
        set("PastebinCustomAPIBase", address);
        reset("PastebinURL");
    }

    bool isNumber = false;
    const int type = get("PastebinType").toInt(&isNumber);
    if (!isNumber || type < 0 || type >= int(PasteUpload::PasteTypes.size())) {
        reset("PastebinType");
        reset("PastebinCustomAPIBase");
    }
}

/// Earlier versions wrote them to the file, where each stays until the store has it.
void GlobalSettings::moveSecretsToStore()
{
    for (const QString& id : secretIds) {
        const auto setting = getSetting(id);
        const QVariant value = INISettingsObject::retrieveValue(*setting);
        if (value.isValid() && keepSecret(id, value.toString()))
            INISettingsObject::changeSetting(*setting, {});
    }
}

/// Whether the store has taken it.
bool GlobalSettings::keepSecret(const QString& id, const QString& value)
{
    m_secretValues.insert(id, value);
    return value.isEmpty() ? m_secrets->remove(id) : m_secrets->write(id, value);
}

void GlobalSettings::changeSetting(const Setting& setting, QVariant value)
{
    const QString id = setting.id();
    if (!secretIds.contains(id)) {
        INISettingsObject::changeSetting(setting, value);
        return;
    }

    // What an earlier version left in the file is out of date. An empty text there says so of what is in the store.
    const bool isTaken = keepSecret(id, value.toString());
    INISettingsObject::changeSetting(setting, isTaken ? QVariant() : QVariant(""));
}

QVariant GlobalSettings::retrieveValue(const Setting& setting)
{
    const QString id = setting.id();
    if (!secretIds.contains(id))
        return INISettingsObject::retrieveValue(setting);

    // A store that cannot be had now counts as empty until the next start: a value that turned up later would be
    // deleted by a form that was filled without it.
    if (!m_secretValues.contains(id))
        m_secretValues.insert(id, m_secrets->read(id).value);
    return m_secretValues.value(id);
}
