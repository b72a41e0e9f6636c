// SPDX-License-Identifier: GPL-3.0-or-later
#include "tasks/Task.h"

#include <QPointer>

#include <utility>

Q_LOGGING_CATEGORY(taskLogC, "launcher.task")

Task::Task(bool debug) : m_debug(debug)
{
    setAutoDelete(false);
}

Task::~Task()
{
    if (isRunning())
        qCWarning(taskLogC) << "Task" << describe() << "disposed while running!";
}

QString Task::describe() const
{
    const QString name = objectName().isEmpty() ? "0x" + QString::number(quintptr(this), 16) : objectName();
    return QString("%1(%2 ID: %3)").arg(metaObject()->className(), name, m_uid.toString(QUuid::WithoutBraces));
}

void Task::start()
{
    if (isRunning()) {
        if (m_debug)
            qCWarning(taskLogC) << "The launcher tried to start task" << describe() << "while it was already running!";
        return;
    }
    if (m_debug)
        logStart();
    m_state = State::Running;
    const QPointer<Task> alive(this);
    emit started();
    if (alive && isRunning()) // a slot may have aborted or deleted the task
        executeTask();
}

void Task::logStart() const
{
    const char* how = "starting for the first time";
    if (m_state == State::Succeeded)
        how = "restarting for after succeeding at first";
    else if (m_state == State::Failed)
        how = "restarting for after failing at first";
    else if (m_state == State::AbortedByUser)
        how = "restarting for after being aborted by user";
    qCDebug(taskLogC) << "Task" << describe() << how;
}

bool Task::abort()
{
    if (!canAbort())
        return false;
    if (isRunning())
        emitAborted();
    return true;
}

void Task::emitSucceeded()
{
    if (!isRunning()) {
        qCCritical(taskLogC) << "Task" << describe() << "succeeded while not running!!!!";
        return;
    }
    m_state = State::Succeeded;
    if (m_debug)
        qCDebug(taskLogC) << "Task" << describe() << "succeeded";
    announceEnd();
}

void Task::emitFailed(QString reason)
{
    if (!isRunning()) {
        qCCritical(taskLogC) << "Task" << describe() << "failed while not running!!!!:" << reason;
        return;
    }
    m_state = State::Failed;
    m_failReason = reason;
    qCCritical(taskLogC) << "Task" << describe() << "failed:" << reason;
    announceEnd();
}

void Task::emitAborted()
{
    if (!isRunning()) {
        qCCritical(taskLogC) << "Task" << describe() << "aborted while not running!!!!";
        return;
    }
    m_state = State::AbortedByUser;
    m_failReason = tr("Aborted");
    if (m_debug)
        qCDebug(taskLogC) << "Task" << describe() << "aborted.";
    announceEnd();
}

void Task::announceEnd()
{
    const QPointer<Task> alive(this); // a slot may run an event loop, in which this is deleted
    if (m_state == State::Succeeded)
        emit succeeded();
    else if (m_state == State::Failed)
        emit failed(m_failReason);
    else
        emit aborted();
    if (alive)
        emit finished();
}

void Task::logWarning(const QString& line)
{
    qWarning() << line;
    m_warnings.append(line);
    emit warningLogged(line);
}

void Task::propagateFromOther(Task* other)
{
    connect(other, &Task::status, this, &Task::setStatus);
    connect(other, &Task::details, this, &Task::setDetails);
    connect(other, &Task::progress, this, &Task::setProgress);
    connect(other, &Task::stepProgress, this, &Task::propagateStepProgress);

    setStatus(other->getStatus());
    setDetails(other->getDetails());
    setProgress(other->getProgress(), other->getTotalProgress());
    for (const auto& step : other->getStepProgress())
        propagateStepProgress(*step);
}

void Task::propagateAsStep(Task* other)
{
    const auto step = std::make_shared<TaskStepProgress>();
    step->uid = other->getUid();
    const auto report = [this, step](TaskStepState state) {
        step->state = state;
        propagateStepProgress(*step);
    };
    connect(other, &Task::progress, this, [step, report](qint64 current, qint64 total) {
        step->old_current = std::exchange(step->current, current);
        step->old_total = std::exchange(step->total, total);
        report(TaskStepState::Running);
    });
    connect(other, &Task::status, this, [step, report](const QString& text) {
        step->status = text;
        report(step->state);
    });
    connect(other, &Task::finished, this,
            [other, report] { report(other->wasSuccessful() ? TaskStepState::Succeeded : TaskStepState::Failed); });
}

void Task::setAbortable(bool can_abort)
{
    m_canAbort = can_abort;
    emit abortStatusChanged(can_abort);
}

void Task::setStatus(const QString& status)
{
    if (m_status == status)
        return;
    m_status = status;
    emit this->status(status);
}

void Task::setDetails(const QString& details)
{
    if (m_details == details)
        return;
    m_details = details;
    emit this->details(details);
}

void Task::setProgress(qint64 current, qint64 total)
{
    if (m_progress == current && m_progressTotal == total)
        return;
    m_progress = current;
    m_progressTotal = total;
    emit progress(current, total);
}
