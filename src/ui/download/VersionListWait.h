// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <chrono>

/// Loads the list of the game's versions if necessary, and returns whether it is loaded. Runs an event loop without
/// user input meanwhile. After `timeout`, loading continues in the background, and later calls don't wait for it.
bool waitOnVersionListLoad(std::chrono::milliseconds timeout = std::chrono::seconds(4));
