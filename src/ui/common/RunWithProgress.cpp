// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/RunWithProgress.h"

#include "core/AppServices.h"
#include "instances/InstanceList.h"
#include "instances/InstanceTask.h"
#include "tasks/RunToEnd.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/common/ProgressDialog.h"

#include <QCoreApplication>

namespace {

/// Translations have these texts in the context of the main window.
struct RunningTaskText
{
    Q_DECLARE_TR_FUNCTIONS(MainWindow)
};

// Points to a local object of the outermost `runInstanceTask` call. It becomes null by itself when
// that object is destroyed, on whatever path the call returns.
QPointer<QObject> outermostInstanceTask;

} // namespace

bool runWithProgress(Task& task, const QPointer<QWidget>& window, std::chrono::milliseconds delay)
{
    // Connected before the task gets any chance to run, so a failure during the delay is shown
    // too.
    QObject::connect(&task, &Task::failed, &task, [window](const QString& reason) {
        CustomMessageBox::showError(window, RunningTaskText::tr("Error"), reason);
    });
    // With the default delay of zero, the task goes straight to the dialog.
    if (delay.count() > 0)
        startAndWaitAtMost(delay, task); // key presses and clicks are handled later
    ProgressDialog dialog(window);
    dialog.setSkipButton(true, RunningTaskText::tr("Abort"));
    return dialog.execWithTask(&task) == QDialog::Accepted;
}

void execWithProgress(Task& task, const QPointer<QWidget>& window, const QString& title)
{
    ProgressDialog dialog(window);
    dialog.setSkipButton(true, RunningTaskText::tr("Abort"));
    if (!title.isEmpty())
        dialog.setWindowTitle(title);
    dialog.execWithTask(&task);
    if (task.isRunning()) // the window was deleted
        task.abort();
}

const QObject* runningInstanceTask()
{
    return outermostInstanceTask;
}

bool runInstanceTask(std::unique_ptr<InstanceTask> task, const QPointer<QWidget>& window)
{
    QObject running;
    // Events are handled while a task runs, so a second call can begin inside the first. It leaves
    // the pointer alone, which therefore stays set until the outer call returns.
    if (!outermostInstanceTask)
        outermostInstanceTask = &running;
    // Owns the wrapped task until `runWithProgress` has returned, so the reference passed below
    // stays valid.
    const shared_qobject_ptr<Task> staging(
        AppServices::instance()->instances()->wrapInstanceTask(std::move(task)).release());
    // The raw pointer cannot outlive the task, as the connection ends with it. A captured owning
    // pointer would keep the task alive through its own connection.
    QObject::connect(staging.get(), &Task::succeeded, staging.get(), [window, task = staging.get()] {
        if (const QStringList warnings = task->warnings(); !warnings.isEmpty())
            CustomMessageBox::showMessage(window, RunningTaskText::tr("Warnings"), warnings.join('\n'),
                                          QMessageBox::Warning);
    });
    // `runWithProgress` itself only shows failures, so an abort needs its own message.
    QObject::connect(staging.get(), &Task::aborted, staging.get(), [window] {
        CustomMessageBox::showMessage(window, RunningTaskText::tr("Task aborted"),
                                      RunningTaskText::tr("The task has been aborted by the user."));
    });
    return runWithProgress(*staging, window);
}
