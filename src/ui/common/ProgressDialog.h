// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "tasks/Task.h"
#include "ui/common/Dialog.h"

#include <QHash>
#include <QPointer>
#include <QTimer>

#include <memory>

class SubTaskProgressBar;

namespace Ui {
class ProgressDialog;
}

/// Runs a task while the player waits, and shows the progress of the task and its steps. The caller has to tell the
/// player why a task failed. The dialog is not deleted with its parent.
class ProgressDialog : public Dialog
{
    Q_OBJECT

public:
    explicit ProgressDialog(QWidget* parent = nullptr);
    ~ProgressDialog() override;

    /// Shows or hides the button that aborts the task. Without it, Escape closes the dialog, and the task continues.
    void setSkipButton(bool present, const QString& label = {});

    /// Returns `Accepted` when the task succeeded. Does not start a finished task again.
    int execWithTask(Task* task);
    /// Deletes the task together with the dialog.
    int execWithTask(std::unique_ptr<Task> task);
    /// Returns at once. For a dialog created with `new`, which deletes itself when the running task ends.
    void openForRunningTask(Task* task);

    /// Sets the names of files and links that wait to be opened. All progress dialogs show them.
    static void setQueuedImportNames(const QStringList& names);

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void closeEvent(QCloseEvent* event) override;

private slots:
    void on_skipButton_clicked(bool checked);

private:
    void follow(Task* task);
    void changeProgress(qint64 current, qint64 total);
    void changeStepProgress(const TaskStepProgress& step);

    void scheduleRefresh();
    void refresh();
    void showStep(const TaskStepProgress& step);
    SubTaskProgressBar* addTaskProgress(const TaskStepProgress& step);

    void updateSize();

    std::unique_ptr<Ui::ProgressDialog> m_ui;
    QPointer<Task> m_task;
    QHash<QUuid, SubTaskProgressBar*> m_stepBars;
    QList<QUuid> m_hiddenSteps; ///< ended, the oldest first

    int m_current = 0;
    int m_total = 100;
    QList<TaskStepProgress> m_changedSteps; ///< not shown yet
    QTimer m_refreshTimer;
};
