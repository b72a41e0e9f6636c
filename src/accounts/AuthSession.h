// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/LaunchMode.h"
#include "tasks/SharedQObjectPtr.h"

#include <QString>

class MinecraftAccount;

/// The data of an account that one launch needs. `session` and `accessToken` are secrets, which the game receives but
/// no log may contain.
struct AuthSession
{
    /// Turns this into the session of an offline player with that name. Always returns true.
    bool MakeOffline(const QString& name);
    /// Returns an empty JSON object, as the services no longer have such properties.
    QString serializeUserProperties() const;

    QString session;
    QString accessToken;
    QString playerName;
    QString uuid;     ///< 32 hexadecimal digits without dashes
    QString userType; ///< "msa", "offline" or "unknown"
    LaunchMode launchMode = LaunchMode::Normal;
    shared_qobject_ptr<MinecraftAccount> account = {}; ///< the account that this data belongs to
    /// Whether an offline launch downloads missing game files first. Existing files are used unchecked.
    bool fetchesMissingFiles = false;
};
