// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/ProgressWidget.h"

#include <QEventLoop>
#include <QLabel>
#include <QProgressBar>
#include <QVBoxLayout>

// Shows one task at a time with a bar and an optional label, which the handlers must test for
// null. Control builds up in steps: `exec` calls `start`, and `start` calls `watch`, which
// connects the task's signals to the handlers. The widget doesn't own the task, so whoever calls
// `watch` or `start` must keep it alive.
ProgressWidget::ProgressWidget(QWidget* parent, bool hasStatusLabel) : QWidget(parent), m_bar(new QProgressBar(this))
{
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 8, 0, 8); // aligned with the widgets above and below
    if (hasStatusLabel) {
        m_label = new QLabel(this);
        m_label->setTextFormat(Qt::PlainText);
        m_label->setWordWrap(true);
        layout->addWidget(m_label);
    }
    layout->addWidget(m_bar);
}

void ProgressWidget::reset()
{
    m_bar->reset();
}

void ProgressWidget::progressFormat(const QString& format)
{
    m_bar->setTextVisible(!format.isEmpty());
    if (!format.isEmpty())
        m_bar->setFormat(format);
}

void ProgressWidget::watch(Task* task)
{
    if (!task)
        return;
    // The pointer is null if the previous task was deleted. If that task still runs, it must be
    // disconnected, or it would keep writing to the bar.
    if (m_task)
        m_task->disconnect(this);
    m_task = task;
    // Replaces the value of the previous task with the busy display until the first report
    // arrives.
    handleTaskProgress(0, 0);

    connect(task, &Task::finished, this, &ProgressWidget::handleTaskFinish);
    connect(task, &Task::status, this, &ProgressWidget::handleTaskStatus);
    connect(task, &Task::progress, this, &ProgressWidget::handleTaskProgress);
    // A running task has already emitted `started`, so waiting for that signal would leave the
    // widget hidden.
    if (task->isRunning())
        show();
    else
        connect(task, &Task::started, this, &QWidget::show);
}

void ProgressWidget::start(Task* task)
{
    watch(task);
    // A task that already runs is watched but not started twice.
    if (task && !task->isRunning())
        QMetaObject::invokeMethod(task, &Task::start, Qt::QueuedConnection);
}

bool ProgressWidget::exec(Task::Ptr task)
{
    QEventLoop loop;
    // Connected before the start, so that the end of the task always reaches the loop. The `task`
    // parameter shares ownership while the loop runs.
    connect(task.get(), &Task::finished, &loop, &QEventLoop::quit);
    start(task.get()); // queued, as the loop would miss the end of a short task
    loop.exec();
    return task->wasSuccessful();
}

void ProgressWidget::handleTaskFinish()
{
    // The reason for a failure replaces the last status. It stays visible unless `m_hideWhenDone`
    // is set, which hides the widget after failures, too.
    if (m_label && !m_task->wasSuccessful())
        m_label->setText(m_task->failReason());
    if (m_hideWhenDone)
        hide();
}

void ProgressWidget::handleTaskStatus(const QString& status)
{
    if (m_label)
        m_label->setText(status);
}

void ProgressWidget::handleTaskProgress(qint64 current, qint64 total)
{
    // Looks busy until data arrives: a request first reports "0 of 1", and an empty bar looks as if nothing happened.
    m_bar->setRange(0, current > 0 ? std::max(int(total), 0) : 0);
    // For "0 of 1" the range is 0 to 0, which Qt shows as busy. For "30 of 100" it is 0 to 100
    // with the value 30. A negative total also ends up as busy.
    m_bar->setValue(int(current));
}
