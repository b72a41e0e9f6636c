// SPDX-License-Identifier: GPL-3.0-or-later
#include "launch/LaunchTask.h"

#include "launch/LaunchHost.h"
#include "launch/LogModel.h"

#include <QCoreApplication>
#include <QRegularExpression>

#include <utility>

// Drives a launch as a chain of steps. `executeTask` starts the first one, and the `finished`
// signal of each step leads back to `onStepFinished`, which starts the next or ends the launch
// through `finalizeSteps`. `m_currentStep` and `m_launchState` are shared by the pausing,
// continuing and aborting methods, which mostly pass the request on to the current step. Output
// takes another path: `onLogLine` sends process output through a parser, and `writeToLog` censors
// the result and appends it to the log.
std::unique_ptr<LaunchTask> LaunchTask::create(LaunchHost* instance)
{
    instance->setRunning(true);
    return std::unique_ptr<LaunchTask>(new LaunchTask(instance));
}

// Leaves the running mark of the instance alone. The state `Finished` makes `abort()` return
// without doing anything.
std::unique_ptr<LaunchTask> LaunchTask::createEnded(LaunchHost* instance, shared_qobject_ptr<LogModel> log)
{
    std::unique_ptr<LaunchTask> launch(new LaunchTask(instance));
    launch->m_logModel = std::move(log);
    launch->m_launchState = State::Finished;
    return launch;
}

LaunchTask::~LaunchTask()
{
    // Deletes the steps now, not from the event loop, as a step uses its launch on any output of its process.
    for (auto& step : m_steps) {
        // Kept because `reset()` only schedules the deletion, which `sendPostedEvents` then
        // carries out for this one object.
        LaunchStep* const released = step.get();
        step.reset();
        QCoreApplication::sendPostedEvents(released, QEvent::DeferredDelete);
    }
}

void LaunchTask::executeTask()
{
    // The launch was aborted before its first step, and `abort()` has already reset the running
    // mark.
    if (m_launchState == State::Aborted) {
        emitAborted();
        return;
    }
    m_instance->setLastLaunchFailed(false);
    if (m_steps.isEmpty()) {
        finalizeSteps(true, {});
        return;
    }
    m_launchState = State::Running;
    // `m_currentStep` is still -1, so this skips the checks of an ended step and starts step 0.
    onStepFinished();
}

void LaunchTask::onStepFinished()
{
    if (m_currentStep >= 0) {
        // Comes first, so that the last output of a process stands above the failure message and
        // the next step starts with empty parsers.
        flushLogParsers();
        const LaunchStep& step = *m_steps[m_currentStep];
        // The reason is logged only if the step has not logged a warning or an error itself, which
        // avoids reporting one fault twice.
        if (!step.wasSuccessful()) {
            if (!m_isFaultLogged && !step.wasAborted())
                writeToLog(MessageLevel::Fatal, tr("The launch failed: %1").arg(step.failReason()));
            finalizeSteps(false, step.failReason());
            return;
        }
        if (m_launchState == State::Aborted) { // the abort came too late for the step, but not for the launch
            finalizeSteps(false, tr("Aborted"));
            return;
        }
        if (m_currentStep == m_steps.size() - 1) {
            finalizeSteps(true, {});
            return;
        }
    }
    ++m_currentStep;
    m_isFaultLogged = false;
    // Must come last: a step may end inside `start()` and enter this method again, which needs the
    // new index and the cleared flag.
    m_steps[m_currentStep]->start();
}

void LaunchTask::finalizeSteps(bool successful, const QString& error)
{
    // Steps that were never started are left out. With an index of -1, there is nothing to
    // finalize.
    for (int i = m_currentStep; i >= 0; --i)
        m_steps[i]->finalize();

    if (successful) {
        m_launchState = State::Finished;
        emitSucceeded();
    } else {
        m_launchState = State::Failed;
        emitFailed(error);
    }
}

void LaunchTask::emitSucceeded()
{
    // The instance is updated before the signals go out, so their receivers see it as stopped.
    // `emitFailed` keeps the same order.
    m_instance->setRunning(false);
    Task::emitSucceeded();
}

void LaunchTask::emitFailed(QString reason)
{
    m_instance->setRunning(false);
    m_instance->setLastLaunchFailed(true);
    Task::emitFailed(std::move(reason));
}

/// Returns whether the launch is paused. A step may still request a pause after its abort, and is then aborted again.
bool LaunchTask::pause()
{
    if (!isRunning()) // the step has ended already
        return false;
    if (m_launchState == State::Aborted) {
        m_steps[m_currentStep]->abort();
        return false;
    }
    m_launchState = State::Waiting;
    return true;
}

void LaunchTask::onReadyForLaunch()
{
    if (pause())
        emit readyForLaunch();
}

void LaunchTask::onProgressReportingRequested()
{
    if (pause())
        emit requestProgress(m_steps[m_currentStep].get());
}

void LaunchTask::proceed()
{
    // The state stays `Waiting` afterwards, so a later call goes to whichever step is current
    // then. Steps that do not override `proceed()` ignore it.
    if (m_launchState == State::Waiting)
        m_steps[m_currentStep]->proceed();
}

bool LaunchTask::canAbort() const
{
    if (m_launchState == State::Running || m_launchState == State::Waiting)
        return m_steps[m_currentStep]->canAbort();
    // An ended launch cannot be aborted, although `abort()` returns true for it.
    return m_launchState == State::NotStarted;
}

bool LaunchTask::abort()
{
    switch (m_launchState) {
    case State::Failed:
    case State::Aborted:
    case State::Finished:
        return true;
    case State::NotStarted:
        m_launchState = State::Aborted;
        m_instance->setRunning(false);
        // If the task has been started already, `executeTask` will report the abort. Otherwise
        // nothing else would, so the signals are emitted here.
        if (!isRunning()) {
            emit aborted();
            emit finished();
        }
        return true;
    case State::Running:
    case State::Waiting:
        break;
    }

    if (!canAbort())
        return false;
    // Set first, because the step may end the launch inside its abort().
    const State previous = std::exchange(m_launchState, State::Aborted);
    const bool agreed = m_steps[m_currentStep]->abort();
    // A refusal restores the state, unless the step has ended the launch meanwhile: `Failed` or
    // `Finished` must not be overwritten.
    if (!agreed && m_launchState == State::Aborted)
        m_launchState = previous;
    return agreed;
}

shared_qobject_ptr<LogModel> LaunchTask::getLogModel()
{
    if (!m_logModel) {
        m_logModel = makeShared<LogModel>();
        // Set before the overflow message is built, because the model corrects the limit: a
        // setting of 0 appears as 1 in the message.
        m_logModel->setMaxLines(getConsoleMaxLines(m_instance->settings()));
        m_logModel->setStopOnOverflow(shouldStopOnConsoleOverflow(m_instance->settings()));
        m_logModel->setOverflowMessage(tr("Stopped watching the game log because the log length surpassed %1 lines.\n"
                                          "You may have to fix your mods because the game is still logging to files and"
                                          " likely wasting harddrive space at an alarming rate!")
                                           .arg(m_logModel->getMaxLines()));
    }
    return m_logModel;
}

void LaunchTask::onLogLines(const QStringList& lines, MessageLevel level)
{
    for (const QString& line : lines)
        onLogLine(line, level);
}

void LaunchTask::onLogLine(QString line, MessageLevel level)
{
    // Uses the level that came with the line, not one that parsing finds in it. The flag stays set
    // until the next step starts.
    m_isFaultLogged |= level >= MessageLevel::Warning;
    if (!parseXmlLogs(line, level))
        writeToLog(level, std::move(line));
}

/// The one way into the game log, so that no secret gets past the filter.
void LaunchTask::writeToLog(MessageLevel level, QString text)
{
    getLogModel()->append(level, censorPrivateInfo(std::move(text)));
}

/// Parses a line of a process, with one parser for each stream. Returns whether the line was handled.
bool LaunchTask::parseXmlLogs(const QString& line, MessageLevel level)
{
    if (level != MessageLevel::StdOut && level != MessageLevel::StdErr)
        return false;

    // An event may span several lines, and a shared parser would mix its parts with lines of the
    // other stream.
    LogParser& parser = level == MessageLevel::StdOut ? m_stdoutParser : m_stderrParser;
    parser.appendLine(line);
    // May be empty while an event is incomplete. The line still counts as handled, since the
    // parser holds its text.
    const QList<LogParser::Item> items = parser.parseAvailable();
    if (const auto& error = parser.getError()) {
        writeToLog(MessageLevel::Error,
                   tr("[Log4j Parse Error] Failed to parse log4j log event: %1").arg(error->message));
        // The caller then logs the raw line as well, below the parse error.
        return false;
    }

    for (const LogParser::Item& item : items) {
        if (const auto* chunk = std::get_if<LogParser::TextChunk>(&item)) {
            QString text = chunk->text;
            MessageLevel textLevel = MessageLevel::takeFromLine(text);
            if (textLevel == MessageLevel::Unknown)
                textLevel = LogParser::guessLevel(line, getLogModel()->previousLevel());
            writeToLog(textLevel, std::move(text));
        } else if (const auto* event = std::get_if<LogParser::LogEvent>(&item)) {
            const QString time = event->timestamp.toLocalTime().toString("HH:mm:ss");
            // Gives lines like `[12:30:05] [main/INFO] [Name]: text`. All values are passed in one
            // `arg` call, so a `%1` inside a message is not replaced in turn.
            writeToLog(event->level, QString("[%1] [%2/%3] [%4]: %5")
                                         .arg(time, event->thread, event->levelText, event->logger, event->message));
        }
    }
    return true;
}

/// Logs incomplete events when a step has ended, as their text may tell why the game crashed.
void LaunchTask::flushLogParsers()
{
    if (QString text = m_stdoutParser.takeIncompleteText(); !text.isEmpty())
        writeToLog(MessageLevel::StdOut, std::move(text));
    if (QString text = m_stderrParser.takeIncompleteText(); !text.isEmpty())
        writeToLog(MessageLevel::StdErr, std::move(text));
}

QString LaunchTask::censorPrivateInfo(QString in) const
{
    for (auto it = m_censorFilter.begin(); it != m_censorFilter.end(); ++it) {
        // An empty key would match at every position and scatter its replacement through the whole
        // text.
        if (!it.key().isEmpty())
            in.replace(it.key(), it.value());
    }
    return in;
}

QString LaunchTask::substituteVariables(const QString& command, bool launchEnvironment) const
{
    return expandVariables(command,
                           launchEnvironment ? m_instance->createLaunchEnvironment() : m_instance->createEnvironment());
}

// These connections are all that ties a step to the launch's progress, so a subclass only emits
// signals. The step runs only if it is also added with `appendStep` or `prependStep`.
LaunchStep::LaunchStep(LaunchTask* parent) : m_parent(parent)
{
    connect(this, &LaunchStep::readyForLaunch, parent, &LaunchTask::onReadyForLaunch);
    connect(this, &LaunchStep::logLine, parent, &LaunchTask::onLogLine);
    connect(this, &LaunchStep::logLines, parent, &LaunchTask::onLogLines);
    connect(this, &LaunchStep::finished, parent, &LaunchTask::onStepFinished);
    connect(this, &LaunchStep::progressReportingRequest, parent, &LaunchTask::onProgressReportingRequested);
}

void TaskStepWrapper::executeTask()
{
    connect(m_task.get(), &Task::finished, this, &TaskStepWrapper::updateFinished, Qt::SingleShotConnection);
    connect(m_task.get(), &Task::warningLogged, this,
            [this](const QString& warning) { emit logLine(warning, MessageLevel::Warning); });
    propagateFromOther(m_task.get());
    // Emitted last, because a receiver may call `proceed()` at once, and the task must not start
    // before its signals are connected.
    emit progressReportingRequest();
}

void TaskStepWrapper::proceed()
{
    if (m_task)
        m_task->start();
}

void TaskStepWrapper::updateFinished()
{
    // With `m_task` empty, a late `proceed()` or `abort()` no longer reaches the ended task, while
    // the local pointer keeps it alive for its result.
    const Task::Ptr task = std::exchange(m_task, {});
    if (task->wasSuccessful()) {
        emitSucceeded();
        return;
    }
    const QString error = tr("Instance update failed because: %1\n\n").arg(task->failReason());
    emit logLine(error, MessageLevel::Fatal);
    emitFailed(error);
}

bool TaskStepWrapper::abort()
{
    // A running task has to agree, and its end then arrives in `updateFinished`. A waiting one
    // sends no signal, so the step ends itself below.
    if (m_task && m_task->isRunning())
        return m_task->canAbort() && m_task->abort();
    if (isRunning())
        emitAborted(); // the task was never started
    return true;
}

QString expandVariables(const QString& text, const QProcessEnvironment& env)
{
    // Matches names with and without braces. An unclosed brace or any other character is matched, but kept as text.
    static const QRegularExpression reference(R"(\$(?:\{([^}]*)\}|\{[^}]*\z|([\p{L}\p{N}_]+)|.))",
                                              QRegularExpression::DotMatchesEverythingOption);
    QString result;
    qsizetype end = 0;
    for (auto matches = reference.globalMatch(text); matches.hasNext();) {
        const QRegularExpressionMatch match = matches.next();
        // At most one of the two groups has matched, so joining them gives the name. With `A` set
        // to 1 and `B` unset, `$A-${B}` becomes `1-${B}`, and `$$A` stays as it is, since `$$` is
        // one match without a name.
        const QString value = env.value(match.captured(1) + match.captured(2));
        result += QStringView(text).sliced(end, match.capturedStart() - end);
        result += value.isEmpty() ? match.captured() : value;
        end = match.capturedEnd();
    }
    result += QStringView(text).sliced(end);
    return result;
}
