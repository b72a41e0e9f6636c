// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "app/LauncherLog.h"
#include "app/StartOptions.h"
#include "launch/EndedLogs.h"

#include <QApplication>
#include <QMap>

#include <map>
#include <memory>

class BaseInstance;
class InstanceWindow;
class LaunchController;
class LocalPeer;
class MainWindow;
class PixmapCache;
class Services;
class SetupWizard;
class ViewLogWindow;
struct LaunchRequest;

/// The running launcher. Its constructor does the whole start: it enters the data folder, passes the command to a
/// launcher that already uses this folder, or else opens the log, creates the services and shows the first window.
/// `status` has the result. If that window is the setup wizard, the start continues afterwards.
///
/// Then manages the windows and the running games, and ends when there are none.
class Application : public QApplication
{
    Q_OBJECT

public:
    enum Status {
        StartingUp,
        Failed,
        Succeeded, ///< nothing is left to do
        Initialized
    };

    Application(int& argc, char** argv);
    ~Application() override;

    /// Prints the help or the version if the command line asks for it, and then ends the process.
    static void printHelpOrVersion(int argc, char** argv);

    Status status() const { return m_status; }
    LogModel* logModel() const { return m_log.model(); }

    // Each of these raises the window if it is already open.
    MainWindow* showMainWindow(bool minimized);
    /// Returns null when the main window shows the instance.
    InstanceWindow* showInstanceWindow(BaseInstance* instance, const QString& openPage);
    ViewLogWindow* showLogWindow();
    /// Returns false when the main window has no place for the settings.
    bool showSettingsInMainWindow(const QString& openPage);

    /// Returns whether the launch has begun, or a window has opened that shows why it cannot.
    bool launch(const LaunchRequest& request);
    /// Returns false when the game keeps running.
    bool kill(BaseInstance* instance);
    bool updatesAreAllowed() const { return m_runningInstances == 0; }
    bool shouldExitNow() const { return !m_setupWizard && m_openWindows == 0 && m_runningInstances == 0; }

signals:
    /// Emitted when the player clicks the icon in the Dock while the launcher is already in front.
    void clickedOnDock();

protected:
    bool event(QEvent* event) override;

private slots:
    void messageReceived(const QByteArray& message);
    void setupWizardFinished(int result);

private:
    struct InstanceRecord
    {
        InstanceWindow* window = nullptr;
        std::unique_ptr<LaunchController> controller; ///< null when no launch is going on
    };

    static void setIdentity();

    // The steps of the start. One that ends the start sets the status, and shows any error.
    bool enterDataFolder();
    bool forwardToRunningCopy();
    bool deliver(const QString& command, QMap<QString, QString> args);
    bool openLog();
    void writeLogHeader() const;
    void writeLiveCheck() const;
    void createServices();
    bool createSetupWizard();
    void performMainStartupAction();

    /// Leaves the event loop. From now on, later starts wait until this process has ended.
    void leave(int code);
    /// Returns false when none is open.
    bool raiseSetupWizard();
    void warnOfUnsavedFile(const QString& path);
    void saveBeforeExit();
    void showFatalErrorMessage(const QString& title, const QString& text);
    void importUrls(const QList<QUrl>& urls);
    /// `args` are those of the message "launch". Returns false if nothing is shown to the player yet.
    bool launchFromMessage(const QMap<QString, QString>& args);
    void queueWarning(const QString& title, const QString& text);
    void controllerFinished(LaunchController* controller);
    /// Counts the window as open until it closes. Then calls `onClosing`.
    template <typename Window, typename Handler>
    void trackWindow(Window* window, const Handler& onClosing);
    void on_windowClose();
    void addRunningInstance();
    void subRunningInstance();

    Status m_status = StartingUp;
    StartOptions m_options;
    QString m_startFolder;
    QString m_applicationRoot;
    QString m_dataPath; ///< as it was chosen, for messages; the working directory is the same folder
    const char* m_dataPathOrigin = nullptr;

    LauncherLog m_log;
    std::unique_ptr<LocalPeer> m_peer;
    std::unique_ptr<Services> m_services;
    std::unique_ptr<PixmapCache> m_pixmapCache;

    SetupWizard* m_setupWizard = nullptr; ///< null when closed
    MainWindow* m_mainWindow = nullptr;
    ViewLogWindow* m_logWindow = nullptr;
    std::map<QString, InstanceRecord> m_instanceRecords; ///< by id; never removed, as windows point to them
    EndedLogs m_endedLogs;
    qint64 m_openWindows = 0;
    qint64 m_runningInstances = 0;
    bool m_hasLeftEventLoop = false; ///< no event loop runs any more, so a message box has to run its own
    Qt::ApplicationState m_previousState = Qt::ApplicationInactive;
};
