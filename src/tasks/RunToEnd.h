// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

class Task;

/// Starts the task and handles events, those of the player too, until it has ended.
void runToEnd(Task& task);
