// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QObject>

struct AccountData;

/// The state of a sign-in, and the result of one of its steps.
enum class AccountTaskState {
    Created,
    Working, ///< the step has succeeded, and the next one can start
    Succeeded,
    ClientIdChanged, ///< the stored sign-in cannot be renewed, and a new one is needed
    SoftFailure,     ///< the error may be temporary, and the sign-in still valid
    SessionExpired,
    AccountGone,
    ServerUnreachable
};

/// One step of a sign-in, which asks one service and writes the result to the account. Call `abort()` before the
/// account is deleted.
class AuthStep : public QObject
{
    Q_OBJECT

public:
    explicit AuthStep(AccountData* data) : m_data(data) {}

    /// The status text while the step is running.
    virtual QString describe() const = 0;
    virtual void perform() = 0;
    /// Stops the step, which no longer writes to the account. Emits `finished` within this call or not at all.
    virtual void abort() {}

signals:
    /// Emitted once for each `perform()`. The message is plain text that may contain links to help pages.
    void finished(AccountTaskState state, const QString& message);

protected:
    AccountData* const m_data;
};
