// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/RunWithProgress.h"

#include "core/AppServices.h"
#include "instances/InstanceList.h"
#include "instances/InstanceTask.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/common/ProgressDialog.h"

#include <QCoreApplication>
#include <QEventLoop>
#include <QTimer>

namespace {

/// Translations have these texts under the name of the main window.
struct RunningTaskText
{
    Q_DECLARE_TR_FUNCTIONS(MainWindow)
};

/// What the player does meanwhile comes after it.
void runFor(std::chrono::milliseconds time, Task& task)
{
    QEventLoop loop;
    QObject::connect(&task, &Task::finished, &loop, &QEventLoop::quit);
    QTimer::singleShot(time, &loop, &QEventLoop::quit);
    task.start();
    if (task.isRunning())
        loop.exec(QEventLoop::ExcludeUserInputEvents);
}

} // namespace

bool runWithProgress(Task& task, const QPointer<QWidget>& window, std::chrono::milliseconds delay)
{
    QObject::connect(&task, &Task::failed, &task, [window](const QString& reason) {
        CustomMessageBox::showError(window, RunningTaskText::tr("Error"), reason);
    });
    if (delay.count() > 0)
        runFor(delay, task);
    ProgressDialog dialog(window);
    dialog.setSkipButton(true, RunningTaskText::tr("Abort"));
    return dialog.execWithTask(&task) == QDialog::Accepted;
}

bool runInstanceTask(std::unique_ptr<InstanceTask> task, const QPointer<QWidget>& window)
{
    const shared_qobject_ptr<Task> staging(
        AppServices::instance()->instances()->wrapInstanceTask(std::move(task)).release());
    QObject::connect(staging.get(), &Task::succeeded, staging.get(), [window, task = staging.get()] {
        if (const QStringList warnings = task->warnings(); !warnings.isEmpty())
            CustomMessageBox::showMessage(window, RunningTaskText::tr("Warnings"), warnings.join('\n'),
                                          QMessageBox::Warning);
    });
    QObject::connect(staging.get(), &Task::aborted, staging.get(), [window] {
        CustomMessageBox::showMessage(window, RunningTaskText::tr("Task aborted"),
                                      RunningTaskText::tr("The task has been aborted by the user."));
    });
    return runWithProgress(*staging, window);
}
