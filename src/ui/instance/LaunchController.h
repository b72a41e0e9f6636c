// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "accounts/MinecraftAccount.h"
#include "instances/BaseInstance.h"
#include "launch/LaunchRequest.h"
#include "tasks/Task.h"

#include <QPointer>
#include <QWidget>

#include <memory>
#include <optional>

class BaseProfiler;
class BaseProfilerFactory;
class LaunchTask;
struct AuthSession;

/// Controls one launch, from the player's click to the end of the game: chooses the account, shows the log, and waits
/// for a profiler. Each object is used once. The launch ends when the instance is deleted.
class LaunchController : public Task
{
    Q_OBJECT

public:
    explicit LaunchController(const LaunchRequest& request);

    /// Null after the instance was deleted.
    BaseInstance* instance() const { return m_instance; }
    /// Null starts the game without a profiler.
    void setProfiler(std::shared_ptr<BaseProfilerFactory> profiler) { m_profiler = std::move(profiler); }
    /// Sets the parent of message boxes. It can change during the launch.
    void setParentWidget(QWidget* widget) { m_parentWidget = widget; }

public slots:
    /// Asks for confirmation, and kills the game. Does nothing during the sign-in, which has its own dialogs to cancel.
    bool abort() override;

protected:
    void executeTask() override;

private slots:
    void readyForLaunch();
    void onSucceeded();
    void onFailed(const QString& reason);
    void onProgressRequested(Task* task);

private:
    enum class LaunchDecision { Undecided, Continue, Abort };

    void login();
    void decideAccount();
    LaunchDecision decideLaunchMode();
    bool refreshAccount();
    bool runWithProgressDialog(const Task::Ptr& task);
    bool reauthenticateAccount(const QString& reason);
    bool createMinecraftProfile();
    std::optional<QString> askOfflineName(const QString& suggestion);

    void launchInstance();
    void prependDiagnosticSteps();
    void launchAfterConfirmation(BaseProfiler* profiler, const QString& message);
    void failProfiling(QWidget* parent, const QString& title, const QString& text);
    void failWithMessage(const QString& reason);

    const QPointer<BaseInstance> m_instance;
    const LaunchMode m_wantedMode;
    const std::shared_ptr<MinecraftTarget> m_targetToJoin;
    MinecraftAccount::Ptr m_accountToUse;
    const QString m_offlineName; ///< if empty, the player is asked for a name

    LaunchMode m_actualMode = LaunchMode::Normal;
    std::shared_ptr<BaseProfilerFactory> m_profiler;
    QPointer<QWidget> m_parentWidget;
    std::shared_ptr<AuthSession> m_session;
    QPointer<LaunchTask> m_launchTask; ///< owned by the instance
};
