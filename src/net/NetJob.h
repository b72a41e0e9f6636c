// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "net/NetRequest.h"
#include "tasks/ConcurrentTask.h"

#include <functional>
#include <optional>

/// Runs HTTP requests, a few at a time. When all have ended, repeats the failed ones: twice automatically, then as
/// often as the player wants and the settings allow, but never after an HTTP 404. A rate-limited request waits and
/// retries by itself if it has `AutoRetry`; the job only repeats it when the player wants that.
///
/// When nothing answers any more, asks the player before it starts the other requests. With `setAskRetry(false)`, it
/// starts them all.
class NetJob : public ConcurrentTask
{
    Q_OBJECT

public:
    using Ptr = shared_qobject_ptr<NetJob>;

    /// `width` is the number of parallel requests. If it is negative, the player's setting is used.
    NetJob(const QString& name, QNetworkAccessManager* network, int width = -1);
    ~NetJob() override;

    /// Can be called while the job is running: the request then starts as soon as another one has ended.
    bool addNetAction(const Net::NetRequest::Ptr& request);

    int size() const { return totalSize(); }
    /// Checks every request, so it is too slow to be called for each progress report.
    bool canAbort() const override;

    /// These stay valid after the job has ended.
    QList<Net::NetRequest*> getFailedActions() const;
    QStringList getFailedFiles() const;
    /// Whether some downloaded files failed their validation. The error message names them.
    bool hasDamagedFiles() const { return !getDamagedFiles().isEmpty(); }

    /// Whether any request failed for another reason than a missing network.
    bool isOnline() const;

    /// Whether it makes sense to retry any failed request.
    bool canRetry() const;

    /// For thousands of small files, which mostly wait for the network: runs four times as many requests in parallel.
    /// Must be called before the start.
    void increaseConcurrency();

    /// Whether to ask the player to retry. Off for callers that handle failures themselves.
    void setAskRetry(bool ask) { m_askRetry = ask; }

    /// Disables automatic retries, for requests that change something: a failed one may still have taken effect.
    void disableRetries() { m_maxTries = 1; }

    /// How often the failed requests were tried since the player was last asked.
    int attempts() const { return m_tryCount; }

    /// Set by the user interface. Opens a window that shows the failures, without blocking, and returns it. The window
    /// calls `answerRetry`. The job then deletes the window, or earlier if the job is aborted.
    static inline std::function<QObject*(NetJob& job)> s_openRetryWindow;

public slots:
    bool abort() override;
    void answerRetry(bool retry);

protected slots:
    void emitFailed(QString reason) override;
    void executeTask() override;
    void executeNextSubTask() override;
    void subTaskFinished(Task::Ptr task, TaskStepState state) override;

protected:
    void updateState() override;

private:
    using ConcurrentTask::addTask; // private, as a job only runs requests

    bool isNetworkSilent() const;
    void startAgain();
    QStringList getDamagedFiles() const;
    bool mayAskRetry() const;
    bool hasFailed(bool (*isMeant)(const Net::NetRequest&)) const;
    void requeueFailed(bool (*isWanted)(const Net::NetRequest&));
    QString toUserMessage(QString reason) const;
    void closeRetryWindow();
    QNetworkAccessManager* leastBusyNetwork() const;

    QList<QNetworkAccessManager*> m_networks; ///< the one of the constructor comes first
    int m_tryCount = 1;
    int m_maxTries = 3;
    bool m_askRetry = true;
    int m_manualTryCount = 0;
    int m_unansweredCount = 0; ///< failed requests without an answer, in a row that began with a time-out

    std::optional<QString> m_heldBackReason; ///< the error message, while the player is being asked
    QPointer<QObject> m_retryWindow;
};
