// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "game/GameStep.h"
#include "net/Mode.h"

#include <QDateTime>

#include <optional>

namespace Meta {
class Version;
}

/// Chooses a compatible Java when the player leaves that to the launcher: the managed runtime that the game names,
/// downloaded if it is missing, or an installed one. An offline launch only downloads when no installed Java is
/// compatible, as the network may never answer. Without a compatible Java, the launch fails if a download has failed,
/// and otherwise uses the default one.
///
/// Later launches keep the choice while that Java is compatible. A Java that the player has chosen is always kept.
class AutoInstallJava : public GameStep
{
    Q_OBJECT

public:
    explicit AutoInstallJava(LaunchTask* parent, Net::Mode mode = Net::Mode::Online);

    bool canAbort() const override { return true; }

public slots:
    bool abort() override;
    void proceed() override;

protected:
    void executeTask() override;

private:
    bool isLastJavaCompatible() const;
    void tryNextSource();
    void useDefaultJavaOrFail();

    // The sources of a Java. Each ends this step, or calls `tryNextSource` when it has no Java that fits.
    using Source = void (AutoInstallJava::*)();
    void tryManagedJava();
    void chooseDetectedJava();
    void detectInstalledJava();
    void tryJavaFromSettings();
    void downloadManagedJava();

    void tryJavaAt(const QString& path);
    void tryNextMajorJava();
    void downloadJava(const std::shared_ptr<Meta::Version>& version, const QString& name);
    void downloadFailed(const QString& reason);
    void setJavaPathFromPartial();

    void setJavaPath(const QString& path);
    void fallBackToDefaultJava(const QString& reason);

    /// Runs the task, with its progress shown as that of this step. If the task is aborted, so is this step.
    void runSubtask(const Task::Ptr& task);
    /// Returns the name of the managed runtime that the game wants. Empty when the game names none.
    QString requiredRuntimeName() const;
    QList<int> compatibleMajors() const;

    const Net::Mode m_mode;
    QList<Source> m_sources; ///< the ones not tried yet, in order
    Task::Ptr m_currentTask;
    /// The last change of the managed Java that `tryManagedJava` has rejected. Invalid when there was none.
    QDateTime m_rejectedJavaTime;
    qsizetype m_majorIndex = 0;             ///< of the next major version to try
    std::optional<QString> m_downloadFault; ///< the error message of the last failed download
    const QString m_supportedArchitecture;
};
