// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "game/GameStep.h"
#include "net/Mode.h"

#include <optional>

namespace Meta {
class Version;
}

/// Chooses a Java that fits the game when the player leaves that to the launcher: the managed runtime that the game
/// names, which is downloaded when it is missing, or one that is installed already. An offline launch downloads only
/// when nothing on the machine fits, as there may be a network that never answers. Without a fitting Java, the launch
/// goes on with the default one when none is offered, and ends when the download has failed.
///
/// The choice is kept as long as the game takes that Java. What the player chose stays in any case.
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
    bool takesJavaOfLastLaunch() const;
    void tryNextSource();
    void noJavaFits();

    // The sources of a Java. Each ends this step, or calls `tryNextSource` when it has no Java that fits.
    using Source = void (AutoInstallJava::*)();
    void takeManagedJava();
    void takeListedJava();
    void searchJava();
    void takeDefaultJava();
    void downloadManagedJava();

    void tryNextMajorJava();
    void downloadJava(const std::shared_ptr<Meta::Version>& version, const QString& name);
    void downloadFailed(const QString& reason);
    void setJavaPathFromPartial();

    void setJavaPath(const QString& path);
    void useDefaultJava(const QString& reason);

    /// Runs the task as this step, and ends with it when the player aborts it.
    void follow(const Task::Ptr& task);
    /// Of the managed runtime that the game wants; empty when it names none.
    QString wantedName() const;
    QList<int> compatibleMajors() const;

    const Net::Mode m_mode;
    QList<Source> m_sources; ///< that are still to be tried, in this order
    Task::Ptr m_currentTask;
    qsizetype m_majorIndex = 0;             ///< of the next one to try
    std::optional<QString> m_downloadFault; ///< once something could not be fetched
    const QString m_supportedArchitecture;
};
