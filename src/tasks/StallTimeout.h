// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <chrono>
#include <functional>

class QObject;
class Task;

/// Calls `onStalled` when the task, which is about to start, emits no `stepProgress` for the time of `limit`. Not
/// called any more after `context` was deleted.
void addStallTimeout(Task& task, std::chrono::milliseconds limit, QObject* context,
                     const std::function<void()>& onStalled);
