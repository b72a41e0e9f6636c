// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/community/TarnwickSite.h"

#include "core/BuildConfig.h"

#include <QNetworkAccessManager>
#include <QNetworkReply>

namespace {

/// Passes on the answer of another reply, the latest attempt.
class RepeatingReply : public QNetworkReply
{
public:
    // The network manager becomes the parent, so it deletes this reply at the latest with itself.
    // The request must be stored before `send`, which reads it back for each attempt.
    RepeatingReply(QNetworkAccessManager* network, const QNetworkRequest& request, qint64 maxSize)
        : QNetworkReply(network), m_network(network), m_maxSize(maxSize)
    {
        setRequest(request);
        setUrl(request.url());
        send();
    }

    void abort() override
    {
        // Cleared before the abort, which emits `finished` at once. `finish` would otherwise take
        // the cancelled attempt for a timeout and send it again.
        m_mayRepeat = false;
        m_attempt->abort();
    }

    qint64 bytesAvailable() const override { return m_attempt->bytesAvailable(); }

protected:
    qint64 readData(char* data, qint64 maxSize) override { return m_attempt->read(data, maxSize); }

private:
    void send()
    {
        m_attempt = m_network->get(request());
        // Not a child of this reply, as the network manager deletes all replies below it, each by itself.
        connect(this, &QObject::destroyed, m_attempt, &QObject::deleteLater);
        TarnwickSite::limitReplySize(m_attempt, m_maxSize);
        connect(m_attempt, &QNetworkReply::finished, this, &RepeatingReply::finish);
    }

    void finish()
    {
        const QVariant status = m_attempt->attribute(QNetworkRequest::HttpStatusCodeAttribute);
        // Qt reports an expired transfer timeout as a cancelled operation, the same error as after
        // `abort`.
        const bool hasTimedOut = m_attempt->error() == OperationCanceledError || m_attempt->error() == TimeoutError;
        // Once a status has arrived, nothing is repeated, so an answer aborted for its size is not
        // requested again. `std::exchange` comes last, so that only a timeout uses up the single
        // repetition.
        if (hasTimedOut && !status.isValid() && std::exchange(m_mayRepeat, false)) {
            m_attempt->deleteLater();
            send();
            return;
        }
        setUrl(m_attempt->url());
        setAttribute(QNetworkRequest::HttpStatusCodeAttribute, status);
        for (const auto& [name, value] : m_attempt->rawHeaderPairs())
            setRawHeader(name, value);
        if (m_attempt->error() != NoError)
            setError(m_attempt->error(), m_attempt->errorString());
        // Unbuffered, so the data stays in the attempt until it is read, and its `bytesAvailable`
        // is the full count.
        if (m_attempt->isOpen()) // not after an abort
            open(ReadOnly | Unbuffered);
        setFinished(true);
        emit finished();
    }

    QNetworkAccessManager* const m_network;
    const qint64 m_maxSize;
    QNetworkReply* m_attempt = nullptr;
    bool m_mayRepeat = true;
};

} // namespace

QUrl TarnwickSite::url(const QString& path)
{
    return QUrl(BuildConfig.siteBaseURL + path);
}

bool TarnwickSite::isOurs(const QUrl& url)
{
    const QUrl site(BuildConfig.siteBaseURL);
    return !site.host().isEmpty() && url.scheme() == site.scheme() && url.port() == site.port() &&
           url.host(QUrl::FullyDecoded) == site.host(QUrl::FullyDecoded);
}

void TarnwickSite::limitReplySize(QNetworkReply* reply, qint64 maxSize)
{
    QObject::connect(reply, &QIODevice::readyRead, reply, [reply, maxSize] {
        // Counts unread bytes, which is the whole answer if it is read only at the end. With the
        // default limit, 2097152 bytes pass and 2097153 abort.
        if (reply->bytesAvailable() > maxSize)
            reply->abort();
    });
}

QNetworkReply* TarnwickSite::get(QNetworkAccessManager* network, const QNetworkRequest& request, qint64 maxSize)
{
    return new RepeatingReply(network, request, maxSize);
}
