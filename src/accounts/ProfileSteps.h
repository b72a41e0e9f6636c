// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "accounts/WebStep.h"

/// Requests the licences of the game that the account has. Errors never stop the sign-in.
class EntitlementsStep : public WebStep
{
    Q_OBJECT

public:
    using WebStep::WebStep;

    QString describe() const override;
    void perform() override;

protected:
    void onRequestDone(const QByteArray& reply) override;
};

/// Requests the player's name, skin and capes. Succeeds without a profile, as the player can create one later.
class MinecraftProfileStep : public WebStep
{
    Q_OBJECT

public:
    using WebStep::WebStep;

    QString describe() const override;
    void perform() override;

protected:
    void onRequestDone(const QByteArray& reply) override;
};

/// Downloads the skin. Errors never stop the sign-in.
class GetSkinStep : public WebStep
{
    Q_OBJECT

public:
    using WebStep::WebStep;

    QString describe() const override;
    void perform() override;

protected:
    void onRequestDone(const QByteArray& reply) override;
};
