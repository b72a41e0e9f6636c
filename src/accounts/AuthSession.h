// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/LaunchMode.h"
#include "tasks/SharedQObjectPtr.h"

#include <QString>

class MinecraftAccount;

/// What one launch gets of the player's account. `session` and `accessToken` are secrets: the game may have them,
/// a log may not.
struct AuthSession
{
    /// Always true.
    bool MakeOffline(const QString& name);
    /// An empty JSON object: the game knows no such properties any more.
    QString serializeUserProperties() const;

    QString session;
    QString accessToken;
    QString playerName;
    QString uuid;     ///< 32 hexadecimal digits without dashes
    QString userType; ///< "msa", "offline" or "unknown"
    LaunchMode launchMode = LaunchMode::Normal;
    shared_qobject_ptr<MinecraftAccount> account = {}; ///< whose all this is
    /// Of an offline launch: whether game files that are missing are downloaded first. What is there is used as it is.
    bool fetchesMissingFiles = false;
};
