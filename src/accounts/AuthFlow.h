// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "accounts/AuthStep.h"
#include "tasks/Task.h"

#include <QUrl>

enum class AccountState;

/// Signs one account in, or renews its sign-in, step by step. Abort the flow before the account is deleted, even if the
/// flow has not started yet.
class AuthFlow : public Task
{
    Q_OBJECT

public:
    using Ptr = shared_qobject_ptr<AuthFlow>;

    enum class Action {
        Refresh,   ///< with the stored token, without asking the player
        Login,     ///< in the browser
        DeviceCode ///< with a code that is entered on any device
    };

    AuthFlow(AccountData* data, Action action);
    ~AuthFlow() override;

    /// The last reported state. Still valid after the task has finished.
    AccountTaskState taskState() const { return m_taskState; }

    bool canAbort() const override { return true; }
    /// Also works before the start: `aborted` is then emitted at once.
    bool abort() override;

public slots:
    /// Does nothing after the flow has finished, as the account may be deleted by then.
    void start() override;

signals:
    void authorizeWithBrowser(const QUrl& url);
    /// The player has to enter `code` at `url` within `expiresIn` seconds.
    void authorizeWithBrowserWithExtra(const QString& url, const QString& code, int expiresIn);

protected:
    using Steps = QList<shared_qobject_ptr<AuthStep>>;

    void executeTask() override;
    /// Empty for an offline account.
    virtual Steps makeSteps();

    AccountData* const m_data;

private:
    shared_qobject_ptr<AuthStep> makeMicrosoftStep();
    /// Returns whether the flow continues.
    bool changeState(AccountTaskState state, const QString& message);
    /// Returns false, as the flow does not continue.
    bool fail(AccountState accountState, const QString& status, const QString& message);
    void stepFinished(AccountTaskState state, const QString& message);
    void nextStep();
    void succeed();

    const Action m_action;
    AccountTaskState m_taskState = AccountTaskState::Created;
    Steps m_steps; ///< not started yet
    shared_qobject_ptr<AuthStep> m_currentStep;
};
