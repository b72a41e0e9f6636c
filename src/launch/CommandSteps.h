// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "launch/LaunchTask.h"
#include "launch/LoggedProcess.h"

/// Runs a command of the user, with the instance's variables filled in, and fails unless it exits with 0.
class CommandStep : public LaunchStep
{
    Q_OBJECT

public:
    void setWorkingDirectory(const QString& dir) { m_process.setWorkingDirectory(dir); }

    bool canAbort() const override { return true; }

public slots:
    /// Kills the command. The step fails once the process has ended.
    bool abort() override;

protected:
    struct Texts
    {
        QString running; ///< %1 is the command
        QString failed;  ///< %1 is the exit code
        QString succeeded;
    };

    CommandStep(LaunchTask* parent, const QString& command, const Texts& texts);

    void executeTask() override;

private slots:
    void on_state(LoggedProcess::State state);

private:
    LoggedProcess m_process;
    const QString m_command;
    const Texts m_texts;
};

class PreLaunchCommand : public CommandStep
{
    Q_OBJECT

public:
    explicit PreLaunchCommand(LaunchTask* parent);
};

class PostLaunchCommand : public CommandStep
{
    Q_OBJECT

public:
    explicit PostLaunchCommand(LaunchTask* parent);
};

/// Quits the launcher as the last step of a launch. The step succeeds first, as the launcher keeps running when a
/// window refuses to close, such as that of an installation.
class QuitAfterGameStop : public LaunchStep
{
    Q_OBJECT

public:
    using LaunchStep::LaunchStep;

protected:
    void executeTask() override;
};
