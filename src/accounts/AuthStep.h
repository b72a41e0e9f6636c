// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QObject>

struct AccountData;

/// How a step of a sign-in has ended.
enum class AccountTaskState {
    Created,
    Working, ///< the step has gone well, and the next may begin
    Succeeded,
    ClientIdChanged, ///< the stored sign-in cannot be renewed
    SoftFailure,     ///< the sign-in may still be good
    SessionExpired,
    AccountGone,
    ServerUnreachable
};

/// One step of a sign-in. It asks one service and writes into the account. Who removes the account during the work must
/// call `abort()` first.
class AuthStep : public QObject
{
    Q_OBJECT

public:
    explicit AuthStep(AccountData* data) : m_data(data) {}

    /// What the player reads meanwhile.
    virtual QString describe() const = 0;
    virtual void perform() = 0;
    /// Stops the work for good: from then on the account is left alone, and `finished` comes within this call or never.
    virtual void abort() {}

signals:
    /// Exactly once for each `perform()`. The message is plain text, but for links to pages that help.
    void finished(AccountTaskState state, const QString& message);

protected:
    AccountData* const m_data;
};
