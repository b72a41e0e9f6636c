// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "launch/LogParser.h"
#include "launch/MessageLevel.h"
#include "tasks/Task.h"

#include <QMap>
#include <QProcessEnvironment>

#include <memory>

class LaunchHost;
class LaunchStep;
class LogModel;

/// One launch of an instance. Runs its steps in order and, at the end, calls `finalize` on every step that was started.
/// A step may pause the launch, which emits `readyForLaunch` or `requestProgress`: the receiver has to call
/// `proceed()`, or the launch never continues. All output of the steps and the game goes to the game log, without the
/// account's secrets.
class LaunchTask : public Task
{
    Q_OBJECT

public:
    /// `Waiting` lasts from the first pause to the end. A launch that was aborted ends as `Failed`.
    enum class State { NotStarted, Running, Waiting, Failed, Aborted, Finished };
    Q_ENUM(State)

    /// Creates a launch, and marks the instance as running.
    static std::unique_ptr<LaunchTask> create(LaunchHost* instance);
    /// Creates an ended launch, which only has a log.
    static std::unique_ptr<LaunchTask> createEnded(LaunchHost* instance, shared_qobject_ptr<LogModel> log);
    ~LaunchTask() override;

    void appendStep(shared_qobject_ptr<LaunchStep> step) { m_steps.append(std::move(step)); }
    void prependStep(shared_qobject_ptr<LaunchStep> step) { m_steps.prepend(std::move(step)); }

    /// Maps each secret to its replacement in the log.
    void setCensorFilter(QMap<QString, QString> filter) { m_censorFilter = std::move(filter); }
    QString censorPrivateInfo(QString in) const;

    LaunchHost* instance() const { return m_instance; }
    State state() const { return m_launchState; }

    /// Process id of the game; -1 while it does not run.
    qint64 pid() const { return m_pid; }
    void setPid(qint64 pid) { m_pid = pid; }

    shared_qobject_ptr<LogModel> getLogModel();

    /// Replaces the variables in a command by their values in the environment of the player's commands, or of the game.
    QString substituteVariables(const QString& command, bool launchEnvironment) const;

    bool canAbort() const override;

signals:
    /// Emitted when the game is ready to start; `proceed()` starts it.
    void readyForLaunch();
    /// Emitted when a task should be shown with its progress; `proceed()` starts it.
    void requestProgress(Task* task);

public slots:
    void proceed();
    bool abort() override;

    void onLogLines(const QStringList& lines, MessageLevel level = MessageLevel::Launcher);
    void onLogLine(QString line, MessageLevel level = MessageLevel::Launcher);
    void onReadyForLaunch();
    void onStepFinished();
    void onProgressReportingRequested();

protected slots:
    void emitSucceeded() override;
    void emitFailed(QString reason = {}) override;

protected:
    void executeTask() override;

private:
    explicit LaunchTask(LaunchHost* instance) : m_instance(instance) {}

    bool pause();
    void finalizeSteps(bool successful, const QString& error);
    void writeToLog(MessageLevel level, QString text);
    bool parseXmlLogs(const QString& line, MessageLevel level);
    void flushLogParsers();

    LaunchHost* const m_instance;
    shared_qobject_ptr<LogModel> m_logModel;
    QList<shared_qobject_ptr<LaunchStep>> m_steps;
    QMap<QString, QString> m_censorFilter;
    int m_currentStep = -1;
    bool m_isFaultLogged = false; ///< the current step has logged a warning or an error
    State m_launchState = State::NotStarted;
    qint64 m_pid = -1;
    LogParser m_stdoutParser;
    LogParser m_stderrParser;
};

/// One step of a launch, owned by the launch. Writes to the game log through `logLine` and `logLines`.
class LaunchStep : public Task
{
    Q_OBJECT

public:
    explicit LaunchStep(LaunchTask* parent);

signals:
    void logLines(QStringList lines, MessageLevel level);
    void logLine(QString line, MessageLevel level);
    /// Pauses the launch until the game may start.
    void readyForLaunch();
    /// Pauses the launch until the step is shown with its progress.
    void progressReportingRequest();

public slots:
    /// Called when the launch continues after a pause.
    virtual void proceed() {}
    /// Called at the end of the launch, successful or not, on every step that was started, the last one first.
    virtual void finalize() {}

protected:
    LaunchTask* const m_parent;
};

/// Runs any task as a step. Pauses the launch until the task is shown, and then starts it.
class TaskStepWrapper : public LaunchStep
{
    Q_OBJECT

public:
    TaskStepWrapper(LaunchTask* parent, Task::Ptr task) : LaunchStep(parent), m_task(std::move(task)) {}

    bool canAbort() const override { return !m_task || m_task->canAbort(); }

public slots:
    bool abort() override;
    void proceed() override;

protected:
    void executeTask() override;

private slots:
    void updateFinished();

private:
    Task::Ptr m_task;
};

/// Replaces `$NAME` and `${NAME}` by their values. Variables without a value are left as they are.
QString expandVariables(const QString& text, const QProcessEnvironment& env);
