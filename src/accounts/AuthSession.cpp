// SPDX-License-Identifier: GPL-3.0-or-later
#include "accounts/AuthSession.h"

bool AuthSession::MakeOffline(const QString& name)
{
    session = "-";
    accessToken = "0";
    playerName = name;
    return true;
}

QString AuthSession::serializeUserProperties() const
{
    return "{}";
}
