// SPDX-License-Identifier: GPL-3.0-or-later
#include "app/Application.h"

#include "app/LocalPeer.h"
#include "app/Services.h"
#include "app/ToolTipFilter.h"
#include "app/UpdateNotes.h"
#include "appearance/PixmapCache.h"
#include "appearance/ThemeManager.h"
#include "core/BuildConfig.h"
#include "core/DesktopServices.h"
#include "core/FileSystem.h"
#include "core/SettingsObject.h"
#include "core/Shortcut.h"
#include "core/StringUtils.h"
#include "core/UnsavedFiles.h"
#include "instances/InstanceList.h"
#include "ui/common/BacktabFilter.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/common/WheelFilter.h"
#include "ui/instance/InstanceWindow.h"
#include "ui/instance/LaunchController.h"
#include "ui/instance/ViewLogWindow.h"
#include "ui/main/InstanceViewAccessibility.h"
#include "ui/main/MainWindow.h"
#include "ui/settings/SetupWizard.h"

#include <QAccessible>
#include <QWindow>

#include <clocale>
#include <cstdio>
#include <langinfo.h>

namespace {

// Starts the launcher and ends it. The constructor parses the options, enters the data folder and
// passes the request to a copy that is already running; if there is none, it opens the log,
// creates the services and shows the wizard or performs the startup action. Each stage builds on
// the earlier ones, above all on the current folder. When the options, the folder, the running
// copy or the log end the start early, `m_status` holds the outcome. At the end, files are saved
// while the services and the log still exist.
constexpr char perUserOrigin[] = "Persistent data path";

// Uses the current folder, so it has to be called after `enterDataFolder`; before that, it would
// describe the folder in which the launcher was started. The peer and the live check both take
// their ID from here and so agree.
ApplicationId localPeerId()
{
    return ApplicationId::fromPathAndVersion(QDir::currentPath(), BuildConfig.printableVersionString());
}

/// Creates a missing data folder, to which only its owner has access. An existing one keeps its permissions.
bool ensureDataFolder(const QString& path)
{
    if (QFileInfo::exists(path))
        return true;
    // Removes a trailing slash, so that "/a/b/" becomes "/a/b" and the last part of the path is
    // the folder itself.
    const QString folder = QDir::cleanPath(path);
    FS::ensureFilePathExists(folder);
    // The permissions are given at creation, as narrowing them afterwards would leave a moment in
    // which others could open the folder.
    QDir().mkdir(folder, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    return QFileInfo::exists(folder); // another copy of the launcher may have created it
}

} // namespace

Application::Application(int& argc, char** argv) : QApplication(argc, argv)
{
    // The names in archives are read in the encoding of the locale, which is plain ASCII where none is set.
    if (qstrcmp(nl_langinfo(CODESET), "UTF-8") != 0)
        std::setlocale(LC_CTYPE, "C.UTF-8");

    setIdentity();
    setWindowIcon(QIcon(":/tarnwick/icon.png")); // of all windows
    setQuitOnLastWindowClosed(false);
    // Otherwise Qt would quit by itself when the last `QEventLoopLocker` is released.
    setQuitLockEnabled(false);

    // Read after the base class was constructed, as Qt removes the options that it handles itself
    // from the arguments.
    m_options = StartOptions::parse(arguments());
    if (m_options.lacksInstance()) {
        std::fputs("--server, --profile and --offline can only be used in combination with --launch!\n", stderr);
        m_status = Failed;
        return;
    }
    // The order matters: the folder determines the ID with which a running copy is found, and a
    // copy that has passed on its options must not open a log next to that of the running one.
    if (!enterDataFolder() || forwardToRunningCopy() || !openLog())
        return;
    writeLogHeader();
    if (m_options.liveCheck)
        writeLiveCheck();

    createServices();
    QAccessible::installFactory(&groupViewAccessibleFactory);
    connect(this, &Application::clickedOnDock, this, [this] {
        if (!raiseSetupWizard())
            showMainWindow(false);
    });
    connect(m_services.get(), &AppServices::mainWindowNeeded, this, [this] { showMainWindow(false); });
    connect(m_services->unsavedFiles(), &UnsavedFiles::keepFailing, this, &Application::warnOfUnsavedFile);
    // Runs for every regular end of the event loop. The log is closed last, so that errors during
    // saving are still written to it.
    connect(this, &QCoreApplication::aboutToQuit, this, [this] {
        m_peer->stopAcceptingMessages();
        saveBeforeExit();
        m_log.closeFile();
    });

    if (!showUpdateResult()) {
        QTimer::singleShot(0, this, [this] { leave(1); }); // queued, as the event loop does not run yet
        return;
    }
    installEventFilter(new BacktabFilter(this));
    installEventFilter(new WheelFilter(this));
    if (qgetenv("XDG_CURRENT_DESKTOP") == "gamescope")
        installEventFilter(new ToolTipFilter(this));
    // With a wizard, neither the appearance nor the startup action is applied here.
    if (!createSetupWizard()) {
        m_services->themeManager()->applyAppearance(true);
        performMainStartupAction();
    }
}

Application::~Application()
{
    // Deleted first, as windows and launches use the services, and a closing window needs its record.
    delete m_setupWizard;
    delete m_mainWindow;
    delete m_logWindow;
    for (auto& [id, record] : m_instanceRecords) {
        delete record.window;
        record.controller.reset();
    }
}

// Messages are refused before the event loop ends, so that a copy started in the meantime starts
// by itself instead of handing its request to one that is ending. The handler of `aboutToQuit`
// does the same for ends that do not come through here.
void Application::leave(int code)
{
    m_peer->stopAcceptingMessages();
    exit(code);
}

void Application::setIdentity()
{
    setOrganizationName(BuildConfig.launcherName);
    setOrganizationDomain(BuildConfig.domain);
    setApplicationName(BuildConfig.launcherName);
    setApplicationDisplayName(QString("%1 %2").arg(BuildConfig.displayName, BuildConfig.versionString()));
    // The trimming removes the line break that would remain at the end if the commit is empty.
    setApplicationVersion((BuildConfig.printableVersionString() + '\n' + BuildConfig.gitCommit).trimmed());
    // Desktops use this name to find the desktop entry, and with it the icon, that belongs to the
    // windows.
    setDesktopFileName(BuildConfig.appID.isEmpty() ? BuildConfig.binaryName : BuildConfig.appID);
}

void Application::printHelpOrVersion(int argc, char** argv)
{
    setIdentity();
    StartOptions::printHelpOrVersion(argc, argv);
}

// The command line has priority over the environment, and this over the default folder of the
// user. Once it succeeds, relative paths such as "live.check" lie in the data folder.
bool Application::enterDataFolder()
{
    // Kept for the log header, as `setCurrent` below replaces the current folder.
    m_startFolder = QDir::currentPath();
    // The program lies two levels below the root: for "/opt/app/usr/bin" the root is "/opt/app".
    m_applicationRoot = QDir::cleanPath(applicationDirPath() + "/../..");
    FS::updateTimestamp(m_applicationRoot);

    // With "ABC" as `envName`, the variable is "ABC_DATA_DIR". An empty value counts as unset.
    const QString fromEnvironment = qEnvironmentVariable(qPrintable(BuildConfig.envName + "_DATA_DIR"));
    if (m_options.dataFolder) {
        m_dataPath = *m_options.dataFolder;
        m_dataPathOrigin = "Command line";
    } else if (!fromEnvironment.isEmpty()) {
        m_dataPath = fromEnvironment;
        m_dataPathOrigin = "System environment";
    } else {
        m_dataPath = DesktopServices::perUserDataFolder();
        // More than a text for the log: `openLog` and `performMainStartupAction` compare the
        // origin with this constant to recognise the default folder.
        m_dataPathOrigin = perUserOrigin;
    }

    if (!ensureDataFolder(m_dataPath)) {
        showFatalErrorMessage(tr("The launcher data folder could not be created."),
                              tr("The launcher data folder could not be created.\n\n"
                                 "Make sure you have the right permissions to the launcher data folder and any folder "
                                 "needed to access it.\n(%1)\n\n"
                                 "The launcher cannot continue until you fix this problem.")
                                  .arg(m_dataPath));
        return false;
    }
    if (!QDir::setCurrent(m_dataPath)) {
        showFatalErrorMessage(tr("The launcher data folder could not be opened."),
                              tr("The launcher data folder could not be opened.\n\n"
                                 "Make sure you have the right permissions to the launcher data folder.\n(%1)\n\n"
                                 "The launcher cannot continue until you fix this problem.")
                                  .arg(m_dataPath));
        return false;
    }
    return true;
}

/// Passes the options to a running copy. Returns false when there is none, or it is ending, so that this copy starts.
bool Application::forwardToRunningCopy()
{
    m_peer = std::make_unique<LocalPeer>(nullptr, localPeerId());
    connect(m_peer.get(), &LocalPeer::messageReceived, this, &Application::messageReceived);
    if (!m_peer->isClient())
        return false;

    bool isDelivered = false;
    // A launch needs one message with all its arguments. Otherwise the running copy is activated
    // first, and then each address follows in a message of its own.
    if (m_options.instanceToLaunch.isEmpty()) {
        isDelivered = deliver("activate", {});
        QList<QUrl>& urls = m_options.urlsToImport;
        // Stops at the first failure and keeps what was not delivered. If the second of three
        // addresses fails, the last two remain in the options, and this copy imports them if it
        // goes on to start.
        while (isDelivered && !urls.isEmpty()) {
            isDelivered = deliver("import", {{"url", urls.first().toString(QUrl::FullyEncoded)}});
            if (isDelivered)
                urls.removeFirst(); // otherwise this copy might import the file again
        }
    } else {
        isDelivered = deliver("launch", m_options.launchMessageArguments());
    }

    if (isDelivered) {
        m_status = Succeeded;
        if (platformName() == "xcb") {
            // Desktops on X11 show a busy pointer until this process shows a window: here, one outside the screen.
            QWindow window;
            // Keeps the window manager from moving the window into the visible area or decorating
            // it.
            window.setFlags(Qt::BypassWindowManagerHint);
            window.setGeometry(-1, -1, 1, 1);
            window.show();
        }
    } else if (m_peer->isClient()) {
        // `isClient` was asked again, and the other copy still holds its place. Starting here
        // would let two copies work in the same data folder, so this one gives up.
        std::fputs("Unable to redirect command to already running instance\n", stderr);
        showFatalErrorMessage(tr("The launcher does not answer."),
                              tr("The launcher is running already, but does not answer.\n\n"
                                 "Close it, also where another user of this computer has opened it, and try again. If "
                                 "you cannot see it, restart the computer."));
    } else {
        // The other copy has ended during the attempt, so this one goes on as if it had been the
        // first.
        return false;
    }
    return true;
}

// The activation token comes from the environment of this process. The running copy needs it, as
// desktops may refuse to let a window come to the front without one.
bool Application::deliver(const QString& command, QMap<QString, QString> args)
{
    if (command != "import") // "import" is sent after "activate", which uses the token
        args.insert("activationToken", qEnvironmentVariable("XDG_ACTIVATION_TOKEN"));
    // Applies to each message separately, so several imports can take longer in total.
    constexpr int timeout = 30000; // ms
    return m_peer->sendMessage(ApplicationMessage{command, args}.serialize(), timeout);
}

bool Application::openLog()
{
    const QString error = m_log.open();
    if (!error.isEmpty()) {
        showFatalErrorMessage(tr("The launcher data folder is not writable!"),
                              tr("The launcher couldn't create a log file - %1.\n\n"
                                 "Make sure you have write permissions to the data folder.\n(%2)\n\n"
                                 "The launcher cannot continue until you fix this problem.")
                                  .arg(error, m_dataPath));
        return false;
    }
    // Relies on `enterDataFolder`, which has set the origin, the root and the current folder.
    const bool isPerUser = m_dataPathOrigin == perUserOrigin;
    m_log.loadRules(QDir::currentPath(), isPerUser, m_applicationRoot);
    return true;
}

void Application::writeLogHeader() const
{
    QList<std::pair<const char*, QString>> facts = {
        {"Version", BuildConfig.printableVersionString()},
        {"Platform", BuildConfig.buildPlatform},
        {"Git commit", BuildConfig.gitCommit},
        {"Git refspec", BuildConfig.gitRefspec},
        {"Compiled for", BuildConfig.systemID()},
        {"Compiled by", BuildConfig.compilerID()},
        {"Build Artifact", BuildConfig.buildArtifact},
        {"Updates Enabled", BuildConfig.updaterEnabled ? "Yes" : "No"},
        {"Work dir before adjustment", m_startFolder},
        {"Work dir after adjustment", QDir::currentPath()},
        {"Adjusted by", m_dataPathOrigin},
        {"Binary path", applicationDirPath()},
        {"Application root path", m_applicationRoot},
    };
    if (!m_options.instanceToLaunch.isEmpty())
        facts += {"ID of instance to launch", m_options.instanceToLaunch};
    if (!m_options.serverToJoin.isEmpty())
        facts += {"Address of server to join", m_options.serverToJoin};
    else if (!m_options.worldToJoin.isEmpty())
        facts += {"Name of the world to join", m_options.worldToJoin};

    // The line breaks of the notice are replaced, so that it stays a single entry of the log.
    qInfo().noquote() << BuildConfig.displayName + ", " + QString(BuildConfig.legalNotice).replace('\n', ", ");
    // The longest label, "Work dir before adjustment", has 26 characters. A width of 27 therefore
    // lines up all colons; a longer label needs a larger one.
    for (const auto& [name, value] : facts)
        qInfo() << qPrintable(QString(name).leftJustified(27) + ':') << value;
    qInfo() << "<> Paths set.";
}

// Leaves the ID of this copy in a file in the data folder. Failures are only logged, and the start
// goes on.
void Application::writeLiveCheck() const
{
    const QByteArray id = localPeerId().toString().toUtf8();
    QFile file("live.check");
    // Without a buffer, a full disk shows up in the result of `write` and not only when the file
    // is closed.
    if (!file.open(QIODevice::WriteOnly | QIODevice::Truncate | QIODevice::Unbuffered)) {
        qWarning() << "Could not open" << file.fileName() << "for writing:" << file.errorString();
        return;
    }
    // Catches an error, for which `write` returns -1, as well as a partial write. The file is then
    // removed, so that nobody reads an incomplete ID.
    if (file.write(id) != id.size()) {
        qWarning() << "Could not write into" << file.fileName() << "error:" << file.errorString();
        file.remove();
    }
}

// The settings come first, as the loop below reads them. That loop in turn has to run before the
// instances are loaded from one of those folders.
void Application::createServices()
{
    m_services = std::make_unique<Services>(*this);
    m_services->createSettings();
    m_pixmapCache = std::make_unique<PixmapCache>();
    qInfo() << "<> Settings loaded.";

    m_services->startNetwork();
    m_services->loadAppearance();
    // Reading these settings gives a sandboxed launcher access to the folders (see `SecurityBookmarkFileAccess`).
    for (const char* id : {"InstanceDir", "CentralModsDir", "IconsDir", "DownloadsDir", "SkinsDir", "JavaDir"})
        m_services->settings()->get(id);
    m_services->loadInstances();
    m_services->loadAccounts();
    m_services->loadHttpMetaCache();
    m_services->loadTranslations();
    m_services->registerTools();
    m_services->updateCapabilities();
}

// Ends in one of three ways: with a launch alone, with the window of an instance, or with the main
// window, to which addresses may be imported.
void Application::performMainStartupAction()
{
    m_status = Initialized;
    // The start goes on to a window if `launchFromMessage` returns false, or if the main window
    // was requested in addition to the launch.
    if (!m_options.instanceToLaunch.isEmpty() && launchFromMessage(m_options.launchMessageArguments()) &&
        !m_options.showMainWindow)
        return;
    // If no instance has this ID, the main window is shown instead.
    if (BaseInstance* const instance = m_services->instances()->getInstanceById(m_options.instanceToShow)) {
        qDebug() << "<> Showing window of instance " << m_options.instanceToShow;
        showInstanceWindow(instance, {});
        return;
    }
    if (AppServices::updaterEnabled())
        m_services->startUpdater(); // first, as the main window listens to the updater
    // The window may exist already, as `mainWindowNeeded` is connected before this runs.
    if (!m_mainWindow) {
        showMainWindow(false);
        qDebug() << "<> Main window shown.";
    }
    if (m_dataPathOrigin == perUserOrigin) // links open the default data folder
        FS::registerUrlScheme(BuildConfig.binaryName, applicationFilePath());
    if (!m_options.urlsToImport.isEmpty()) {
        // Only the log receives the shortened addresses; the import below uses the full ones.
        QList<QUrl> shown;
        for (const QUrl& url : m_options.urlsToImport)
            shown += StringUtils::withoutSecrets(url);
        qDebug() << "<> Importing from url:" << shown;
        // Queued: closing the window could not end the launcher before the event loop runs.
        QTimer::singleShot(0, this, [this] { importUrls(m_options.urlsToImport); });
    }
}

// An empty path stands for the system's key store, any other for a file.
void Application::warnOfUnsavedFile(const QString& path)
{
    if (m_services->isEnding()) // a box would hold up the end of the desktop session
        return;
    const QString title = tr("Changes are not saved");
    const QString text =
        path.isEmpty()
            ? tr("Your system's key store did not take the changes to the launcher's passwords, keys and sign-ins.\n\n"
                 "Make sure that it is there and unlocked. The launcher tries again until it ends; then these changes "
                 "are lost.")
            : tr("The launcher could not save this file:\n%1\n\n"
                 "Make sure that the disk has room and that the file is not write-protected. The launcher "
                 "tries again until it ends; then what you have changed is lost.")
                  .arg(QDir::toNativeSeparators(QFileInfo(path).absoluteFilePath()));
    // After the event loop has ended, a box that does not block would never be drawn. `exec` runs
    // a loop of its own and returns when the player has closed the box, so that `saveBeforeExit`
    // can try again afterwards.
    if (m_hasLeftEventLoop)
        CustomMessageBox::plain(nullptr, title, text, QMessageBox::Warning)->exec();
    else
        CustomMessageBox::showMessage(m_mainWindow, title, text, QMessageBox::Warning);
}

void Application::saveBeforeExit()
{
    // Set before anything is saved, as a failure below can lead to `warnOfUnsavedFile`, which
    // chooses the kind of box by this flag.
    m_hasLeftEventLoop = true;
    m_services->instances()->saveNow();
    // If this attempt fails and is reported, the box holds up the end here. The player can free
    // some space and close it, and the second attempt then writes the file.
    m_services->unsavedFiles()->retry();
    m_services->unsavedFiles()->retry(); // the player may have made room after the first error
}

// For errors that end the start, before services or windows exist. The box therefore has no
// parent, which is why a smart pointer owns it, and `exec` blocks with its own event loop. The
// callers have to return in such a way that the constructor stops.
void Application::showFatalErrorMessage(const QString& title, const QString& text)
{
    m_status = Failed;
    const std::unique_ptr<QMessageBox> box(
        CustomMessageBox::selectable(nullptr, title, text, QMessageBox::Critical, QMessageBox::Ok));
    box->exec();
}
