// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "accounts/WebStep.h"

/// Requests the token that the game is started with.
class LauncherLoginStep : public WebStep
{
    Q_OBJECT

public:
    using WebStep::WebStep;

    QString describe() const override;
    void perform() override;

protected:
    void onRequestDone(const QByteArray& reply) override;
};
