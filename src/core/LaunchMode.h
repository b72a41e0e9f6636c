// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

/// Whether the game starts with a signed-in player.
enum class LaunchMode {
    Normal, ///< signed in, if the account allows that
    Offline
};
