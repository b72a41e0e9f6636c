// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <chrono>

class Task;

/// Starts the task and handles events, those of the player too, until it has ended.
void runToEnd(Task& task);

/// Starts the task and handles events, but none of the player's, until it has ended or the time is over. The task goes
/// on after that.
void runFor(std::chrono::milliseconds time, Task& task);
