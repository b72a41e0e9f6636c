// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/ProcessGroup.h"
#include "launch/MessageLevel.h"

#include <QStringDecoder>

/// A child process that emits its output as complete log lines, and a last line about how it ended. Its `state` shadows
/// that of QProcess, and tells a kill by the player from a crash.
class LoggedProcess : public ProcessGroup
{
    Q_OBJECT

public:
    enum class State { NotRunning, Starting, FailedToStart, Running, Finished, Crashed, Aborted };
    Q_ENUM(State)

    explicit LoggedProcess(QStringConverter::Encoding encoding = QStringConverter::System, QObject* parent = nullptr);
    ~LoggedProcess() override;

    State state() const { return m_state; }
    int exitCode() const { return m_exitCode; }

    /// Whether the child keeps running when this object is deleted; otherwise it is killed.
    void setDetachable(bool detachable) { m_detachable = detachable; }

signals:
    void log(QStringList lines, MessageLevel level);
    void stateChanged(LoggedProcess::State state);

public slots:
    void kill();

private slots:
    void on_stdErr();
    void on_stdOut();
    void on_exit(int exit_code, QProcess::ExitStatus status);
    void on_error(QProcess::ProcessError error);
    void on_stateChange(QProcess::ProcessState state);

private:
    struct Stream
    {
        QStringDecoder decoder;
        QString unfinishedLine;
    };

    static QStringList takeLines(Stream& stream, const QByteArray& data);
    void flush(Stream& stream, MessageLevel level);
    void changeState(State state);

    Stream m_err;
    Stream m_out;
    State m_state = State::NotRunning;
    int m_exitCode = 0;
    bool m_killedByUser = false;
    bool m_detachable = false;
};
