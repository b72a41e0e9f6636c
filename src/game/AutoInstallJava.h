// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "game/GameStep.h"
#include "net/Mode.h"

namespace Meta {
class Version;
}

/// Chooses a Java that fits the game when the player leaves that to the launcher: one that is installed already, or the
/// managed runtime that the game names, which is downloaded when it is missing. Without a fitting one the launch goes
/// on with the default Java; only a failed download ends it.
class AutoInstallJava : public GameStep
{
    Q_OBJECT

public:
    explicit AutoInstallJava(LaunchTask* parent, Net::Mode mode = Net::Mode::Online);

    bool canAbort() const override { return m_currentTask && m_currentTask->canAbort(); }

public slots:
    bool abort() override;
    void proceed() override;

protected:
    void executeTask() override;

private:
    void detectJava();
    void useDetectedJava();

    void findManagedJava();
    void tryNextMajorJava();
    void downloadJava(const std::shared_ptr<Meta::Version>& version, const QString& name);
    void downloadFailed(const QString& reason);
    void setJavaPathFromPartial();

    void setJavaPath(const QString& path);
    void useDefaultJava(const QString& reason);

    /// Shows the task as this step, and ends with it when the player aborts it.
    void follow(const Task::Ptr& task);
    /// Of the managed runtime that the game wants; empty when it names none.
    QString wantedName() const;
    QList<int> compatibleMajors() const;

    const Net::Mode m_mode; ///< offline, a download is tried all the same, as there may be a network
    Task::Ptr m_currentTask;
    qsizetype m_majorIndex = 0; ///< of the next one to try
    const QString m_supportedArchitecture;
};
