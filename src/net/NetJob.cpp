// SPDX-License-Identifier: GPL-3.0-or-later
#include "net/NetJob.h"

#include "core/AppServices.h"
#include "core/SettingsObject.h"
#include "net/NetworkManager.h"
#include "net/Sinks.h"

#include <map>

namespace {

constexpr int defaultWidth = 6;

Net::NetRequest* requestOf(const Task::Ptr& task)
{
    return static_cast<Net::NetRequest*>(task.get());
}

bool isRetryable(const Net::NetRequest& failed)
{
    return failed.replyStatusCode() != 404 && !failed.wasAborted();
}

bool isRateLimited(const Net::NetRequest& failed)
{
    return failed.isRateLimited();
}

bool isRetryableAtOnce(const Net::NetRequest& failed)
{
    return isRetryable(failed) && !isRateLimited(failed);
}

} // namespace

NetJob::NetJob(const QString& name, QNetworkAccessManager* network, int width)
    : ConcurrentTask(name, defaultWidth), m_networks{network}
{
    const auto* app = AppServices::instance();
    if (width < 0 && app)
        width = app->settings()->get("NumberOfConcurrentDownloads").toInt();
    if (width > 0)
        m_width = width;
}

NetJob::~NetJob()
{
    closeRetryWindow();
}

bool NetJob::addNetAction(const Net::NetRequest::Ptr& request)
{
    addTask(request);
    if (isRunning())
        scheduleNextSubTask();
    return true;
}

void NetJob::increaseConcurrency()
{
    constexpr int factor = 4;
    m_width *= factor;
    while (m_networks.size() < factor)
        m_networks.append(new NetworkManager(this));
}

bool NetJob::canAbort() const
{
    const auto agrees = [](const Task::Ptr& task) { return task->canAbort(); };
    return std::all_of(m_queue.begin(), m_queue.end(), agrees) &&
           std::all_of(m_running.begin(), m_running.end(), agrees);
}

QList<Net::NetRequest*> NetJob::getFailedActions() const
{
    QList<Net::NetRequest*> requests;
    for (const Task::Ptr& task : m_failed)
        requests.append(requestOf(task));
    return requests;
}

QStringList NetJob::getFailedFiles() const
{
    QStringList addresses;
    for (const Net::NetRequest* request : getFailedActions())
        addresses.append(Net::loggableAddress(request->url())); // callers add them to error messages, which are logged
    return addresses;
}

QStringList NetJob::getDamagedFiles() const
{
    QStringList names;
    for (const Net::NetRequest* request : getFailedActions()) {
        if (request->failReason() != Net::validationError)
            continue;
        const QString name = request->objectName().section('/', -1); // `url()` may have no name after a redirect
        names += QUrl::fromPercentEncoding(name.toUtf8());
    }
    names.sort();
    return names;
}

bool NetJob::isOnline() const
{
    return std::any_of(m_failed.begin(), m_failed.end(), [](const Task::Ptr& task) {
        const QNetworkReply::NetworkError error = requestOf(task)->error();
        return error != QNetworkReply::HostNotFoundError && error != QNetworkReply::NetworkSessionFailedError;
    });
}

bool NetJob::canRetry() const
{
    return hasFailed(isRetryable);
}

bool NetJob::hasFailed(bool (*isMeant)(const Net::NetRequest&)) const
{
    return std::any_of(m_failed.begin(), m_failed.end(),
                       [isMeant](const Task::Ptr& task) { return isMeant(*requestOf(task)); });
}

void NetJob::executeTask()
{
    m_unansweredCount = 0;
    // Repeat requests that were aborted in an earlier run, or had not started yet.
    requeueFailed([](const Net::NetRequest& request) { return request.wasAborted() || !request.isFinished(); });
    ConcurrentTask::executeTask();
}

void NetJob::subTaskFinished(Task::Ptr task, TaskStepState state)
{
    const Net::NetRequest& request = *requestOf(task);
    if (request.replyStatusCode() > 0) {
        if (isNetworkSilent())
            startAgain();
        m_unansweredCount = 0;
    } else if (state == TaskStepState::Failed && (request.hasTimedOut() || m_unansweredCount > 0)) {
        ++m_unansweredCount;
    }
    ConcurrentTask::subTaskFinished(std::move(task), state);
}

/// Whether so many requests in a row had no answer that some of them must have had new connections.
bool NetJob::isNetworkSilent() const
{
    return m_askRetry && m_unansweredCount > std::max(m_width, 2);
}

void NetJob::executeNextSubTask()
{
    if (m_heldBackReason) // nothing starts until the player has answered
        return;
    if (isRunning() && isNetworkSilent()) {
        if (m_running.isEmpty())
            endWithResults();
        return;
    }
    const auto isWanted = m_tryCount == 0 ? isRetryable : isRetryableAtOnce; // 0: the player asked for it
    if (isRunning() && m_queue.isEmpty() && m_running.isEmpty() && hasFailed(isWanted) && m_tryCount < m_maxTries) {
        ++m_tryCount;
        requeueFailed(isWanted);
    }
    if (!m_queue.isEmpty())
        requestOf(m_queue.head())->setNetwork(leastBusyNetwork());
    ConcurrentTask::executeNextSubTask();
}

/// Returns the manager for a request. Each one has only six connections per server, and waiting requests time out.
QNetworkAccessManager* NetJob::leastBusyNetwork() const
{
    const auto countRequests = [this](const QNetworkAccessManager* network) {
        return std::count_if(m_running.begin(), m_running.end(),
                             [network](const Task::Ptr& task) { return requestOf(task)->network() == network; });
    };
    return *std::min_element(m_networks.begin(), m_networks.end(),
                             [&](auto* a, auto* b) { return countRequests(a) < countRequests(b); });
}

void NetJob::requeueFailed(bool (*isWanted)(const Net::NetRequest&))
{
    const TaskSet failed = m_failed;
    for (const Task::Ptr& task : failed) {
        if (!isWanted(*requestOf(task)))
            continue;
        m_finished.remove(task.get());
        m_failed.remove(task.get());
        m_queue.enqueue(task);
    }
}

bool NetJob::mayAskRetry() const
{
    const auto* app = AppServices::instance();
    return s_openRetryWindow && app && m_askRetry && isRunning() &&
           m_manualTryCount < app->settings()->get("NumberOfManualRetries").toInt() && isOnline();
}

/// Replaces the requests' technical error messages by texts for the player.
QString NetJob::toUserMessage(QString reason) const
{
    if (hasFailed(isRateLimited)) {
        std::map<QString, QString> texts; // one for each host, as the times in them differ
        for (const Net::NetRequest* request : getFailedActions()) {
            if (isRateLimited(*request))
                reason.replace(request->failReason(),
                               texts.emplace(request->url().host(), request->describeFailure()).first->second);
        }
        QStringList lines = reason.split('\n');
        lines.removeDuplicates();
        reason = lines.join('\n');
    }
    if (QStringList damaged = getDamagedFiles(); !damaged.isEmpty()) {
        constexpr int most = 10; // so that they fit into a message box
        if (damaged.size() > most)
            damaged = damaged.first(most) + QStringList("…");
        reason.replace(Net::validationError, tr("Arrived damaged: %1").arg(damaged.join(", ")));
    }
    return reason;
}

void NetJob::emitFailed(QString reason)
{
    reason = toUserMessage(reason);
    if (!mayAskRetry()) {
        ConcurrentTask::emitFailed(reason);
        return;
    }
    ++m_manualTryCount;
    m_heldBackReason = reason;
    m_retryWindow = s_openRetryWindow(*this);
}

void NetJob::answerRetry(bool retry)
{
    closeRetryWindow();
    if (!m_heldBackReason) // aborted in the meantime
        return;
    const QString reason = *std::exchange(m_heldBackReason, std::nullopt);
    if (retry) {
        m_tryCount = 0;
        m_unansweredCount = std::min(m_unansweredCount, 1); // the row goes on until there is an answer
        startAgain();
    } else {
        ConcurrentTask::emitFailed(reason);
    }
}

/// Starts as many queued requests as at the beginning, or one of the failed, which are repeated one after the other.
void NetJob::startAgain()
{
    for (auto starts = std::clamp<qsizetype>(m_queue.size(), 1, m_width); starts > 0; --starts)
        scheduleNextSubTask();
}

/// Deletes the window later, as this may be called from one of its signals.
void NetJob::closeRetryWindow()
{
    if (m_retryWindow)
        m_retryWindow->deleteLater();
    m_retryWindow.clear();
}

bool NetJob::abort()
{
    for (const Task::Ptr& task : std::as_const(m_queue))
        m_failed.insert(task.get(), task);
    m_queue.clear();
    if (!isRunning())
        return true;

    m_heldBackReason.reset();
    closeRetryWindow();

    bool allStopped = true;
    const TaskSet running = m_running; // a copy, as `abort` ends requests at once
    for (const Task::Ptr& task : running) {
        if (task->isRunning())
            allStopped = task->abort() && allStopped;
        else
            subTaskFailed(task, "Aborted"); // scheduled, but not started yet
    }
    if (allStopped)
        emitAborted();
    else
        emitFailed(tr("Failed to abort all tasks in the NetJob!"));
    return allStopped;
}

void NetJob::updateState()
{
    emit progress(m_finished.size(), totalSize());
    setStatus(
        tr("Executing %1 task(s) (%2 out of %3 are done)")
            .arg(QString::number(m_running.size()), QString::number(m_finished.size()), QString::number(totalSize())));
}
