// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <chrono>

class Task;

/// Starts the task and runs an event loop, with user input, until the task has ended.
void runToEnd(Task& task);

/// Starts the task and runs an event loop, without user input, until the task has ended or the time is over. The task
/// continues after that.
void startAndWaitAtMost(std::chrono::milliseconds time, Task& task);
