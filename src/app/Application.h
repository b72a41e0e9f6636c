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

/// The running launcher. Its constructor is the whole start: it enters the data folder, hands the command over to a
/// copy that already serves that folder, opens the log, makes the services and ends with the first window.
/// `status` tells what came of it. Where that is the first-run wizard, the start goes on when the player is done there.
///
/// From then on it keeps the windows and the running games, and ends when there is neither.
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

    /// Ends the process when help or the version is asked for.
    static void answerWithoutDisplay(int argc, char** argv);

    Status status() const { return m_status; }
    LogModel* logModel() const { return m_log.model(); }

    // Each raises the window when it is open already.
    MainWindow* showMainWindow(bool minimized);
    /// Null when the main window shows the instance.
    InstanceWindow* showInstanceWindow(BaseInstance* instance, const QString& openPage);
    ViewLogWindow* showLogWindow();
    /// False when the main window has no place for the settings.
    bool showSettingsInMainWindow(const QString& openPage);

    /// Whether a launch began, or a window opened that shows why not.
    bool launch(const LaunchRequest& request);
    /// False when the game goes on.
    bool kill(BaseInstance* instance);
    bool updatesAreAllowed() const { return m_runningInstances == 0; }
    bool shouldExitNow() const { return !m_setupWizard && m_openWindows == 0 && m_runningInstances == 0; }

signals:
    /// The icon in the Dock was clicked while the launcher was already in front.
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

    // The steps of the start. Those that answer false have told why and set the status.
    bool enterDataFolder();
    bool handOver();
    bool deliver(const QString& command, const QMap<QString, QString>& args);
    bool openLog();
    void logBanner() const;
    void writeLiveCheck() const;
    void createServices();
    bool createSetupWizard();
    void performMainStartupAction();

    /// Leaves the event loop. Later starts wait from now on until this copy has ended.
    void leave(int code);
    /// False when none is open.
    bool raiseSetupWizard();
    void showUnsavedFile(const QString& path);
    void saveAtLast();
    void showFatalErrorMessage(const QString& title, const QString& text);
    void importUrls(const QList<QUrl>& urls);
    /// `args` are those of the message "launch". False when the player sees nothing of it yet.
    bool launchAsAsked(const QMap<QString, QString>& args);
    void tellWhatIsMissing(const QString& title, const QString& text);
    void controllerFinished(LaunchController* controller);
    /// The window counts as open until it closes, which calls `onClosing`.
    template <typename Window, typename Handler>
    void countWindow(Window* window, const Handler& onClosing);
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

    SetupWizard* m_setupWizard = nullptr; ///< while it is open
    MainWindow* m_mainWindow = nullptr;
    ViewLogWindow* m_logWindow = nullptr;
    std::map<QString, InstanceRecord> m_instanceRecords; ///< by id; they stay, as windows point to them
    EndedLogs m_endedLogs;
    qint64 m_openWindows = 0;
    qint64 m_runningInstances = 0;
    bool m_isEnding = false; ///< no event loop runs any more, so a message box has to run its own
    Qt::ApplicationState m_previousState = Qt::ApplicationInactive;
};
