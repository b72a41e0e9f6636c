// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "accounts/AuthStep.h"
#include "tasks/Task.h"

#include <QUrl>

enum class AccountState;

/// Signs one account in, or renews its sign-in, step by step. Who removes the account before the flow has ended must
/// abort the flow, also one that has not started yet.
class AuthFlow : public Task
{
    Q_OBJECT

public:
    using Ptr = shared_qobject_ptr<AuthFlow>;

    enum class Action {
        Refresh,   ///< silently, with what is stored
        Login,     ///< in the browser
        DeviceCode ///< with a code that is entered on any device
    };

    AuthFlow(AccountData* data, Action action);
    ~AuthFlow() override;

    /// What was last reported; stays after the end.
    AccountTaskState taskState() const { return m_taskState; }

    bool canAbort() const override { return true; }
    /// Also before the start: listeners hear of it at once.
    bool abort() override;

public slots:
    /// Runs once: when the flow has ended, the account may be gone.
    void start() override;

signals:
    void authorizeWithBrowser(const QUrl& url);
    /// `code` is to be entered at `url` within `expiresIn` seconds.
    void authorizeWithBrowserWithExtra(const QString& url, const QString& code, int expiresIn);

protected:
    using Steps = QList<shared_qobject_ptr<AuthStep>>;

    void executeTask() override;
    /// None for an account that plays offline.
    virtual Steps makeSteps();

    AccountData* const m_data;

private:
    shared_qobject_ptr<AuthStep> makeMicrosoftStep();
    /// Whether the flow may go on.
    bool changeState(AccountTaskState state, const QString& message);
    /// Always false, which `changeState` passes on.
    bool fail(AccountState accountState, const QString& status, const QString& message);
    void stepFinished(AccountTaskState state, const QString& message);
    void nextStep();
    void succeed();

    const Action m_action;
    AccountTaskState m_taskState = AccountTaskState::Created;
    Steps m_steps; ///< still to come
    shared_qobject_ptr<AuthStep> m_currentStep;
};
