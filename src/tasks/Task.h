// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "tasks/SharedQObjectPtr.h"

#include <QLoggingCategory>
#include <QRunnable>
#include <QStringList>
#include <QUuid>

#include <memory>

Q_DECLARE_LOGGING_CATEGORY(taskLogC)

enum class TaskStepState { Waiting, Running, Failed, Succeeded };
Q_DECLARE_METATYPE(TaskStepState)

/// The progress of one subtask of a composite task.
struct TaskStepProgress
{
    QUuid uid;
    qint64 current = 0;
    qint64 total = -1;
    qint64 old_current = 0;
    qint64 old_total = -1;
    QString status;
    QString details;
    TaskStepState state = TaskStepState::Waiting;
};
Q_DECLARE_METATYPE(TaskStepProgress)

using TaskStepProgressList = QList<std::shared_ptr<TaskStepProgress>>;

/// A piece of asynchronous work. It can be started again after it has ended, and ends exactly once per run:
/// a subclass does its work in `executeTask()` and calls one of `emitSucceeded()`, `emitFailed()` and
/// `emitAborted()`. Everything happens on the thread that owns the task.
class Task : public QObject, public QRunnable
{
    Q_OBJECT

public:
    using Ptr = shared_qobject_ptr<Task>;
    enum class State { Inactive, Running, Succeeded, Failed, AbortedByUser };

    /// `debug` is off for tasks that are made in large numbers: their starts and ends are not logged.
    explicit Task(bool debug = true);
    ~Task() override;

    bool isRunning() const { return m_state == State::Running; }
    bool isFinished() const { return m_state != State::Inactive && m_state != State::Running; }
    bool wasSuccessful() const { return m_state == State::Succeeded; }
    bool wasAborted() const { return m_state == State::AbortedByUser; }

    QString failReason() const { return m_failReason; }
    QString getStatus() const { return m_status; }
    QString getDetails() const { return m_details; }
    qint64 getProgress() const { return m_progress; }
    qint64 getTotalProgress() const { return m_progressTotal; }
    QUuid getUid() const { return m_uid; }

    virtual bool hasMultipleSteps() const { return false; }
    virtual QStringList warnings() const { return m_warnings; }
    virtual bool canAbort() const { return m_canAbort; }
    /// Whether the task is only waiting for the disk.
    virtual bool isSyncingToDisk() const { return false; }
    virtual TaskStepProgressList getStepProgress() const { return {}; }

    /// The name of the task for log lines.
    QString describe() const;

    void logWarning(const QString& line);

    /// Called when the last `shared_qobject_ptr` to the task is gone. Subclasses stop working and emit nothing more.
    virtual void stopSilently() {}

    /// Mirrors the other task's status, details, progress and steps, but not its end.
    void propagateFromOther(Task* other);

    /// Shows the other task as one step of this one, whose own progress does not change.
    void propagateAsStep(Task* other);

signals:
    void started();
    void progress(qint64 current, qint64 total);
    void diskSyncStarted();
    void finished();
    void succeeded();
    void aborted();
    void failed(QString reason);
    void status(QString status);
    void details(QString details);
    void warningLogged(const QString& warning);
    void stepProgress(const TaskStepProgress& task_progress);
    void abortStatusChanged(bool can_abort);
    void abortButtonTextChanged(QString text);

public slots:
    void run() override { start(); }
    virtual void start();

    /// Asks the task to stop, and returns whether it can. It may still run for a while.
    virtual bool abort();

    void setAbortable(bool can_abort);
    void setAbortButtonText(QString text) { emit abortButtonTextChanged(std::move(text)); }
    void setStatus(const QString& status);
    void setDetails(const QString& details);
    void setProgress(qint64 current, qint64 total);

protected slots:
    virtual void emitSucceeded();
    virtual void emitAborted();
    virtual void emitFailed(QString reason = {});
    virtual void propagateStepProgress(const TaskStepProgress& task_progress) { emit stepProgress(task_progress); }

protected:
    virtual void executeTask() = 0;

    /// Emits `succeeded`, `failed` or `aborted`, and then `finished`.
    void announceEnd();

    State m_state = State::Inactive;
    QStringList m_warnings;
    QString m_failReason;
    QString m_status;
    QString m_details;
    qint64 m_progress = 0;
    qint64 m_progressTotal = 100;

private:
    void logStart() const;

    const bool m_debug;
    bool m_canAbort = false;
    const QUuid m_uid = QUuid::createUuid();
};
