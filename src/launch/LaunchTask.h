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

/// One launch of an instance: runs its steps in order, and tells every step that was reached when all is over.
/// A step may pause the launch until whoever runs it calls `proceed()`, so without an answer to `readyForLaunch`
/// and `requestProgress` the launch waits for ever. Everything that the steps and the game write is kept in the
/// game log, without the account's secrets.
class LaunchTask : public Task
{
    Q_OBJECT

public:
    /// `Waiting` lasts from the first pause to the end. A launch that was aborted ends as `Failed`.
    enum class State { NotStarted, Running, Waiting, Failed, Aborted, Finished };
    Q_ENUM(State)

    /// The instance counts as running from here on.
    static std::unique_ptr<LaunchTask> create(LaunchHost* instance);
    ~LaunchTask() override;

    void appendStep(shared_qobject_ptr<LaunchStep> step) { m_steps.append(std::move(step)); }
    void prependStep(shared_qobject_ptr<LaunchStep> step) { m_steps.prepend(std::move(step)); }

    /// Secrets, and what the log shows in their place.
    void setCensorFilter(QMap<QString, QString> filter) { m_censorFilter = std::move(filter); }
    QString censorPrivateInfo(QString in) const;

    LaunchHost* instance() const { return m_instance; }
    State state() const { return m_launchState; }

    /// Process id of the game; -1 while it does not run.
    qint64 pid() const { return m_pid; }
    void setPid(qint64 pid) { m_pid = pid; }

    shared_qobject_ptr<LogModel> getLogModel();

    /// The command with variables of the instance filled in, or of its game when `launchEnvironment` is set.
    QString substituteVariables(const QString& command, bool launchEnvironment) const;

    bool canAbort() const override;

signals:
    /// The game may start; `proceed()` lets it.
    void readyForLaunch();
    /// The task wants to be shown; `proceed()` lets it begin.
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
    void logHeldText();

    LaunchHost* const m_instance;
    shared_qobject_ptr<LogModel> m_logModel;
    QList<shared_qobject_ptr<LaunchStep>> m_steps;
    QMap<QString, QString> m_censorFilter;
    int m_currentStep = -1;
    bool m_isFaultLogged = false; ///< by the current step, in its own words
    State m_launchState = State::NotStarted;
    qint64 m_pid = -1;
    LogParser m_stdoutParser;
    LogParser m_stderrParser;
};

/// One step of a launch, which owns it. It writes to the game log through `logLine` and `logLines`.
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
    /// The launch goes on after a pause.
    virtual void proceed() {}
    /// The launch is over, well or not. Called on every step that was started, the last one first.
    virtual void finalize() {}

protected:
    LaunchTask* const m_parent;
};

/// Runs any task as a step. The task begins when the launch goes on after the pause to show it.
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

/// Fills in `$NAME` and `${NAME}`. What has no value stays as it is written.
QString expandVariables(const QString& text, const QProcessEnvironment& env);
