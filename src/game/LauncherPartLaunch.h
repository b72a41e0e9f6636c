// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "game/GameStep.h"
#include "launch/LoggedProcess.h"

struct AuthSession;
struct MinecraftTarget;

/// Starts the game, and ends when the game does. Java runs a small program of the launcher, which reads a script from
/// its standard input, and then waits for the command to launch the game or to abort.
class LauncherPartLaunch : public GameStep
{
    Q_OBJECT

public:
    explicit LauncherPartLaunch(LaunchTask* parent);

    void setWorkingDirectory(const QString& directory) { m_process.setWorkingDirectory(directory); }
    void setLaunchSession(std::shared_ptr<AuthSession> session) { m_session = std::move(session); }
    void setJoinTarget(std::shared_ptr<MinecraftTarget> target) { m_joinTarget = std::move(target); }

    bool canAbort() const override { return true; }

public slots:
    void proceed() override;
    bool abort() override;

protected:
    void executeTask() override;

private slots:
    void on_state(LoggedProcess::State state);
    void closeWindowsOnSignIn(const QStringList& lines);

private:
    void startProcess(QString program, QStringList arguments);
    void onProcessStarted();
    void recordProcessEnd();
    void fail(const QString& reason);

    LoggedProcess m_process;
    std::shared_ptr<AuthSession> m_session;
    std::shared_ptr<MinecraftTarget> m_joinTarget;
    QString m_launchScript; ///< contains the session's secrets; cleared when it is sent
    QMetaObject::Connection m_signInWatcher;
    bool m_mayProceed = false; ///< the program has its script, and waits for a command
    bool m_gameStarted = false;
};
