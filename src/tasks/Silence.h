// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <chrono>
#include <functional>

class QObject;
class Task;

/// For a task that is about to start: calls `giveUp` when no step of it has got any further for so long. `giveUp` is
/// dropped with its context.
void limitSilence(Task& task, std::chrono::milliseconds limit, QObject* context, const std::function<void()>& giveUp);
