// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "accounts/WebStep.h"

struct Token;

/// Exchanges the Microsoft token for an Xbox Live one.
class XboxUserStep : public WebStep
{
    Q_OBJECT

public:
    using WebStep::WebStep;

    QString describe() const override;
    void perform() override;

protected:
    void onRequestDone(const QByteArray& reply) override;
};

/// Exchanges the Xbox Live token for one that is valid for a single service, the relying party.
class XboxAuthorizationStep : public WebStep
{
    Q_OBJECT

public:
    /// `target` is a token of the account. `serviceName` is shown to the player.
    XboxAuthorizationStep(AccountData* data, Token* target, const QString& relyingParty, const QString& serviceName)
        : WebStep(data), m_target(target), m_relyingParty(relyingParty), m_serviceName(serviceName)
    {
    }

    QString describe() const override;
    void perform() override;

protected:
    void onRequestDone(const QByteArray& reply) override;

private:
    QString failureText(const QByteArray& reply) const;
    QString refusalText(const QByteArray& reply) const;

    Token* const m_target;
    const QString m_relyingParty;
    const QString m_serviceName;
};
