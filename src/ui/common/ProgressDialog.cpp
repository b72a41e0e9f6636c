// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/ProgressDialog.h"
#include "ui_ProgressDialog.h"

#include "core/AppServices.h"
#include "ui/common/SubTaskProgressBar.h"

#include <QApplication>
#include <QKeyEvent>
#include <QScreen>

#include <limits>

namespace {

// Shows the texts of a task, its total progress and a row for each step in progress. Signals about
// status, details and progress do not write to the widgets: they store what is new and start a
// timer, and `refresh` then shows everything at once and adapts the size. Both `execWithTask` and
// `openForRunningTask` connect the task through `follow`, and the end of the task closes or hides
// the dialog. The names of waiting imports are shared by all dialogs.
constexpr int minWidth = 480;
constexpr int minHeight = 60;
constexpr int minStepsHeight = 100;
constexpr int maxStepsHeight = 360;

/// The number of hidden rows that are kept for ended steps, which may run again. A job may have 10,000 steps.
constexpr int maxHiddenRows = 100;

/// Limits the updates of the dialog, as a job may report thousands of changes in a second.
constexpr std::chrono::milliseconds refreshInterval(40);

constexpr int maxQueuedNames = 3;

// Kept outside the dialogs, so that one opened later shows the names, too.
QStringList queuedNames;

} // namespace

ProgressDialog::ProgressDialog(QWidget* parent) : Dialog(parent), m_ui(std::make_unique<Ui::ProgressDialog>())
{
    m_ui->setupUi(this);
    m_ui->taskProgressLayout->setAlignment(Qt::AlignTop);
    m_ui->taskProgressScrollArea->hide();
    setWindowFlag(Qt::WindowContextHelpButtonHint, false);
    setAttribute(Qt::WA_QuitOnClose);
    setSkipButton(false);

    m_refreshTimer.setSingleShot(true);
    m_refreshTimer.setInterval(refreshInterval);
    connect(&m_refreshTimer, &QTimer::timeout, this, &ProgressDialog::refresh);
}

ProgressDialog::~ProgressDialog() = default;

void ProgressDialog::setSkipButton(bool present, const QString& label)
{
    // An Enter that was meant for the previous window must not abort the task.
    m_ui->skipButton->setAutoDefault(false);
    m_ui->skipButton->setDefault(false);
    m_ui->skipButton->setFocusPolicy(Qt::ClickFocus);
    m_ui->skipButton->setEnabled(present);
    m_ui->skipButton->setVisible(present);
    m_ui->skipButton->setText(label);
    updateSize();
}

int ProgressDialog::execWithTask(std::unique_ptr<Task> task)
{
    // The task must outlive `exec()`, so it is released from the pointer and deleted through the
    // event loop once the dialog is destroyed.
    if (task)
        connect(this, &QObject::destroyed, task.get(), &QObject::deleteLater);
    return execWithTask(task.release());
}

int ProgressDialog::execWithTask(Task* task)
{
    if (!task) {
        qDebug() << "Programmer error: Progress dialog created with null task.";
        return Accepted;
    }
    if (task->isFinished())
        return task->wasSuccessful() ? Accepted : Rejected;

    follow(task);
    // Started in the event loop of `exec()`, as a task that ends before that could not close the dialog.
    if (!task->isRunning())
        QMetaObject::invokeMethod(task, &Task::start, Qt::QueuedConnection);
    return exec();
}

void ProgressDialog::openForRunningTask(Task* task)
{
    // The task may be destroyed without having finished, so either signal deletes the dialog. A
    // second `deleteLater` does no harm.
    follow(task);
    connect(task, &Task::finished, this, &QObject::deleteLater);
    connect(task, &QObject::destroyed, this, &QObject::deleteLater);
    setModal(true);
    show();
}

void ProgressDialog::follow(Task* task)
{
    // The pointer becomes null when the task is destroyed, so later uses check it first.
    m_task = task;
    connect(m_task, &Task::failed, this, &ProgressDialog::reject);
    connect(m_task, &Task::succeeded, this, &ProgressDialog::accept);
    connect(m_task, &Task::status, this, &ProgressDialog::scheduleRefresh);
    connect(m_task, &Task::details, this, &ProgressDialog::scheduleRefresh);
    connect(m_task, &Task::stepProgress, this, &ProgressDialog::changeStepProgress);
    connect(m_task, &Task::progress, this, &ProgressDialog::changeProgress);
    // Hiding a `QDialog` also ends its `exec()`, which then returns `Rejected`, as no other result
    // was set.
    connect(m_task, &Task::aborted, this, &ProgressDialog::hide);
    connect(m_task, &QObject::destroyed, this, &ProgressDialog::hide);
    connect(m_task, &Task::abortStatusChanged, m_ui->skipButton, &QWidget::setEnabled);
    connect(m_task, &Task::abortButtonTextChanged, m_ui->skipButton, &QAbstractButton::setText);

    m_ui->taskProgressScrollArea->setVisible(task->hasMultipleSteps());
    // A running task may have reported its progress before the connections were made, so it is
    // asked for it here.
    if (task->isRunning())
        changeProgress(task->getProgress(), task->getTotalProgress());
    // Not left to the timer, so that the dialog has its texts and size before it is shown.
    refresh();
}

void ProgressDialog::on_skipButton_clicked(bool)
{
    // Escape calls this directly, without a click, so a disabled button has to be checked for
    // here.
    if (m_task && m_ui->skipButton->isEnabled())
        m_task->abort();
}

void ProgressDialog::changeProgress(qint64 current, qint64 total)
{
    const qint64 unit = total / std::numeric_limits<int>::max() + 1; // the bar takes an `int`, which ends at 2 GiB
    // Both values are divided by the same unit, which keeps their ratio. For a total of 3 GiB the
    // unit is 2, and the bar ends at 1,610,612,736. Smaller totals below the limit of `int` have
    // unit 1.
    m_current = int(current / unit);
    // A negative total becomes 0. The range is then 0 to 0, for which Qt shows a busy bar.
    m_total = std::max(int(total / unit), 0);
    scheduleRefresh();
}

void ProgressDialog::changeStepProgress(const TaskStepProgress& step)
{
    // Between two refreshes only the latest state of each step is kept, so a step that reports a
    // hundred times is drawn once.
    const auto isSame = [&step](const TaskStepProgress& other) { return other.uid == step.uid; };
    const auto known = std::find_if(m_changedSteps.begin(), m_changedSteps.end(), isSame);
    if (known != m_changedSteps.end())
        *known = step;
    else
        m_changedSteps.append(step);
    scheduleRefresh();
}

void ProgressDialog::setQueuedImportNames(const QStringList& names)
{
    queuedNames = names;
    for (QWidget* window : QApplication::topLevelWidgets()) {
        if (auto* const dialog = qobject_cast<ProgressDialog*>(window))
            dialog->scheduleRefresh();
    }
}

void ProgressDialog::scheduleRefresh()
{
    // A running timer is not restarted, or a steady stream of changes would put off the refresh
    // for ever. Changes after 0, 10 and 30 ms all appear after 40 ms.
    if (!m_refreshTimer.isActive())
        m_refreshTimer.start();
}

void ProgressDialog::refresh()
{
    if (m_task) {
        m_ui->globalStatusLabel->setText(m_task->getStatus());
        m_ui->globalStatusDetailsLabel->setText(m_task->getDetails());
    }
    m_ui->globalProgressBar->setRange(0, m_total);
    m_ui->globalProgressBar->setValue(m_current);
    // Of five names, the first three are shown, followed by the ellipsis.
    const QString more = queuedNames.size() > maxQueuedNames ? ", …" : "";
    m_ui->nextLabel->setText(tr("Opens next: %1").arg(queuedNames.mid(0, maxQueuedNames).join(", ") + more));
    m_ui->nextLabel->setVisible(!queuedNames.isEmpty());

    // A task that did not announce several steps in `follow` may still report some.
    if (!m_changedSteps.isEmpty())
        m_ui->taskProgressScrollArea->show();
    // The list is emptied before the loop, so a change that arrives meanwhile waits for the next
    // refresh and does not disturb the iteration.
    for (const TaskStepProgress& step : std::exchange(m_changedSteps, {}))
        showStep(step);
    updateSize();
}

void ProgressDialog::showStep(const TaskStepProgress& step)
{
    const bool hasEnded = step.state == TaskStepState::Failed || step.state == TaskStepState::Succeeded;
    SubTaskProgressBar* row = m_stepBars.value(step.uid);
    // A step that ended before it was ever shown gets no row, which also means that each entry of
    // `m_hiddenSteps` has one.
    if (!row && hasEnded)
        return;
    if (!row)
        row = addTaskProgress(step);

    constexpr int maximum = std::numeric_limits<int>::max();
    const bool isMeasured = step.total > 0;
    row->setRange(0, isMeasured ? maximum : 0);
    // The row uses the whole range of `int` as its scale, so totals of any size fit: 1 of 4
    // becomes 536,870,911. The clamp covers steps that report more than their total.
    row->setValue(isMeasured ? int(std::clamp(double(step.current) / double(step.total), 0.0, 1.0) * maximum) : 0);
    row->setStatus(step.status);
    row->setDetails(step.details);

    // A step that runs again leaves the list, or `addTaskProgress` could give its visible row to
    // another step.
    if (hasEnded && !m_hiddenSteps.contains(step.uid))
        m_hiddenSteps.append(step.uid);
    else if (!hasEnded)
        m_hiddenSteps.removeOne(step.uid);
    row->setVisible(!hasEnded);
}

SubTaskProgressBar* ProgressDialog::addTaskProgress(const TaskStepProgress& step)
{
    SubTaskProgressBar* row = nullptr;
    // From 101 hidden rows on, the one that ended first is reused. `take` also drops its old step
    // from the hash, so that step would get a new row if it ran again. `showStep` overwrites all
    // contents of the row.
    if (m_hiddenSteps.size() > maxHiddenRows) {
        row = m_stepBars.take(m_hiddenSteps.takeFirst());
        // Adding it again below puts the row at the end, like a new one.
        m_ui->taskProgressLayout->removeWidget(row);
    } else {
        row = new SubTaskProgressBar(this);
    }
    m_stepBars.insert(step.uid, row);
    m_ui->taskProgressLayout->addWidget(row);
    return row;
}

/// Only enlarges a visible dialog, as steps come and go several times a second, and players may have resized it.
void ProgressDialog::updateSize()
{
    const QSize oldSize = size();
    // `isHidden` is false for an area that will appear with the dialog, whereas `isVisible` would
    // be false until then.
    if (!m_ui->taskProgressScrollArea->isHidden()) {
        const int rows = m_ui->taskProgressLayout->totalHeightForWidth(m_ui->taskProgressContainer->width());
        const int frame = 2 * m_ui->taskProgressScrollArea->frameWidth();
        m_ui->taskProgressScrollArea->setMinimumHeight(std::clamp(rows + frame, minStepsHeight, maxStepsHeight));
    }
    layout()->activate(); // applies new texts
    const QSize least = layout()->totalMinimumSize().expandedTo({minWidth, minHeight});
    // Wrapped texts need a height that depends on the width, so a visible dialog is measured at
    // the width it has now.
    const int width = isVisible() ? std::max(least.width(), oldSize.width()) : least.width();
    const int height = std::max(least.height(), layout()->totalHeightForWidth(width));
    // Raising the minimum is what enlarges a visible dialog. On a screen with 1920 × 1080
    // available, the minimum stays within 1280 × 720.
    setMinimumSize(QSize(least.width(), height).boundedTo(screen()->availableSize() * 2 / 3));

    // A visible dialog grows around its own centre: 60 pixels more height move it up by 30. A
    // hidden one is centred on the window of its parent.
    QRect center(pos(), oldSize);
    if (!isVisible()) {
        resize(minimumSize());
        if (!parentWidget())
            return; // the window manager places the dialog
        const QWidget* window = parentWidget()->window();
        center = QRect(window->pos(), window->size());
    } else if (size() == oldSize) {
        return;
    }
    QRect place(QPoint(), size());
    place.moveCenter(center.center());
    const QPoint corner = screen()->availableGeometry().topLeft(); // negative on a screen to the left of the first
    // Keeps the title bar on the screen when the dialog is larger than the window it is centred
    // on.
    move(std::max(place.x(), corner.x()), std::max(place.y(), corner.y()));
}

void ProgressDialog::keyPressEvent(QKeyEvent* event)
{
    if (!m_ui->skipButton->isVisible()) {
        Dialog::keyPressEvent(event);
    } else if (event->key() == Qt::Key_Escape) {
        // Asks the task to abort instead of closing the dialog, which stays until the task reports
        // its end.
        on_skipButton_clicked(true);
    } else if (event->key() == Qt::Key_Tab) {
        // Tab is a deliberate step towards the button, so from here on the keyboard may press it.
        // This undoes what `setSkipButton` set.
        m_ui->skipButton->setFocusPolicy(Qt::StrongFocus);
        m_ui->skipButton->setFocus();
        m_ui->skipButton->setAutoDefault(true);
        m_ui->skipButton->setDefault(true);
    } else {
        Dialog::keyPressEvent(event);
    }
}

void ProgressDialog::closeEvent(QCloseEvent* event)
{
    if (!m_task || !m_task->isRunning()) {
        Dialog::closeEvent(event);
        return;
    }
    // While the task runs, the dialog stays open. If the application is ending, the task is
    // aborted, and its signal hides the dialog.
    event->ignore();
    if (const AppServices* const services = AppServices::instance(); services && services->isEnding())
        m_task->abort();
}
