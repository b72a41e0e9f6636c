// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/LauncherSettings.h"

#include "core/SettingsObject.h"
#include "core/SysInfo.h"

#include <QStandardPaths>

// Fills a settings object with the launcher's ids and defaults, table by table, through one small
// helper. The tables are registered in two steps, because two defaults in the second depend on the
// value that "JavaPath", from the first, has at this start. Only after both steps are signals
// connected, since that looks the settings up by id. Some defaults are worked out here on each
// call, such as the download folder and the memory limit, so they can differ between machines.
void registerLauncherSettings(SettingsObject& settings, const QString& consoleFont)
{
    // One row of the tables below. Rows are filled in the order of the fields, so
    // {"CentralModsDir", "mods", "ModsDir"} has the default "mods" and the older id "ModsDir".
    // Changing the order of the fields would change the meaning of the rows.
    struct Entry
    {
        // A plain pointer is enough, as the tables pass string literals, which exist as long as
        // the program runs.
        const char* id;
        // Also carries the type: 10 is stored as an int, false as a bool, and a literal such as
        // "pe_colored" as a QString.
        QVariant defaultValue;
        // Stays null in rows with only two values, which means that the setting has a single id.
        const char* olderId = nullptr;
    };
    // Takes an initializer list, so that a whole table can be written in braces at the call. The
    // rows exist only until that call ends.
    const auto add = [&settings](std::initializer_list<Entry> entries) {
        for (const Entry& entry : entries) {
            // The current id goes first and the older one after it, so the row of
            // "LaunchMaximized" gives the list "LaunchMaximized", "MCWindowMaximize".
            QStringList ids{entry.id};
            // Without this check, a null pointer would turn into an empty string and be registered
            // as a second id.
            if (entry.olderId)
                ids.append(entry.olderId);
            settings.registerSetting(ids, entry.defaultValue);
        }
    };

    // "JavaPath" has to stay in this first table, as its value is read before the second one is
    // built. The order of the other rows has no effect on that.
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
        {"ConsoleFont", consoleFont},
        {"ConsoleFontSize", 11},
        {"ConsoleMaxLines", 100000},
        {"ConsoleOverflowStop", true},

        // Folders, with their bookmarks for macOS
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

    // True while no Java path is set, as with the default "", so both switches below are then on
    // by default. With a path such as "/usr/bin/java" they are off by default. This is read once,
    // before the second table, and the constant does not follow later changes.
    const bool noJavaChosen = settings.get("JavaPath").toString().isEmpty();
    // The first two rows must be registered before the loop at the end, which looks both up to
    // connect them to "JavaPath".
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
        {"TarnwickInstanceUuid", ""},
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

    // The defaults of these two depend on "JavaPath" at the start, so changing "JavaPath" stores their current values.
    for (const char* id : {"AutomaticJavaSwitch", "AutomaticJavaDownload"})
        QObject::connect(settings.getSetting("JavaPath").get(), &Setting::SettingChanged, settings.getSetting(id).get(),
                         &Setting::keep);
}
