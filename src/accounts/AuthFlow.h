// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "accounts/AuthStep.h"
#include "tasks/Task.h"

#include <QUrl>

/// Signs one account in, or renews its sign-in, step by step. The account must outlive a running flow: whoever lets
/// the account go first aborts the flow, which then leaves the account alone for good, even when it is started later.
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

    bool abort() override;

signals:
    void authorizeWithBrowser(const QUrl& url);
    /// `code` is to be entered at `url` within `expiresIn` seconds.
    void authorizeWithBrowserWithExtra(const QString& url, const QString& code, int expiresIn);

protected:
    void executeTask() override;

private:
    /// Whether the flow may go on.
    bool changeState(AccountTaskState state, const QString& message);
    void stepFinished(AccountTaskState state, const QString& message);
    void nextStep();
    void succeed();

    AccountData* const m_data;
    AccountTaskState m_taskState = AccountTaskState::Created;
    QList<shared_qobject_ptr<AuthStep>> m_steps; ///< still to come
    shared_qobject_ptr<AuthStep> m_currentStep;
};
