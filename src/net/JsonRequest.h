// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "net/NetRequest.h"

#include <QJsonDocument>
#include <QJsonObject>

#include <utility>

class NetJob;

namespace Net {

/// A request to a service that answers in JSON. Succeeds only with valid JSON. The error message is a sentence for the
/// player, which contains the host, but nothing else of the URL. Runs in its own `NetJob`, which retries, and waits
/// when the service asks for a pause. Several requests can run in parallel in a `ConcurrentTask`. The caller keeps the
/// pointer until the end; releasing it earlier cancels the request.
class JsonRequest : public Task
{
    Q_OBJECT

public:
    using Ptr = shared_qobject_ptr<JsonRequest>;

    /// The name is for the log.
    static Ptr get(const QString& name, const QUrl& url);
    static Ptr post(const QString& name, const QUrl& url, const QJsonObject& body);

    /// Use an `ApiHeaderProxy` for the credentials of the mod platforms.
    void addHeaders(std::unique_ptr<HeaderProxy> proxy);
    /// Whether the player is asked to try again after the last attempt.
    void setAskRetry(bool ask) { m_asksRetry = ask; }
    /// For callers that expect an HTTP 404: the player is then not asked to retry.
    void disableRetryOnNotFound() { m_expectsNotFound = true; }
    /// Disables retries, for requests that change something: a failed one may still have taken effect.
    void disableRetries();
    /// Never logs the answer, not even an error message.
    void keepAnswerSecret() { m_request->keepAnswerSecret(); }
    /// Lets redirects lead the body to other hosts, too. Only for bodies without secrets.
    void markBodyAsPublic() { m_request->markBodyAsPublic(); }

    /// The answer, even after an HTTP error. Null when it is no valid JSON.
    const QJsonDocument& answer() const { return m_answer; }
    /// Moves the answer out, so that a long one does not stay in memory as long as the request.
    QJsonDocument takeAnswer() { return std::exchange(m_answer, {}); }
    /// The HTTP status. 0 when there was no answer.
    int statusCode() const { return m_statusCode; }
    /// Whether the service has answered without an HTTP error, but not with valid JSON.
    bool isUnreadable() const { return m_statusCode != 0 && m_statusCode < 400 && m_answer.isNull(); }
    /// The error message for an unreadable answer, also for callers that find unexpected JSON.
    QString unreadableReason() const;

    bool canAbort() const override { return true; }

    void stopSilently() override;

public slots:
    bool abort() override;

signals:
    /// Like `NetRequest::paused`, for callers that don't show the status.
    void paused(const QString& notice);

protected:
    JsonRequest(const QString& name, const std::pair<NetRequest::Ptr, QByteArray*>& request);

    void executeTask() override;
    /// Aborts the running job without emitting a signal.
    virtual void cancelJob();

    QJsonDocument m_answer;
    int m_statusCode = 0;
    bool m_asksRetry = false;

private:
    class SizeLimit;

    void finishJob();

    const NetRequest::Ptr m_request; ///< reused in each run
    QByteArray* const m_text;        ///< receives the answer; owned by `m_request`
    SizeLimit* const m_sizeLimit;    ///< owned by `m_request`
    shared_qobject_ptr<NetJob> m_job;
    bool m_areRetriesDisabled = false;
    bool m_expectsNotFound = false;
};

} // namespace Net
