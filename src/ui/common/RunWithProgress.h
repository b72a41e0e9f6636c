// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QPointer>

#include <chrono>
#include <memory>

class InstanceTask;
class QWidget;
class Task;

// The player waits in a `ProgressDialog`, which can abort the task, and is told why it failed. These return whether it
// succeeded. Events are handled meanwhile, so the window may be gone afterwards.

/// With a `delay`, the dialog only comes when the task takes longer. Such a task asks the player nothing.
bool runWithProgress(Task& task, const QPointer<QWidget>& window, std::chrono::milliseconds delay = {});

/// For what makes or updates an instance, in its staging folder. Also tells of warnings, and when it was aborted.
bool runInstanceTask(std::unique_ptr<InstanceTask> task, const QPointer<QWidget>& window);
/// Lives for as long as one of these is at work, and is null else. Meanwhile nothing else may open a dialog and wait
/// for it: the instance would only go on after that.
const QObject* runningInstanceTask();

/// Only waits: the caller tells the player what came of it. The task is aborted when the window goes.
void waitWithProgress(Task& task, const QPointer<QWidget>& window, const QString& title = {});
