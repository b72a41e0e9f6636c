// SPDX-License-Identifier: GPL-3.0-or-later
#include "launch/LoggedProcess.h"

#include <QDebug>

#include <utility>

// Turns the output of a child process into log lines and the signals of QProcess into one `State`.
// Each output stream has its own decoder and its own unfinished line, so chunks of the two never
// mix. The `on_` slots do the work: output goes through `takeLines`, and the end of the process
// first flushes what is left, then logs how it ended, and changes the state last. Whoever reacts
// to a final state has therefore been sent the whole log.
LoggedProcess::LoggedProcess(QStringConverter::Encoding encoding, QObject* parent)
    : ProcessGroup(parent), m_err{QStringDecoder(encoding), {}}, m_out{QStringDecoder(encoding), {}}
{
    connect(this, &QProcess::readyReadStandardOutput, this, &LoggedProcess::on_stdOut);
    connect(this, &QProcess::readyReadStandardError, this, &LoggedProcess::on_stdErr);
    connect(this, &QProcess::finished, this, &LoggedProcess::on_exit);
    connect(this, &QProcess::errorOccurred, this, &LoggedProcess::on_error);
    connect(this, &QProcess::stateChanged, this, &LoggedProcess::on_stateChange);
}

LoggedProcess::~LoggedProcess()
{
    // The base class may still emit signals when it kills the child, after this class was destroyed.
    disconnect(this);
    // The destructor of QProcess kills a child that it believes to be running; this state makes it
    // leave the child alone.
    if (m_detachable)
        setProcessState(QProcess::NotRunning);
}

void LoggedProcess::kill()
{
    // Set before the kill, because `on_exit` reads it to tell this end from a crash.
    m_killedByUser = true;
    ProcessGroup::kill();
}

void LoggedProcess::on_stdErr()
{
    // The list is empty if the chunk did not complete a line.
    emit log(takeLines(m_err, readAllStandardError()), MessageLevel::StdErr);
}

void LoggedProcess::on_stdOut()
{
    emit log(takeLines(m_out, readAllStandardOutput()), MessageLevel::StdOut);
}

QStringList LoggedProcess::takeLines(Stream& stream, const QByteArray& data)
{
    // The decoder keeps the first bytes of a character that is split between two chunks.
    QString text = stream.decoder(data);
    text.remove('\r');
    const qsizetype end = text.lastIndexOf('\n');
    if (end < 0) {
        stream.unfinishedLine += text;
        return {};
    }
    // With "ab" left over, the chunk "c\nd\ne" gives the lines "abc" and "d" and leaves "e".
    const QString lines = stream.unfinishedLine + text.first(end);
    stream.unfinishedLine = text.sliced(end + 1);
    return lines.split('\n');
}

void LoggedProcess::flush(Stream& stream, MessageLevel level)
{
    // Discards a character whose remaining bytes never came.
    stream.decoder.resetState();
    if (!stream.unfinishedLine.isEmpty())
        emit log({std::exchange(stream.unfinishedLine, {})}, level);
}

void LoggedProcess::on_exit(int exit_code, QProcess::ExitStatus status)
{
    m_exitCode = exit_code;
    flush(m_out, MessageLevel::StdOut);
    flush(m_err, MessageLevel::StdErr);

    // Checked first, since a killed process may also be reported as `CrashExit`.
    if (m_killedByUser) {
        emit log({tr("Process was killed by user.")}, MessageLevel::Error);
        changeState(State::Aborted);
    } else if (status == QProcess::CrashExit) {
        emit log({exit_code == -1 ? tr("Process crashed.") : tr("Process crashed with exitcode %1.").arg(exit_code)},
                 MessageLevel::Launcher);
        changeState(State::Crashed);
    } else {
        emit log({tr("Process exited with code %1.").arg(exit_code)}, MessageLevel::Launcher);
        changeState(State::Finished);
    }
}

void LoggedProcess::on_error(QProcess::ProcessError error)
{
    // After the other errors the process may go on, or `finished` reports its end. A failed start
    // never emits `finished`.
    if (error != QProcess::FailedToStart)
        return;
    emit log({tr("The process failed to start: %1").arg(errorString())}, MessageLevel::Fatal);
    changeState(State::FailedToStart);
}

void LoggedProcess::on_stateChange(QProcess::ProcessState state)
{
    if (state == QProcess::NotRunning)
        return; // handled by on_exit and on_error

    const State next = state == QProcess::Starting ? State::Starting : State::Running;
    const State expected = state == QProcess::Starting ? State::NotRunning : State::Starting;
    // An unexpected order is only logged; the new state is set regardless.
    if (m_state != expected)
        qWarning() << "Wrong state change for process from state" << int(m_state) << "to" << int(next);
    changeState(next);
}

void LoggedProcess::changeState(State state)
{
    if (state == m_state)
        return;
    m_state = state;
    emit stateChanged(m_state);
}
