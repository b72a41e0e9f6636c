// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QPointer>

#include <chrono>
#include <memory>

class InstanceTask;
class QWidget;
class Task;

// These run a task in a `ProgressDialog`, which can abort it, and show an error when it fails. They return whether it
// succeeded. Events are handled meanwhile, so the window may be deleted afterwards.

/// With a `delay`, the dialog only opens when the task takes longer. The task must not ask the player anything then.
bool runWithProgress(Task& task, const QPointer<QWidget>& window, std::chrono::milliseconds delay = {});

/// Creates or updates an instance in a staging folder. Also shows warnings, and tells when the task was aborted.
bool runInstanceTask(std::unique_ptr<InstanceTask> task, const QPointer<QWidget>& window);
/// An object that exists while `runInstanceTask` runs, else null. Meanwhile, no other code may wait for a dialog, as
/// the installation could not continue before that dialog is closed.
const QObject* runningInstanceTask();

/// Only waits; the caller tells the player about the result. The task is aborted when the window is deleted.
void execWithProgress(Task& task, const QPointer<QWidget>& window, const QString& title = {});
