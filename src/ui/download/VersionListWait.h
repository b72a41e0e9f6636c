// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <chrono>

/// Loads the list of the game's versions unless it is, and handles events meanwhile, but none of the player's. Whether
/// it is loaded then. A load that takes longer goes on, and nobody waits for it again.
bool waitOnVersionListLoad(std::chrono::milliseconds patience = std::chrono::seconds(4));
