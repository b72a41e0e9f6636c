// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "net/NetRequest.h"

#include <QJsonDocument>
#include <QJsonObject>

#include <utility>

class NetJob;

namespace Net {

/// One question to a service that answers in JSON. It succeeds only with readable JSON. The reason of a failure is one
/// sentence for the player, which names the service's host, and nothing else of the address.
/// It runs in a job of its own, which tries again as jobs do, after the pause that a service may ask for; several of
/// them run side by side in a `ConcurrentTask`. The caller keeps the pointer until the end. To let go of it cancels the
/// question, and is fine at any time.
class JsonRequest : public Task
{
    Q_OBJECT

public:
    using Ptr = shared_qobject_ptr<JsonRequest>;

    /// The name is for the log.
    static Ptr get(const QString& name, const QUrl& url);
    static Ptr post(const QString& name, const QUrl& url, const QJsonObject& body);

    /// With an `ApiHeaderProxy`: the credentials of the mod platforms.
    void addHeaders(std::unique_ptr<HeaderProxy> proxy);
    /// Whether the player is asked to try again after the last attempt.
    void setAskRetry(bool ask) { m_asksRetry = ask; }
    /// For callers to whom a 404 is an answer: the player is not asked about it.
    void expectNothing() { m_mayFindNothing = true; }
    /// For what changes something: a request that failed may have arrived all the same.
    void tryOnce();
    /// In bytes. A longer answer is not read to its end, and counts as unreadable.
    void setMaxAnswerSize(qint64 size);
    /// Keeps the answer out of the log also when it tells of an error.
    void keepAnswerSecret() { m_request->keepAnswerSecret(); }

    /// What was answered, also together with an HTTP error. Null when that could not be read.
    const QJsonDocument& answer() const { return m_answer; }
    /// Hands it over, so that a long one does not stay as long as the request.
    QJsonDocument takeAnswer() { return std::exchange(m_answer, {}); }
    /// Of HTTP. 0 when no answer came.
    int statusCode() const { return m_statusCode; }
    /// Whether the service means to have answered, but that is no JSON.
    bool isUnreadable() const { return m_statusCode != 0 && m_statusCode < 400 && m_answer.isNull(); }
    /// The reason of such a failure, also for callers that cannot make sense of an answer in JSON.
    QString unreadableReason() const;

    bool canAbort() const override { return true; }

    /// Called when the last holder lets go: from then on nobody hears of this request.
    void deleteLater();

public slots:
    bool abort() override;

signals:
    /// As the signal of `NetRequest`: for who waits for the answer without seeing the status.
    void paused(const QString& notice);

protected:
    JsonRequest(const QString& name, const std::pair<NetRequest::Ptr, QByteArray*>& request);

    void executeTask() override;
    /// Stops what is under way, without a word.
    virtual void cancelJob();

    QJsonDocument m_answer;
    int m_statusCode = 0;
    bool m_asksRetry = false;

private:
    class SizeLimit;

    void finishJob();

    const NetRequest::Ptr m_request; ///< the same one in each run
    QByteArray* const m_text;        ///< what it receives
    SizeLimit* const m_sizeLimit;    ///< the request's own
    shared_qobject_ptr<NetJob> m_job;
    bool m_triesOnce = false;
    bool m_mayFindNothing = false;
};

} // namespace Net
