// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QProcess>

/// A child process that is ended together with all processes that it starts. Many programs are started by a script,
/// which does not pass signals on, so ending the child alone would leave the program running.
///
/// The child has its own session, so Ctrl+C in the launcher's terminal does not reach it.
class ProcessGroup : public QProcess
{
    Q_OBJECT

public:
    explicit ProcessGroup(QObject* parent = nullptr);
    ~ProcessGroup() override;

    /// Makes the system end the child, but not the processes that it started, when the launcher is killed. Call this
    /// before the start.
    void endChildWithLauncher();

public slots:
    // These shadow the slots of QProcess, which signal only the child.
    void terminate();
    void kill();

private:
    bool send(int signal) const;
};
