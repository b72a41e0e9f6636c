// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

/// How the player is known to the game.
enum class LaunchMode {
    Normal, ///< with the account's sign-in, when it allows that
    Offline
};
