// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "app/LauncherLog.h"
#include "app/StartOptions.h"

#include <QApplication>

#include <memory>

class LocalPeer;
class MainWindow;
class PixmapCache;
class Services;

/// The running launcher. Its constructor is the whole start: it enters the data folder, hands the command over to a
/// copy that already serves that folder, opens the log, makes the services and ends with the first window.
/// `status` tells what came of it.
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

    MainWindow* showMainWindow(bool minimized);
    /// The launcher ends when the last of its windows has closed.
    bool shouldExitNow() const { return m_openWindows == 0; }

signals:
    /// The icon in the Dock was clicked while the launcher was already in front.
    void clickedOnDock();

protected:
    bool event(QEvent* event) override;

private slots:
    void messageReceived(const QByteArray& message);
    void on_windowClose();

private:
    static void setIdentity();

    // The steps of the start. Those that answer false have told why and set the status.
    bool enterDataFolder();
    bool handOver();
    bool openLog();
    void logBanner() const;
    void writeLiveCheck() const;
    void createServices();
    bool createSetupWizard();
    void performMainStartupAction();

    void showFatalErrorMessage(const QString& title, const QString& text);
    void importUrls(const QList<QUrl>& urls);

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

    MainWindow* m_mainWindow = nullptr;
    qint64 m_openWindows = 0;
    Qt::ApplicationState m_previousState = Qt::ApplicationInactive;
};
