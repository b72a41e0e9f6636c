// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "net/NetLogging.h"
#include "net/Sink.h"
#include "tasks/Task.h"

#include <QDateTime>
#include <QFutureWatcher>
#include <QNetworkReply>
#include <QPointer>
#include <QTimer>
#include <QUrl>

#include <chrono>

class QNetworkAccessManager;

namespace GZip {
class Unzipper;
}

namespace Net {

/// Whether the server answered, and refused; the other errors are of the way there.
bool isApplicationError(QNetworkReply::NetworkError error);
/// Whether the server itself was at fault.
bool isServerError(QNetworkReply::NetworkError error);

/// One HTTP transfer into a sink. It follows redirects and, when allowed to, waits out HTTP 429, so one run may
/// take several attempts; the task runs until the last one has ended.
/// Who makes a request sets its address and sink; the job that runs it gives it the network.
class NetRequest : public Task
{
    Q_OBJECT

public:
    using Ptr = shared_qobject_ptr<NetRequest>;

    enum Option : quint32 {
        AcceptLocalFiles = 1, ///< a failed transfer is a success when the sink has usable data already
        MakeEternal = 2,      ///< a cached file never expires
        AutoRetry = 4,        ///< wait as long as an HTTP 429 asks, then try again; fail where that is too long
        SkipSync = 8,         ///< does not wait for the disk: for files that are checked before each use
        SecretAnswer = 16,    ///< never logged, also when it tells of an error
        MayBeRefused = 32,    ///< HTTP 4xx is part of the normal course: the request fails, but logs no error
    };
    Q_DECLARE_FLAGS(Options, Option)

    NetRequest();
    ~NetRequest() override;

    void setNetwork(QNetworkAccessManager* network) { m_network = network; }
    QNetworkAccessManager* network() const { return m_network; }
    void addValidator(Validator* validator);    ///< takes it over
    void attachHeaderProxy(HeaderProxy* proxy); ///< takes it over
    void enableAutoRetry(bool enable) { m_options.setFlag(AutoRetry, enable); }
    void keepAnswerSecret() { m_options.setFlag(SecretAnswer); }
    void expectRefusal() { m_options.setFlag(MayBeRefused); }

    /// After redirects the last target.
    QUrl url() const { return m_url; }
    QNetworkReply::NetworkError error() const;
    QString errorString() const;
    /// 0 when the answer has none, -1 when nothing was sent.
    int replyStatusCode() const;
    /// Why the transfer failed, in a sentence for the player. It names the host, where Qt has the whole address.
    QString describeFailure() const;

    bool canAbort() const override { return true; }
    bool isSettling() const override { return bool(m_settling); }

    /// How long one second of waiting takes; less in tests.
    static inline std::chrono::milliseconds s_retryUnit = std::chrono::seconds(1);

public slots:
    /// An abort before the start is remembered, and the next run ends at once.
    bool abort() override;

signals:
    /// The service wants a pause, which begins now. The notice for the player is the status as well.
    void paused(const QString& notice);

protected:
    void executeTask() override;

    /// Sends the prepared request. Null when that cannot be done: the task was then ended here.
    virtual QNetworkReply* getReply(QNetworkRequest& request) = 0;

    std::unique_ptr<Sink> m_sink;
    Options m_options;
    QMessageLogger::CategoryFunction m_logCategory = taskUploadLogC;
    QNetworkAccessManager* m_network = nullptr;
    QUrl m_url;

private:
    /// What is left of the reply at the end. A reply takes 13 KB, and a job keeps thousands of ended requests.
    struct Outcome
    {
        QNetworkReply::NetworkError error = QNetworkReply::NoError;
        QString errorString;
        int statusCode = -1;
    };

    void beginAttempt();
    void send(QNetworkRequest& request);
    void stopReply();
    void releaseReply();
    void finish(State state, const QString& reason = {});
    void finishFailed(const QString& reason);
    void finishAborted();

    void onProgress(qint64 received, qint64 total);
    void downloadReadyRead();
    void receive();
    bool mustUnpack() const;
    void downloadError(QNetworkReply::NetworkError code);
    void sslErrors(const QList<QSslError>& errors);
    void downloadFinished();
    bool isCutOff() const;
    void settle();
    void finalize();

    bool handleRedirect();
    QString refuseRedirect(const QUrl& target) const;
    int rateLimitWait() const;
    void handleAutoRetry(int seconds);
    QString speedText(qint64 received, qint64 total) const;

    std::vector<std::unique_ptr<HeaderProxy>> m_headerProxies;
    QPointer<QNetworkReply> m_reply; ///< ours to release, but the network may go first
    Outcome m_outcome;
    QByteArray m_errorAnswer;
    QTimer m_retryTimer;
    int m_retryCount = 0;
    QDateTime m_refusedUntil; ///< by a service that wants a longer pause than we wait for
    int m_redirectCount = 0;
    QUrl m_firstUrl;         ///< before the first of them
    bool m_seeOther = false; ///< an upload has arrived, and its answer lies at the address now
    bool m_abortRequested = false;

    State m_attemptState = State::Inactive; ///< what the attempt has come to, before its reply has finished
    QString m_attemptFailReason;
    std::chrono::steady_clock::time_point m_attemptStart;
    qint64 m_received = 0;
    std::unique_ptr<GZip::Unzipper> m_unzipper;       ///< only for an answer that needs one
    std::unique_ptr<QFutureWatcher<void>> m_settling; ///< while all has arrived, but the sink is still busy with it
};

Q_DECLARE_OPERATORS_FOR_FLAGS(NetRequest::Options)

} // namespace Net
