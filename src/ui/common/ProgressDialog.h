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

/// Runs one task while the player waits, and shows how far it and its steps are. It does not tell why a task failed:
/// the caller does. It does not go with its parent.
class ProgressDialog : public Dialog
{
    Q_OBJECT

public:
    explicit ProgressDialog(QWidget* parent = nullptr);
    ~ProgressDialog() override;

    /// The button aborts the task. Without it, Escape closes the dialog and the task runs on.
    void setSkipButton(bool present, const QString& label = {});

    /// Whether the task succeeded, as `Accepted` or `Rejected`. A task that has ended already is not run again.
    int execWithTask(Task* task);
    /// The task goes with the dialog.
    int execWithTask(std::unique_ptr<Task> task);
    /// For a dialog made with `new`, which goes when the running task has ended. The caller goes on at once.
    void openWithTask(Task* task);

    /// What the player has opened meanwhile, and has to wait. All these dialogs show it.
    static void announceNext(const QStringList& names);

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void closeEvent(QCloseEvent* event) override;

private slots:
    void on_skipButton_clicked(bool checked);

private:
    void follow(Task* task);
    void changeProgress(qint64 current, qint64 total);
    void changeStepProgress(const TaskStepProgress& step);

    void refreshSoon();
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
