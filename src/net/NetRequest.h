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

/// Whether the server has answered with an error. All others are connection errors.
bool isApplicationError(QNetworkReply::NetworkError error);
/// Whether the error is an internal one of the server.
bool isServerError(QNetworkReply::NetworkError error);

/// An HTTP request whose answer goes into a sink. Follows redirects, but uploads only on the same host. With
/// `AutoRetry`, also waits and retries when it is rate-limited, so one run may take several attempts. The code that
/// creates a request sets its URL and sink; the job that runs it sets the network.
class NetRequest : public Task
{
    Q_OBJECT

public:
    using Ptr = shared_qobject_ptr<NetRequest>;

    enum Option : quint32 {
        AcceptLocalFiles = 1, ///< succeed if the transfer fails, but the sink already has usable data
        MakeEternal = 2,      ///< a cached file never expires
        AutoRetry = 4,        ///< when rate-limited, wait as requested and retry; fail if that is too long
        SkipSync = 8,         ///< don't sync to the disk, for files that are checked before each use
        SecretAnswer = 16,    ///< never log the answer, not even an error message
        MayBeRefused = 32,    ///< HTTP 4xx is expected: the request fails, but logs no error
        PublicBody = 64,      ///< a redirect may lead the request's body to another host
    };
    Q_DECLARE_FLAGS(Options, Option)

    NetRequest();
    ~NetRequest() override;

    void setNetwork(QNetworkAccessManager* network) { m_network = network; }
    QNetworkAccessManager* network() const { return m_network; }
    void addValidator(Validator* validator);    ///< takes ownership
    void attachHeaderProxy(HeaderProxy* proxy); ///< takes ownership
    /// See `Sink::setFileCheck`.
    void setFileCheck(std::function<bool(const QString& path)> isGood) { m_sink->setFileCheck(std::move(isGood)); }
    void enableAutoRetry(bool enable) { m_options.setFlag(AutoRetry, enable); }
    void keepAnswerSecret() { m_options.setFlag(SecretAnswer); }
    void expectRefusal() { m_options.setFlag(MayBeRefused); }
    /// Lets redirects lead the body to other hosts, too. Only for bodies without secrets.
    void markBodyAsPublic() { m_options.setFlag(PublicBody); }

    /// After redirects, the last target.
    QUrl url() const { return m_url; }
    QUrl urlBeforeRedirects() const { return m_redirectCount > 0 ? m_firstUrl : m_url; }
    QNetworkReply::NetworkError error() const;
    QString errorString() const;
    /// 0 when the answer has none, -1 when nothing was sent.
    int replyStatusCode() const;
    /// Whether no data has arrived for too long. Also true after an abort.
    bool hasTimedOut() const;
    /// Whether the server has asked for a pause, with an HTTP 429 or with the "Retry-After" of a 503.
    bool isRateLimited() const;
    /// The error message for the player. Contains only the host, while that of Qt has the whole URL.
    QString describeFailure() const;

    bool canAbort() const override { return true; }
    bool isSyncingToDisk() const override { return bool(m_syncWatcher); }

    /// The length of a second when waiting; shorter in tests.
    static inline std::chrono::milliseconds s_retryUnit = std::chrono::seconds(1);

public slots:
    /// If this is called before the start, the next run ends at once.
    bool abort() override;

signals:
    /// Emitted before waiting, when the service has asked for a pause. The notice for the player is also the status.
    void paused(const QString& notice);

protected:
    void executeTask() override;

    /// Sends the prepared request. On errors, ends the task and returns null.
    virtual QNetworkReply* getReply(QNetworkRequest& request) = 0;

    std::unique_ptr<Sink> m_sink;
    Options m_options;
    QMessageLogger::CategoryFunction m_logCategory = taskUploadLogC;
    QNetworkAccessManager* m_network = nullptr;
    QUrl m_url;

private:
    /// The data that is kept of a finished reply: a reply takes 13 KB, and a job keeps thousands of requests.
    struct Outcome
    {
        QNetworkReply::NetworkError error = QNetworkReply::NoError;
        QString errorString;
        int statusCode = -1;
        bool isRateLimited = false;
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
    bool isTruncated() const;
    void startDiskSync();
    void finalize();

    bool handleRedirect();
    QString redirectError(const QUrl& target);
    int rateLimitWait() const;
    void handleAutoRetry(int seconds);
    QString speedText(qint64 received, qint64 total) const;

    std::vector<std::unique_ptr<HeaderProxy>> m_headerProxies;
    QPointer<QNetworkReply> m_reply; ///< owned, but the network manager may delete it first
    Outcome m_outcome;
    QByteArray m_errorAnswer;
    QTimer m_retryTimer;
    int m_retryCount = 0;
    QDateTime m_refusedUntil; ///< set when a service asks for a longer pause than allowed
    int m_redirectCount = 0;
    QUrl m_firstUrl;         ///< the URL before the first redirect
    QString m_refusedHost;   ///< the host to which a redirect would have led the upload
    bool m_seeOther = false; ///< after an HTTP 303: the answer to the upload is at `m_url`
    bool m_abortRequested = false;

    State m_attemptState = State::Inactive; ///< the result of the attempt, set before its reply has finished
    QString m_attemptFailReason;
    std::chrono::steady_clock::time_point m_attemptStart;
    qint64 m_received = 0;
    std::unique_ptr<GZip::Unzipper> m_unzipper;          ///< null unless the answer has to be decompressed
    std::unique_ptr<QFutureWatcher<void>> m_syncWatcher; ///< set while the sink syncs the answer to the disk
};

Q_DECLARE_OPERATORS_FOR_FLAGS(NetRequest::Options)

} // namespace Net
