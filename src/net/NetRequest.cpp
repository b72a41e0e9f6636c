// SPDX-License-Identifier: GPL-3.0-or-later
#include "net/NetRequest.h"

#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "core/GZip.h"
#include "core/SettingsObject.h"
#include "core/StringUtils.h"
#include "core/TimeFormat.h"
#include "net/HttpDate.h"

#include <QDeadlineTimer>
#include <QFileInfo>
#include <QLocale>
#include <QNetworkAccessManager>
#include <QSslCertificate>
#include <QSslError>

#include <limits>
#include <set>

namespace Net {

namespace {

// Runs one request and streams its answer into a sink, over as many attempts as redirects and rate
// limits need. `beginAttempt` clears what the last attempt left, lets the sink decide whether to
// send anything, and connects the reply's signals. While these arrive, `m_attemptState` records
// how the attempt goes; `downloadFinished` then follows a redirect, syncs and finalizes the sink,
// or fails. `finish` copies the reply's result to `m_outcome` before it releases the reply, so the
// getters work before and after. Receivers of a signal may abort or delete the request, so some
// methods check for that after emitting.
constexpr int maxRedirects = 20;
constexpr int maxRetries = 4;
constexpr int maxRetryWait = 60;     // seconds
constexpr int refusalLifetime = 300; // seconds
constexpr int maxReportedWait = 24 * 3600;
constexpr qsizetype maxLoggedAnswer = 64 * 1024;

QString userAgent()
{
    const auto* app = AppServices::instance();
    return app ? app->getUserAgent() : BuildConfig.userAgent;
}

// In seconds, as `send` multiplies it by 1000. With 0, Qt sets no time limit.
int requestTimeout()
{
    const auto* app = AppServices::instance();
    return app ? app->settings()->get("RequestTimeout").toInt() : 60;
}

/// The hosts that refused a request even after several pauses. Until they answer again, other requests don't wait for
/// them: thousands of assets would all make the same pauses.
QHash<QString, QDeadlineTimer>& refusingHosts()
{
    // The key is the URL's authority, so two ports of one host count separately. There is no lock,
    // so requests must share one thread.
    static QHash<QString, QDeadlineTimer> hosts;
    return hosts;
}

} // namespace

bool isApplicationError(QNetworkReply::NetworkError error)
{
    static const std::set<QNetworkReply::NetworkError> errors = {
        QNetworkReply::ProxyAuthenticationRequiredError,
        QNetworkReply::ContentAccessDenied,
        QNetworkReply::ContentOperationNotPermittedError,
        QNetworkReply::ContentNotFoundError,
        QNetworkReply::AuthenticationRequiredError,
        QNetworkReply::ContentConflictError,
        QNetworkReply::ContentGoneError,
        QNetworkReply::UnknownContentError,
        QNetworkReply::ProtocolInvalidOperationError,
        QNetworkReply::InternalServerError,
        QNetworkReply::OperationNotImplementedError,
        QNetworkReply::ServiceUnavailableError,
        QNetworkReply::UnknownServerError,
    };
    return errors.contains(error);
}

// Qt has separate codes for HTTP 500, 501 and 503; others, such as 502, become
// `UnknownServerError`. These four also count as application errors.
bool isServerError(QNetworkReply::NetworkError error)
{
    return error == QNetworkReply::InternalServerError || error == QNetworkReply::OperationNotImplementedError ||
           error == QNetworkReply::ServiceUnavailableError || error == QNetworkReply::UnknownServerError;
}

NetRequest::NetRequest()
{
    m_retryTimer.setSingleShot(true);
    m_retryTimer.setTimerType(Qt::VeryCoarseTimer);
    connect(&m_retryTimer, &QTimer::timeout, this, &NetRequest::beginAttempt);
}

NetRequest::~NetRequest()
{
    // Without this, the transfer would go on after the request is gone, as Qt's network manager
    // owns the reply.
    releaseReply();
}

void NetRequest::addValidator(Validator* validator)
{
    m_sink->addValidator(std::shared_ptr<Validator>(validator));
}

// `send` calls the proxies in the order they were attached, whenever an attempt is sent. A later
// one can therefore replace the header of an earlier one.
void NetRequest::attachHeaderProxy(HeaderProxy* proxy)
{
    m_headerProxies.emplace_back(proxy);
}

// Reads from the reply while there is one, and from the copy in `m_outcome` after `finish` has
// released it. `NetJob` can thus examine failed requests after their end.
QNetworkReply::NetworkError NetRequest::error() const
{
    return m_reply ? m_reply->error() : m_outcome.error;
}

QString NetRequest::errorString() const
{
    if (!m_reply)
        return m_outcome.errorString;
    const QUrl url = m_reply->url();
    return m_reply->errorString().replace(url.toString(), loggableAddress(url)); // Qt's message contains the password
}

// Is 0 without an HTTP answer, as the attribute is then missing. `NetJob` relies on that to tell a
// silent network from a server's error.
int NetRequest::replyStatusCode() const
{
    return m_reply ? m_reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt() : m_outcome.statusCode;
}

// A transfer time-out ends the reply with `OperationCanceledError`, but so does `stopReply`. Look
// at the status code or the task's state too, as `NetJob::subTaskFinished` does.
bool NetRequest::hasTimedOut() const
{
    return error() == QNetworkReply::OperationCanceledError || error() == QNetworkReply::TimeoutError;
}

// A 503 counts only with a `Retry-After` header; otherwise it is an ordinary server error. The
// headers go with the reply, so `m_outcome` keeps the verdict.
bool NetRequest::isRateLimited() const
{
    if (!m_reply)
        return m_outcome.isRateLimited;
    const int status = replyStatusCode();
    return status == 429 || (status == 503 && m_reply->hasRawHeader("Retry-After"));
}

// The order of the checks matters, from the specific to the general: a 429 would also match `>=
// 400`. An answer with status 200 that stalls is reported as broken off, since the status is
// tested before the time-out.
QString NetRequest::describeFailure() const
{
    const QString host = m_url.host();
    const int status = replyStatusCode();
    if (status == 429)
        return m_refusedUntil.isNull()
                   ? tr("%1 was asked too often; please try again later.").arg(host)
                   : tr("%1 was asked too often; please try again after %2.")
                         .arg(host, QLocale::system().toString(m_refusedUntil.time(), QLocale::ShortFormat));
    if (status >= 400)
        return tr("%1 reported an error (HTTP %2).").arg(host, QString::number(status));
    if (status >= 300)
        return m_refusedHost.isEmpty()
                   ? tr("%1 leads on to an address that cannot be used.").arg(host)
                   : tr("%1 leads on to %2, which must not get this data.").arg(host, m_refusedHost);
    if (status > 0)
        return tr("%1 broke off its answer.").arg(host);
    if (hasTimedOut())
        return tr("%1 did not answer in time.").arg(host);
    return tr("There is no connection to %1 (%2).").arg(host, errorString());
}

// Sets the flag and then makes whatever is pending end at once. If nothing is pending, as before
// the start or while `beginAttempt` reports its status, the next check of the flag ends the
// request.
bool NetRequest::abort()
{
    if (isFinished())
        return true;
    m_abortRequested = true;
    if (m_retryTimer.isActive()) {
        m_retryTimer.stop();
        beginAttempt();
    } else if (m_syncWatcher) {
        // The transfer is already complete here, so aborting the reply would emit nothing.
        // `finish` drops the watcher, so `finalize` is not called.
        finishAborted();
    } else if (m_reply) {
        stopReply();
    }
    return true;
}

/// Stops the transfer, which calls `downloadFinished` at once, without `downloadError` before.
void NetRequest::stopReply()
{
    disconnect(m_reply, &QNetworkReply::errorOccurred, nullptr, nullptr);
    m_reply->abort();
}

/// Starts with the original URL again, as an earlier redirect may have led to a broken mirror or an expired URL.
void NetRequest::executeTask()
{
    m_url = urlBeforeRedirects();
    // Without these resets, a repeated request would inherit the redirects of its last run: it
    // could reach the limit early, or send a GET in place of an upload.
    m_redirectCount = 0;
    m_seeOther = false;
    m_refusedHost.clear();
    beginAttempt();
}

// Called for the start, after a redirect and after a pause, so it must leave nothing of the
// previous attempt behind. `m_state` does not change before `finish`.
void NetRequest::beginAttempt()
{
    // Receivers of the status may delete this request or abort it, which the next two checks
    // notice.
    const QPointer<NetRequest> alive(this);
    setStatus(
        tr("Requesting %1").arg(StringUtils::truncateUrlHumanFriendly(StringUtils::withoutSecrets(m_url), 80, false)));
    if (!alive)
        return;
    if (m_abortRequested) {
        qCWarning(m_logCategory) << getUid().toString()
                                 << "Attempt to start an aborted Request:" << loggableAddress(m_url);
        finishAborted();
        return;
    }
    const QFileInfo file(m_url.toLocalFile());
    if (file.exists() && !file.isFile()) { // reading a device can block for ever
        finishFailed(tr("%1 is not a file").arg(file.filePath()));
        return;
    }

    // After a redirect or a pause, the old reply is still there. From here on, the getters must no
    // longer describe that answer.
    releaseReply();
    m_outcome = {};
    m_refusedUntil = {};
    m_received = 0;
    m_unzipper.reset();
    m_attemptFailReason.clear();
    m_errorAnswer.clear();
    QNetworkRequest request(m_url);
    m_attemptState = m_sink->init(request);
    switch (m_attemptState) {
    case State::Running:
        send(request);
        break;
    case State::Succeeded:
        qCDebug(m_logCategory) << getUid().toString() << "Request cache hit" << loggableAddress(m_url);
        finish(State::Succeeded);
        break;
    case State::AbortedByUser:
        finish(State::AbortedByUser);
        break;
    default:
        finish(State::Failed, m_sink->failReason());
    }
}

void NetRequest::send(QNetworkRequest& request)
{
    qCDebug(m_logCategory) << getUid().toString() << "Running" << loggableAddress(m_url);

    request.setHeader(QNetworkRequest::UserAgentHeader, userAgent().toUtf8());
    for (const auto& proxy : m_headerProxies)
        proxy->applyHeaders(request);
    // Handle redirects here: Qt would send credentials to any host, and sends many redirected requests twice.
    request.setAttribute(QNetworkRequest::RedirectPolicyAttribute, QNetworkRequest::ManualRedirectPolicy);
    // Qt restarts this time limit whenever bytes move, so it cuts off a stalled transfer and not a
    // long one.
    request.setTransferTimeout(requestTimeout() * 1000);

    m_attemptStart = std::chrono::steady_clock::now();
    QNetworkReply* reply = m_seeOther ? m_network->get(request) : getReply(request);
    if (!reply)
        return;
    m_reply = reply;
    connect(reply, &QNetworkReply::uploadProgress, this, &NetRequest::onProgress);
    connect(reply, &QNetworkReply::downloadProgress, this, &NetRequest::onProgress);
    connect(reply, &QNetworkReply::finished, this, &NetRequest::downloadFinished);
    connect(reply, &QNetworkReply::errorOccurred, this, &NetRequest::downloadError);
    connect(reply, &QNetworkReply::sslErrors, this, &NetRequest::sslErrors);
    connect(reply, &QNetworkReply::readyRead, this, &NetRequest::downloadReadyRead);
}

/// Deletes the reply later, as this may be called from one of its signals.
void NetRequest::releaseReply()
{
    if (!m_reply)
        return;
    // Disconnect first: `abort` emits `finished` at once if the transfer is still running, and
    // that would lead back into `downloadFinished`.
    m_reply->disconnect(this);
    m_reply->abort();
    m_reply->deleteLater();
    m_reply.clear();
}

void NetRequest::finish(State state, const QString& reason)
{
    // Otherwise a request that is run again, as `NetJob::executeTask` does with aborted ones,
    // would end in `beginAttempt`.
    m_abortRequested = false;
    m_unzipper.reset();
    m_syncWatcher.reset();
    if (m_reply) {
        // These getters still read from the reply, so they must be called before it is released.
        m_outcome = {error(), errorString(), replyStatusCode(), isRateLimited()};
        releaseReply();
    }
    m_state = state;
    if (state == State::Failed)
        m_failReason = reason;
    announceEnd();
}

void NetRequest::finishAborted()
{
    m_sink->abort();
    finish(State::AbortedByUser);
}

/// Gets the reason from the caller, as the sink's `abort` may change its own.
void NetRequest::finishFailed(const QString& reason)
{
    m_sink->abort();
    finish(State::Failed, reason);
}

void NetRequest::onProgress(qint64 received, qint64 total)
{
    const QString all = total < 0 ? tr("unknown") : StringUtils::humanReadableFileSize(total, false, 1);
    const QString progressText = tr("%1 / %2").arg(StringUtils::humanReadableFileSize(received, false, 1), all);
    const QPointer<NetRequest> alive(this);
    setDetails(progressText + '\n' + speedText(received, total));
    if (alive && isRunning()) // a receiver may have aborted this request
        setProgress(received, total);
}

/// The average speed of this attempt, and the remaining time.
QString NetRequest::speedText(qint64 received, qint64 total) const
{
    using namespace std::chrono;
    const auto elapsed = duration_cast<milliseconds>(steady_clock::now() - m_attemptStart).count();
    if (elapsed < 1)
        return tr("0 B/s");
    // Bytes per millisecond times 1000: 1,000,000 bytes in 500 ms give 2,000,000 per second, and
    // 4,000,000 missing bytes then take 2 seconds.
    const double speed = double(received) / elapsed * 1000;
    const QString remaining =
        total < 1 || speed <= 0 ? tr("unknown") : Time::humanReadableDuration((total - received) / speed, 0);
    return tr("%1 /s (%2)").arg(StringUtils::humanReadableFileSize(speed, false, 1), remaining);
}

void NetRequest::downloadReadyRead()
{
    if (m_attemptState != State::Running) {
        qCCritical(m_logCategory) << getUid().toString() << "Cannot write download data! illegal status" << getStatus();
        return;
    }
    receive();
    if (m_attemptState == State::Failed) {
        qCCritical(m_logCategory) << getUid().toString() << "Failed to process response chunk:" << m_attemptFailReason;
        // Runs `downloadFinished` before it returns, which may end the request, so do not use the
        // reply afterwards.
        stopReply(); // otherwise the rest of a large file would be buffered in memory
    }
}

/// Passes the received data to the sink.
void NetRequest::receive()
{
    QByteArray data = m_reply->readAll();
    if (m_received == 0 && mustUnpack())
        m_unzipper = std::make_unique<GZip::Unzipper>(GZip::Unzipper::AllMembers);
    // Counts the bytes as they arrived, before unpacking, because `isTruncated` compares them with
    // `Content-Length`.
    m_received += data.size();

    const auto write = [this](QByteArray block) {
        // Keeps the start of an error page for the log, up to 64 KiB: with 60 KiB stored, at most
        // 4 KiB of the next block are added.
        if (replyStatusCode() >= 400 && !m_options.testFlag(SecretAnswer))
            m_errorAnswer.append(block.left(maxLoggedAnswer - m_errorAnswer.size()));
        m_attemptState = m_sink->write(block);
        if (m_attemptState == State::Failed)
            m_attemptFailReason = m_sink->failReason();
        return m_attemptState == State::Running;
    };
    if (!m_unzipper) {
        write(data);
    } else if (const QString error = m_unzipper->add(data, write); !error.isEmpty()) {
        m_attemptState = State::Failed;
        m_attemptFailReason = error;
    }
}

/// Qt does not decompress if the request sets "Accept-Encoding". Archives often have a "Content-Encoding" by mistake.
bool NetRequest::mustUnpack() const
{
    return m_reply->request().hasRawHeader("Accept-Encoding") &&
           m_reply->rawHeader("Content-Encoding").toLower() == "gzip" &&
           !m_reply->rawHeader("Content-Type").contains("gzip");
}

// Records how the attempt failed and leaves the end to `downloadFinished`; only a rate limit can
// put that off by a pause. `downloadFinished` and `handleRedirect` also call it, for errors that
// Qt did not report.
void NetRequest::downloadError(QNetworkReply::NetworkError code)
{
    const bool timedOut = code == QNetworkReply::OperationCanceledError; // `abort` does not lead here
    if (!timedOut && isRateLimited() && m_options.testFlag(AutoRetry)) {
        qCDebug(m_logCategory) << getUid().toString() << "Rate Limited!";
        handleAutoRetry(rateLimitWait());
        return;
    }
    // Local data is good enough for such a request: `Succeeded` makes `downloadFinished` end it as
    // a success despite the error.
    if (m_options.testFlag(AcceptLocalFiles) && m_sink->hasLocalData()) {
        m_attemptState = State::Succeeded;
        return;
    }

    m_attemptState = State::Failed;
    if (timedOut) {
        m_attemptFailReason = describeFailure(); // Qt's message would say "canceled"
        qCCritical(m_logCategory) << getUid().toString() << "Aborted" << loggableAddress(m_url);
        return;
    }
    // These callers expect a 4xx, so it is logged only for debugging. The attempt has failed all
    // the same.
    if (m_options.testFlag(MayBeRefused) && replyStatusCode() / 100 == 4) {
        qCDebug(m_logCategory) << getUid().toString() << "Refused with HTTP status:" << replyStatusCode();
        return;
    }
    qCCritical(m_logCategory) << getUid().toString() << "Failed" << loggableAddress(m_url) << "with error" << code;
    qCCritical(m_logCategory) << getUid().toString() << "HTTP status:" << replyStatusCode() << errorString();
    if (!m_errorAnswer.isEmpty())
        qCCritical(m_logCategory) << getUid().toString() << "Response from server:" << m_errorAnswer;
}

/// The pause before the next attempt, in seconds.
int NetRequest::rateLimitWait() const
{
    constexpr qint64 longest = std::numeric_limits<int>::max();
    if (m_reply->hasRawHeader("Retry-After")) {
        const QString value = QString::fromLatin1(m_reply->rawHeader("Retry-After")).trimmed();
        // The header has either a date or a number of seconds. A date in the past gives a negative
        // number, which becomes 0, and so does text that is not a number.
        const qint64 seconds =
            value.endsWith("GMT") ? QDateTime::currentDateTimeUtc().secsTo(parseHttpDate(value)) : value.toLongLong();
        return int(std::clamp<qint64>(seconds, 0, longest));
    }

    bool isNumber = false;
    qint64 reset = m_reply->rawHeader("X-Ratelimit-Reset").trimmed().toLongLong(&isNumber);
    // With the clock at 1,700,000,000, a value of 1,700,000,045 becomes 45, while a plain 45 stays
    // as it is. A time that has passed becomes negative and leads to the doubling below.
    if (reset > 1'000'000'000) // a time stamp; Modrinth sends a duration
        reset -= QDateTime::currentSecsSinceEpoch();
    if (isNumber && reset >= 0)
        return int(std::clamp<qint64>(reset, 1, longest)); // 0 can be almost a second, as the service rounds down
    // Doubles with the count: 10, 20, 40, then 80 seconds. As 80 is more than `maxRetryWait`,
    // `handleAutoRetry` gives up there.
    return 10 << std::min(m_retryCount, maxRetries);
}

void NetRequest::handleAutoRetry(int seconds)
{
    const int previous = m_retryCount++;
    QDeadlineTimer& refusal = refusingHosts()[m_url.authority()];
    // A host without an entry has just got an expired timer, which means that it is not known to
    // refuse.
    if (seconds > maxRetryWait || previous >= maxRetries || !refusal.hasExpired()) {
        // Only a request that was limited before marks the host. A running timer is not extended,
        // so the host gets a new chance when it expires.
        if (previous > 0 && refusal.hasExpired())
            refusal.setRemainingTime(refusalLifetime * s_retryUnit);
        const QDateTime end = QDateTime::currentDateTime().addSecs(seconds);
        const QString until = QLocale::system().toString(end, QLocale::ShortFormat);
        if (seconds <= maxReportedWait)
            m_refusedUntil = end;
        m_attemptState = State::Failed;
        m_attemptFailReason =
            tr("Request Rate Limited for %n second(s): Retry After %1", "seconds", seconds).arg(until);
        return;
    }

    // Disconnect, as the pause may end before this reply emits `finished`.
    m_reply->disconnect(this);
    // The reply stays until `beginAttempt`, so `replyStatusCode` and the other getters still
    // describe the refusal during the pause.
    m_retryTimer.start(seconds * s_retryUnit);
    qCDebug(m_logCategory) << getUid().toString() << "Retyring Request in" << seconds << "seconds";
    const QString notice = tr("Rate Limited: Waiting %n second(s)", "seconds", seconds);
    const QPointer<NetRequest> alive(this);
    setStatus(notice);
    if (alive)
        emit paused(notice);
}

// Only logs. As `ignoreSslErrors` is not called, Qt breaks off the connection and reports an
// error, which reaches `downloadError`.
void NetRequest::sslErrors(const QList<QSslError>& errors)
{
    int number = 0;
    for (const QSslError& error : errors) {
        qCCritical(m_logCategory).nospace() << getUid().toString() << " Request " << loggableAddress(m_url)
                                            << " SSL Error #" << ++number << ": " << error.errorString();
        qCCritical(m_logCategory).nospace() << getUid().toString() << "Certificate in question:\n"
                                            << error.certificate().toText();
    }
}

// Decides how to go on once Qt is done with the reply. The order matters: an abort beats a
// redirect, and remaining data must be read before the length is checked.
void NetRequest::downloadFinished()
{
    if (m_abortRequested) {
        qCDebug(m_logCategory) << getUid().toString() << "Request aborted in previous step:" << loggableAddress(m_url);
        finishAborted();
        return;
    }
    if (handleRedirect()) {
        qCDebug(m_logCategory) << getUid().toString() << "Request redirected:" << loggableAddress(m_url);
        beginAttempt();
        return;
    }
    if (m_attemptState == State::Running && m_reply->bytesAvailable() > 0) {
        qCDebug(m_logCategory) << getUid().toString() << "Writing extra" << m_reply->bytesAvailable() << "bytes";
        receive();
    }
    if (m_attemptState == State::Running && isTruncated()) {
        // Set before the call, as `downloadError` gives a reason of its own only for time-outs and
        // rate limits.
        m_attemptFailReason = tr("Connection closed");
        downloadError(QNetworkReply::RemoteHostClosedError);
    }

    switch (m_attemptState) {
    case State::Running:
        refusingHosts().remove(m_url.authority());
        startDiskSync();
        break;
    case State::Succeeded:
        qCDebug(m_logCategory) << getUid().toString()
                               << "Request failed but we are allowed to proceed:" << loggableAddress(m_url);
        // What the sink received of the failed answer must not replace the local data.
        m_sink->abort();
        finish(State::Succeeded);
        break;
    default:
        qCDebug(m_logCategory) << getUid().toString() << "Request failed in previous step:" << loggableAddress(m_url);
        finishFailed(m_attemptFailReason.isEmpty() ? errorString() : m_attemptFailReason);
    }
}

/// Whether the answer is incomplete. Qt usually reports that as an error, but not when it notices late that the
/// connection was closed.
bool NetRequest::isTruncated() const
{
    // A missing `Content-Length` reads as 0, so such an answer passes, unless it is compressed and
    // its stream is incomplete.
    const qint64 length = m_reply->header(QNetworkRequest::ContentLengthHeader).toLongLong();
    return (m_received < length && replyStatusCode() != 304) || // a 304 has the length, but no content
           (m_unzipper && !m_unzipper->isComplete());
}

/// Lets the sink sync the complete answer to the disk, and then calls `finalize`.
void NetRequest::startDiskSync()
{
    const QFuture<void> sync = m_sink->startDiskSync();
    if (sync.isFinished()) {
        finalize();
        return;
    }
    m_syncWatcher = std::make_unique<QFutureWatcher<void>>();
    // Connected before `setFuture`, so that the end of the sync cannot be missed. The reply stays,
    // as `finalize` passes it to the sink.
    connect(m_syncWatcher.get(), &QFutureWatcherBase::finished, this, &NetRequest::finalize);
    m_syncWatcher->setFuture(sync);
    emit diskSyncStarted();
}

void NetRequest::finalize()
{
    if (!m_reply) // the network manager was deleted, as the program ends
        return;
    if (m_sink->finalize(*m_reply) != State::Succeeded) {
        qCDebug(m_logCategory) << getUid().toString() << "Request failed to finalize:" << loggableAddress(m_url);
        if (m_options.testFlag(AcceptLocalFiles) && m_sink->hasLocalData())
            finish(State::Succeeded);
        else
            finishFailed(m_sink->failReason());
        return;
    }
    qCDebug(m_logCategory) << getUid().toString() << "Request succeeded:" << loggableAddress(m_url);
    finish(State::Succeeded);
}

/// Handles a redirect. Returns whether the new URL has to be requested now.
bool NetRequest::handleRedirect()
{
    const QByteArray location = m_reply->rawHeader("Location");
    const bool isUpload = m_reply->operation() != QNetworkAccessManager::GetOperation;
    // After an upload, only follow HTTP 3xx: with a 201, this is the URL of the new resource.
    if (location.isEmpty() || (isUpload && replyStatusCode() / 100 != 3))
        return false;

    const QUrl relative(QString::fromUtf8(location));
    const QUrl target = m_reply->url().resolved(relative);
    if (!relative.isValid() || !target.isValid()) {
        qCWarning(m_logCategory) << getUid().toString()
                                 << "Failed to parse redirect URL:" << location.split('?').first();
        downloadError(QNetworkReply::ProtocolFailure);
        return false;
    }
    if (const QString reason = redirectError(target); !reason.isEmpty()) {
        qCWarning(m_logCategory) << getUid().toString() << reason;
        m_attemptFailReason = reason;
        downloadError(QNetworkReply::ProtocolFailure);
        return false;
    }

    qCDebug(m_logCategory) << getUid().toString()
                           << (relative.isRelative() ? "Fixed location header:" : "Location header:")
                           << loggableAddress(target);
    // Only the first redirect stores the URL, so after a chain of them `m_firstUrl` still has the
    // one before it.
    if (m_redirectCount++ == 0)
        m_firstUrl = m_url;
    // Stays set for the rest of the chain: once a 303 has turned an upload into a GET, a later 302
    // must not send the body again.
    m_seeOther = m_seeOther || replyStatusCode() == 303;
    m_url = target;
    qCDebug(m_logCategory) << getUid().toString() << "Following redirect to" << loggableAddress(m_url);
    return true;
}

/// Returns an error message when the redirect must not be followed, or an empty string.
QString NetRequest::redirectError(const QUrl& target)
{
    // The count rises only when a redirect is followed, so 20 are followed and the next one fails.
    if (m_redirectCount >= maxRedirects)
        return tr("Too many redirects");
    const QUrl source = m_reply->url();
    // From `https`, only `https` is accepted; from `http`, both are. Other schemes are refused, so
    // no redirect leads to a local `file` URL.
    if (target.scheme() != "https" && (target.scheme() != "http" || source.scheme() != "http"))
        return tr("Refused an unsafe redirect to %1").arg(loggableAddress(target));
    const bool isUpload = m_reply->operation() != QNetworkAccessManager::GetOperation;
    // An upload goes on only to the same host, unless its body is public. After a 303 has been
    // followed, the replies come from a GET, so this rule no longer applies to later redirects.
    if (!isUpload || m_options.testFlag(PublicBody) || target.host() == source.host())
        return {};
    // Must be set first, as `describeFailure` chooses its text by it.
    m_refusedHost = target.host();
    return describeFailure();
}

} // namespace Net
