// SPDX-License-Identifier: GPL-3.0-or-later
#include "app/Application.h"

#include "accounts/AccountList.h"
#include "app/LocalPeer.h"
#include "app/Services.h"
#include "core/BuildConfig.h"
#include "core/Json.h"
#include "core/SettingsObject.h"
#include "instances/InstanceList.h"
#include "launch/LaunchRequest.h"
#include "launch/LaunchTask.h"
#include "launch/LogModel.h"
#include "launch/MinecraftTarget.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/common/InstanceGuards.h"
#include "ui/common/WindowState.h"
#include "ui/instance/InstanceWindow.h"
#include "ui/instance/LaunchController.h"
#include "ui/instance/ViewLogWindow.h"
#include "ui/main/MainWindow.h"
#include "ui/settings/SetupWizard.h"

#include <QFileOpenEvent>
#include <QScopeGuard>

namespace {

// Opens and raises the windows, launches and stops games, and handles system events and messages
// from later starts. Windows and launches are counted, and when the last one ends while no wizard
// is open, `leave` stops the event loop. Each instance has a record by its id, which links its
// window to the controller of its launch, so that the controller's dialogs get a parent that still
// exists. Messages pass through `messageReceived` to the same methods that the windows use, such
// as `showMainWindow` and `launch`.
void raiseWindow(QWidget* window)
{
    window->setWindowState(window->windowState() & ~Qt::WindowMinimized);
    window->raise();
    window->activateWindow();
}

} // namespace

template <typename Window, typename Handler>
void Application::trackWindow(Window* window, const Handler& onClosing)
{
    ++m_openWindows;
    // Holds a copy of `onClosing`, as it runs long after this call. The pointer to the window is
    // cleared first, because `on_windowClose` may already end the launcher.
    const auto handler = [=, this] {
        onClosing();
        on_windowClose();
    };
    connect(window, &Window::isClosing, this, handler, Qt::SingleShotConnection); // slow windows may emit it twice
    connect(window, &QObject::destroyed, &m_endedLogs, &EndedLogs::limit, Qt::QueuedConnection); // pages still exist
}

bool Application::raiseSetupWizard()
{
    if (!m_setupWizard)
        return false;
    raiseWindow(m_setupWizard);
    if (QWidget* const dialog = activeModalWidget()) // the wizard may be behind its sign-in dialog
        raiseWindow(dialog);
    return true;
}

MainWindow* Application::showMainWindow(bool minimized)
{
    // `minimized` only counts for a new window. One that exists is restored and raised even if the
    // caller passes true.
    if (m_mainWindow) {
        raiseWindow(m_mainWindow);
        return m_mainWindow;
    }
    m_mainWindow = new MainWindow;
    m_mainWindow->restoreState(WindowState::stored("MainWindowState"));
    m_mainWindow->updateMainToolBar(); // the stored state may hide the only bar
    WindowState::restoreGeometry(*m_mainWindow, "MainWindowGeometry");
    m_mainWindow->showTarnwickHome();
    connect(m_services.get(), &AppServices::updateAllowedChanged, m_mainWindow, &MainWindow::updatesAllowedChanged);
    trackWindow(m_mainWindow, [this] { m_mainWindow = nullptr; });
    if (minimized)
        m_mainWindow->showMinimized();
    else
        m_mainWindow->show();
    m_mainWindow->checkInstancePathForProblems();
    return m_mainWindow;
}

InstanceWindow* Application::showInstanceWindow(BaseInstance* instance, const QString& openPage)
{
    if (!instance)
        return nullptr;
    // The main window has the first choice. Only if it does not take the instance is a separate
    // window opened or raised.
    if (m_mainWindow && m_mainWindow->showTarnwickInstance(instance, openPage)) {
        raiseWindow(m_mainWindow);
        return nullptr;
    }
    // Creates an empty record for a new id. The handler below may keep a reference to it, since
    // entries of a `std::map` stay in place when others are added, and none is removed.
    InstanceRecord& record = m_instanceRecords[instance->id()];
    InstanceWindow*& window = record.window;
    if (window) {
        raiseWindow(window);
    } else {
        window = new InstanceWindow(instance);
        trackWindow(window, [this, &record] {
            record.window = nullptr;
            // A launch outlives the window that showed it. Its dialogs move to the main window, or
            // get no parent if that is closed too.
            if (record.controller)
                record.controller->setParentWidget(m_mainWindow);
        });
    }
    if (!openPage.isEmpty())
        window->selectPage(openPage);
    if (record.controller)
        record.controller->setParentWidget(window);
    return window;
}

bool Application::showSettingsInMainWindow(const QString& openPage)
{
    if (!m_mainWindow || !m_mainWindow->showTarnwickSettings(openPage))
        return false;
    raiseWindow(m_mainWindow);
    return true;
}

ViewLogWindow* Application::showLogWindow()
{
    if (m_logWindow) {
        raiseWindow(m_logWindow);
        return m_logWindow;
    }
    m_logWindow = new ViewLogWindow;
    trackWindow(m_logWindow, [this] { m_logWindow = nullptr; });
    return m_logWindow;
}

bool Application::launch(const LaunchRequest& request)
{
    BaseInstance* const instance = request.instance;
    if (!instance)
        return false;
    if (refuseDuringUpdate(*instance, m_mainWindow))
        return false;
    // A running game shows its console. An instance that is not running but can be edited opens at
    // the default page, where the player can see what is wrong. One that can be neither launched
    // nor edited gives false, and nothing opens.
    if (!instance->canLaunch()) {
        if (!instance->isRunning() && !instance->canEdit())
            return false;
        showInstanceWindow(instance, instance->isRunning() ? "console" : "");
        return true;
    }

    const QString id = instance->id();
    // Saving may let other code run, in which the instance is deleted. The id is therefore copied
    // beforehand, and the pointer is checked after both saves, before `instance` is used again.
    const QPointer<BaseInstance> stillThere = instance;
    if (m_mainWindow && !m_mainWindow->savePagesOf(instance))
        return false;
    InstanceWindow* const window = m_instanceRecords[id].window;
    if ((window && !window->saveAll()) || !stillThere)
        return false;
    InstanceRecord& record = m_instanceRecords[id];
    // Checked only after saving, as another launch of this instance may have begun in the
    // meantime. Replacing its controller here would destroy it while it works.
    if (record.controller) {
        qWarning() << "Instance" << id << "is being launched already.";
        return false;
    }

    record.controller = std::make_unique<LaunchController>(request);
    LaunchController* const controller = record.controller.get();
    controller->setProfiler(m_services->profilers().value(instance->settings()->get("Profiler").toString()));
    controller->setParentWidget(record.window ? static_cast<QWidget*>(record.window) : m_mainWindow);
    connect(controller, &Task::finished, this, [this, controller] { controllerFinished(controller); });
    // Counted before the task starts, so the launcher stays open and updates are blocked from this
    // moment, not from when the game appears. `controllerFinished` takes it back.
    addRunningInstance();
    // Queued, so the controller cannot finish before this method has returned to its caller.
    QMetaObject::invokeMethod(controller, &Task::start, Qt::QueuedConnection);
    return true;
}

bool Application::kill(BaseInstance* instance)
{
    if (!instance->isRunning()) {
        qWarning() << "Attempted to kill instance" << instance->id() << ", which isn't running.";
        return false;
    }
    // The result comes from the controller: if `abort` refuses, the game keeps running and the
    // caller gets false.
    const auto& controller = m_instanceRecords[instance->id()].controller;
    return !controller || controller->abort();
}

void Application::controllerFinished(LaunchController* controller)
{
    // Search by controller, as the instance may have been deleted.
    const auto found = std::find_if(m_instanceRecords.begin(), m_instanceRecords.end(),
                                    [&](const auto& entry) { return entry.second.controller.get() == controller; });
    // The record gives up its controller below, so a second `finished` from the same one ends here
    // and does not lower the count twice.
    if (found == m_instanceRecords.end())
        return;
    InstanceRecord& record = found->second;
    const bool succeeded = controller->wasSuccessful();
    BaseInstance* const instance = controller->instance();
    // Closes later, when the controller is out of the record and the game is no longer counted.
    // Until then the open window keeps `shouldExitNow` false, so the exit follows from
    // `on_windowClose`.
    if (succeeded && record.window && instance && instance->settings()->get("AutoCloseConsole").toBool())
        QMetaObject::invokeMethod(record.window, &QWidget::close, Qt::QueuedConnection);
    record.controller.release()->deleteLater(); // the controller is still emitting `finished`
    if (LaunchTask* const launch = instance ? instance->getLaunchTask() : nullptr)
        m_endedLogs.add(launch->getLogModel().get(), instance->gameRoot());
    subRunningInstance();
    // Reached with true only when no window is open, as after a launch from a shortcut. The exit
    // code then tells whether the launch succeeded: 0 or 1.
    if (shouldExitNow()) {
        m_status = succeeded ? Succeeded : Failed;
        leave(succeeded ? 0 : 1);
    }
}

void Application::addRunningInstance()
{
    // Only the step from 0 to 1 is announced. With two games, the counts 1, 2, 1, 0 emit false at
    // the first and true at the last.
    if (++m_runningInstances == 1)
        emit m_services->updateAllowedChanged(false);
}

void Application::subRunningInstance()
{
    if (--m_runningInstances == 0)
        emit m_services->updateAllowedChanged(true);
}

void Application::on_windowClose()
{
    --m_openWindows;
    if (shouldExitNow())
        leave(0);
}

bool Application::event(QEvent* event)
{
    if (event->type() == QEvent::ApplicationStateChange) {
        const Qt::ApplicationState state = static_cast<QApplicationStateChangeEvent*>(event)->applicationState();
        // A switch from another program goes from inactive to active and is no click. Only active
        // followed by active again counts as one.
        if (state == Qt::ApplicationActive && m_previousState == Qt::ApplicationActive)
            emit clickedOnDock();
        m_previousState = state;
    } else if (event->type() == QEvent::FileOpen && m_services) {
        importUrls({static_cast<QFileOpenEvent*>(event)->url()});
    } else if (event->type() == QEvent::Quit && m_setupWizard) {
        // Must come before the base class handles the event, which closes the windows. Otherwise
        // `finished` would continue the start in the middle of quitting.
        m_setupWizard->disconnect(this); // closing the wizard is no answer when the launcher quits
        const bool isHandled = QApplication::event(event);
        if (!event->isAccepted()) // the wizard stays open while it downloads a Java
            connect(m_setupWizard, &QDialog::finished, this, &Application::setupWizardFinished);
        return isHandled;
    }
    return QApplication::event(event);
}

void Application::importUrls(const QList<QUrl>& urls)
{
    if (m_setupWizard) {
        // The sign-in of the wizard may wait for a link. All other links wait for the main window.
        for (const QUrl& url : urls) {
            // A link that the sign-in does not take is stored in the start options instead of
            // being lost.
            if (!m_services->handleOAuthReply(url))
                m_options.urlsToImport += url;
        }
        return;
    }
    if (!m_mainWindow)
        showMainWindow(false);
    m_mainWindow->processURLs(urls);
}

/// Handles a message from a later start of the launcher.
void Application::messageReceived(const QByteArray& message)
{
    ApplicationMessage received;
    try {
        received.parse(message);
    } catch (const Json::JsonException&) {
        // The command stays empty, which is reported below.
    }

    // Wayland only raises a window with the token that the desktop gave to the later copy. Qt reads the token from the
    // environment. Removed in the event loop, as `queueWarning` shows its window there.
    qputenv("XDG_ACTIVATION_TOKEN", received.args.value("activationToken").toUtf8());
    // Runs on every way out of this method. Its timer is queued after the one of `queueWarning`,
    // so the token is still set when that window opens.
    const auto removeToken =
        qScopeGuard([this] { QTimer::singleShot(0, this, [] { qunsetenv("XDG_ACTIVATION_TOKEN"); }); });

    const QString url = received.args.value("url");
    // Before the start is complete, only a link with the launcher's own scheme passes, and only
    // once the services exist. Everything else is dropped.
    if (m_status != Initialized) {
        // The browser may complete a sign-in while the setup wizard is still open.
        const bool isOwnLink = m_services && received.command == "import" && !url.isEmpty() &&
                               AppServices::normalizeImportUrl(url).scheme() == BuildConfig.binaryName;
        if (!isOwnLink) {
            qDebug() << "Received message" << ApplicationMessage::loggable(message)
                     << "while still initializing. It will be ignored.";
            raiseSetupWizard(); // the player has to answer its questions first
            return;
        }
    }

    if (received.command == "activate") {
        showMainWindow(false);
    } else if (received.command == "import") {
        if (url.isEmpty())
            qWarning() << "Received" << received.command << "message without a zip path/URL.";
        else
            importUrls({AppServices::normalizeImportUrl(url)});
    } else if (received.command == "launch") {
        if (received.args.value("id").isEmpty())
            qWarning() << "Launch command called without an instance ID...";
        else
            launchFromMessage(received.args);
    } else {
        qWarning() << "Received invalid message" << ApplicationMessage::loggable(message);
    }
}

bool Application::launchFromMessage(const QMap<QString, QString>& args)
{
    const QString id = args.value("id");
    BaseInstance* const instance = m_services->instances()->getInstanceById(id);
    if (!instance) {
        qWarning() << "Launch command requires an valid instance ID. " << id << "resolves to nothing.";
        queueWarning(tr("Instance not found"),
                     tr("The instance that was to be launched is not there any more.\n\n"
                        "It may have been deleted, or the launcher uses another folder for its instances now. If "
                        "you have used a shortcut, make a new one for the instance that you want to play."));
        return false;
    }
    qDebug() << "<> Instance" << id << "launching";

    LaunchRequest request{instance};
    const QString server = args.value("server");
    // A server wins over a world. With an empty `server` and the world "Home", the target is
    // "Home", and the second argument of `parse` is true to mark it as a world.
    const QString target = server.isEmpty() ? args.value("world") : server;
    if (!target.isEmpty()) {
        qDebug() << (server.isEmpty() ? "   Launching with world" : "   Launching with server") << target;
        request.target = std::make_shared<MinecraftTarget>(MinecraftTarget::parse(target, server.isEmpty()));
    }
    const QString profile = args.value("profile");
    if (!profile.isEmpty()) {
        request.account = m_services->accounts()->getAccountByProfileName(profile);
        // Stops here, as an empty account in the request would hide that the chosen one is gone.
        if (!request.account) {
            qWarning() << "Launch command requires the specified profile to be valid. " << profile
                       << "does not resolve to any account.";
            queueWarning(tr("Account not found"),
                         tr("\"%1\" was to be launched with the account \"%2\", which is not there any more.\n\n"
                            "The player may have got a new name, or the account was removed. If you have used a "
                            "shortcut, make a new one with the account that you want.")
                             .arg(instance->name(), profile));
            return false;
        }
        qDebug() << "   Launching with account" << profile;
    }
    if (args.value("offline_enabled") == "true")
        request.mode = LaunchMode::Offline;
    request.offlineName = args.value("offline_name");
    launch(request);
    // `launch` has already counted the game or opened a window if it could, so this is false only
    // if nothing keeps the launcher open.
    return !shouldExitNow();
}

/// Shows the message above the main window, where the player can continue. Queued, as a start opens that window later.
void Application::queueWarning(const QString& title, const QString& text)
{
    // Copies both texts, as the caller's strings are gone when the timer fires.
    QTimer::singleShot(0, this, [=, this] {
        CustomMessageBox::showMessage(showMainWindow(false), title, text, QMessageBox::Warning);
    });
}
