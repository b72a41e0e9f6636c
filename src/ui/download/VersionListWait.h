// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <chrono>

/// Loads the list of the game's versions unless it is loaded, and returns whether it is now. Events are handled
/// meanwhile, except for keys and clicks. A load that takes longer goes on, and nobody waits for it again.
bool waitOnVersionListLoad(std::chrono::milliseconds patience = std::chrono::seconds(4));
