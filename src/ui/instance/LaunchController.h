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

/// One launch, from the player's wish to the end of the game: settles with which account, shows the log, waits for a
/// profiler. It is used once. Its instance may vanish meanwhile, which ends it, too.
class LaunchController : public Task
{
    Q_OBJECT

public:
    explicit LaunchController(const LaunchRequest& request);

    /// Null once that has vanished.
    BaseInstance* instance() const { return m_instance; }
    /// Null to start without one.
    void setProfiler(std::shared_ptr<BaseProfilerFactory> profiler) { m_profiler = std::move(profiler); }
    /// For questions. It may change while the launch goes on.
    void setParentWidget(QWidget* widget) { m_parentWidget = widget; }

public slots:
    /// Asks the player before a game is killed. Until there is one, the launch goes on: its own dialogs end it.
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
    bool waitFor(const Task::Ptr& task);
    bool reauthenticateAccount(const QString& reason);
    bool setUpProfile();
    std::optional<QString> askOfflineName(const QString& suggestion);

    void launchInstance();
    void prependDiagnostics();
    void waitForProfiler(BaseProfiler* profiler, const QString& message);
    void failProfiling(QWidget* parent, const QString& title, const QString& text);
    void failWithMessage(const QString& reason);

    const QPointer<BaseInstance> m_instance;
    const LaunchMode m_wantedMode;
    const std::shared_ptr<MinecraftTarget> m_targetToJoin;
    MinecraftAccount::Ptr m_accountToUse;
    const QString m_offlineName; ///< the player is asked when it is empty

    LaunchMode m_actualMode = LaunchMode::Normal;
    std::shared_ptr<BaseProfilerFactory> m_profiler;
    QPointer<QWidget> m_parentWidget;
    std::shared_ptr<AuthSession> m_session;
    QPointer<LaunchTask> m_launchTask; ///< the instance owns it
};
