// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "net/NetRequest.h"
#include "tasks/ConcurrentTask.h"

#include <functional>
#include <optional>

/// Runs HTTP requests, a few at a time. When all have ended, those that failed are tried again, twice by the job
/// itself and then as often as the player wants to and the settings allow; a 404 is final. A 429 asks for a pause,
/// which the request itself makes if it has the option: after that, only the player tries again.
class NetJob : public ConcurrentTask
{
    Q_OBJECT

public:
    using Ptr = shared_qobject_ptr<NetJob>;

    /// A negative width takes the player's setting.
    NetJob(const QString& name, QNetworkAccessManager* network, int width = -1);
    ~NetJob() override;

    /// Also while the job runs: the request starts as soon as there is room.
    bool addNetAction(const Net::NetRequest::Ptr& request);

    int size() const { return totalSize(); }
    /// Asks every request, so it is too slow to be called for each progress report.
    bool canAbort() const override;

    /// These stay valid after the job has ended.
    QList<Net::NetRequest*> getFailedActions() const;
    QStringList getFailedFiles() const;
    /// Whether some files have arrived, but are not what was expected. The reason of the failure names them.
    bool hasDamagedFiles() const { return !getDamagedFiles().isEmpty(); }

    /// Whether a failure was of another kind than "there is no network".
    bool isOnline() const;

    /// Whether a failure is worth another try.
    bool canRetry() const;

    /// For thousands of small files, which mostly wait for the way to the server and back: runs four times as many at
    /// once. To be called before the start.
    void expectSmallFiles();

    /// For jobs whose caller deals with failures itself: off.
    void setAskRetry(bool ask) { m_askRetry = ask; }

    /// For requests that change something: one that failed may have arrived all the same. Only the player repeats it.
    void tryOnce() { m_maxTries = 1; }

    /// How often the failed requests were tried since the player was last asked.
    int attempts() const { return m_tryCount; }

    /// Set by the user interface: opens a window that shows what has failed, without blocking, and returns it.
    /// The window calls `answerRetry` of the job. The job deletes it then, or when it is aborted before.
    static inline std::function<QObject*(NetJob& job)> s_openRetryWindow;

public slots:
    bool abort() override;
    void answerRetry(bool retry);

protected slots:
    void emitFailed(QString reason) override;
    void executeTask() override;
    void executeNextSubTask() override;

protected:
    void updateState() override;

private:
    using ConcurrentTask::addTask; // requests only

    QStringList getDamagedFiles() const;
    bool mayAskRetry() const;
    bool hasFailed(bool (*isMeant)(const Net::NetRequest&)) const;
    void requeueFailed(bool (*isWanted)(const Net::NetRequest&));
    QString inPlainWords(QString reason) const;
    void closeRetryWindow();
    QNetworkAccessManager* leastBusyNetwork() const;

    QList<QNetworkAccessManager*> m_networks; ///< the given one first
    int m_tryCount = 1;
    int m_maxTries = 3;
    bool m_askRetry = true;
    int m_manualTryCount = 0;

    std::optional<QString> m_heldBackReason; ///< of the failure, while the player is asked
    QPointer<QObject> m_retryWindow;
};
