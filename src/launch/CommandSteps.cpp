// SPDX-License-Identifier: GPL-3.0-or-later
#include "launch/CommandSteps.h"

#include "launch/LaunchHost.h"
#include "launch/PlayerCommand.h"

#include <QCoreApplication>

// Runs a command of the user as a step of the launch. `executeTask` logs the command, splits it
// into a program and its arguments and starts the process, whose state changes then arrive in
// `on_state`, which ends the step. The commands before and after the game differ only in the
// setting they read and in their texts. The last class here ends the application instead of
// running a process.
CommandStep::CommandStep(LaunchTask* parent, const QString& command, const Texts& texts)
    : LaunchStep(parent), m_command(command), m_texts(texts)
{
    connect(&m_process, &LoggedProcess::log, this, &LaunchStep::logLines);
    connect(&m_process, &LoggedProcess::stateChanged, this, &CommandStep::on_state);
}

void CommandStep::executeTask()
{
    // This text is only for the log, as the process is started from the words of `m_command`.
    // Passing false selects `createEnvironment()`, which the process gets as well.
    emit logLine(m_texts.running.arg(m_parent->substituteVariables(m_command, false)), MessageLevel::Launcher);

    const QProcessEnvironment environment = m_parent->instance()->createEnvironment(); // contains the chosen Java
    QStringList words = wordsOfCommand(m_command, environment, &QProcess::splitCommand);
    if (words.isEmpty()) { // only blanks
        emitSucceeded();
        return;
    }
    const QString program = words.takeFirst();
    m_process.setProcessEnvironment(environment);
    m_process.start(program, words);
}

void CommandStep::on_state(LoggedProcess::State state)
{
    switch (state) {
    case LoggedProcess::State::NotRunning:
    case LoggedProcess::State::Starting:
    case LoggedProcess::State::Running:
        return;
    case LoggedProcess::State::Finished:
        // Only exit code 0 counts as success; any other code joins the failures below.
        if (m_process.exitCode() == 0) {
            emit logLine(m_texts.succeeded, MessageLevel::Launcher);
            emitSucceeded();
            return;
        }
        break;
    case LoggedProcess::State::FailedToStart:
    case LoggedProcess::State::Crashed:
    case LoggedProcess::State::Aborted:
        break;
    }
    const QString error = m_texts.failed.arg(m_process.exitCode());
    // Logged before the step fails: the fatal level tells the launch that the fault is in the log
    // already, so it adds no line of its own.
    emit logLine(error, MessageLevel::Fatal);
    emitFailed(error);
}

bool CommandStep::abort()
{
    const LoggedProcess::State state = m_process.state();
    // The step does not end here but in `on_state`, once the process reports its end.
    if (state == LoggedProcess::State::Starting || state == LoggedProcess::State::Running)
        m_process.kill();
    return true;
}

PreLaunchCommand::PreLaunchCommand(LaunchTask* parent)
    : CommandStep(parent, parent->instance()->getPreLaunchCommand(),
                  {tr("Running Pre-Launch command: %1"), tr("Pre-Launch command failed with code %1.\n\n"),
                   tr("Pre-Launch command ran successfully.\n\n")})
{
}

PostLaunchCommand::PostLaunchCommand(LaunchTask* parent)
    : CommandStep(parent, parent->instance()->getPostExitCommand(),
                  {tr("Running Post-Launch command: %1"), tr("Post-Launch command failed with code %1.\n\n"),
                   tr("Post-Launch command ran successfully.\n\n")})
{
}

void QuitAfterGameStop::executeTask()
{
    // As the last step, this lets the launch finalize its steps and mark the instance as stopped
    // before the application is asked to quit.
    emitSucceeded();
    QCoreApplication::quit();
}
