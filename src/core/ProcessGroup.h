// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QProcess>

/// A child process together with all that it starts. Many programs are started by a script, which does not pass signals
/// on: to end the child alone would leave the program running.
///
/// The group has no terminal, so what is typed into the launcher's does not reach it.
class ProcessGroup : public QProcess
{
    Q_OBJECT

public:
    explicit ProcessGroup(QObject* parent = nullptr);
    ~ProcessGroup() override;

    /// To be called before the start: the system ends the child when the launcher is killed. What the child has started
    /// goes on then.
    void endWithLauncher();

public slots:
    // These hide the slots of the base, which reach the child alone.
    void terminate();
    void kill();

private:
    bool send(int signal) const;
};
