// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "accounts/WebStep.h"

/// Asks which licences of the game the account holds. Nothing here can stop a sign-in.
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

/// Gets the player's name, skin and capes. An account without a profile passes: its player creates one later.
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

/// Gets the picture of the skin, if it can be had.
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
