// SPDX-License-Identifier: GPL-3.0-or-later
#include "net/MetaCacheSink.h"

#include "core/AppServices.h"
#include "net/HttpDate.h"
#include "net/NetLogging.h"

#include <QNetworkReply>
#include <QRegularExpression>

namespace Net {

namespace {

// 604,800 seconds, used when the server sends neither `Cache-Control` nor `Expires`.
constexpr qint64 secondsPerWeek = 7 * 24 * 3600;

/// For how many seconds the file stays fresh.
qint64 maxAgeOf(const QNetworkReply& reply)
{
    // Takes precedence over `Expires`, even without a `max-age`. `public, max-age=300` gives 300,
    // while `no-cache` captures nothing and gives 0.
    if (reply.hasRawHeader("Cache-Control")) {
        const QString header = QString::fromLatin1(reply.rawHeader("Cache-Control"));
        qCDebug(taskMetaCacheLogC) << "Parsing 'Cache-Control' header with" << header;
        static const QRegularExpression maxAge("max-age=([0-9]+)");
        return maxAge.match(header).captured(1).toLongLong();
    }
    // A date one hour ahead gives 3600, and a past one gives a negative number.
    if (reply.hasRawHeader("Expires")) {
        const QString header = QString::fromLatin1(reply.rawHeader("Expires"));
        qCDebug(taskMetaCacheLogC) << "Parsing 'Expires' header with" << header;
        QDateTime expires = parseHttpDate(header);
        if (!expires.isValid())
            expires = QDateTime::fromString(header, Qt::TextDate);
        // An unreadable date, such as the common "0", is read as 1970, so the file counts as expired.
        return expires.toSecsSinceEpoch() - QDateTime::currentSecsSinceEpoch();
    }
    return secondsPerWeek;
}

// The seconds that the answer had already spent in caches on the way. A missing or unreadable
// header gives 0.
qint64 ageOf(const QNetworkReply& reply)
{
    if (!reply.hasRawHeader("Age"))
        return 0;
    const QString header = QString::fromLatin1(reply.rawHeader("Age"));
    qCDebug(taskMetaCacheLogC) << "Parsing 'Age' header with" << header;
    return header.toLongLong();
}

} // namespace

// The base class is initialized first, so the path is read before the entry is moved from. The
// plain pointer stays valid because the validator is handed to the sink, which shares its
// ownership.
MetaCacheSink::MetaCacheSink(MetaEntryPtr entry, ChecksumValidator* md5sum, bool isEternal)
    : FileSink(entry->getFullPath()), m_entry(std::move(entry)), m_md5Node(md5sum), m_isEternal(isEternal)
{
    addValidator(std::shared_ptr<Validator>(md5sum));
}

Task::State MetaCacheSink::initCache(QNetworkRequest& request)
{
    // Reporting success here ends the request without a transfer.
    if (!m_entry->stale)
        return Task::State::Succeeded;

    // Without a local file the request must be unconditional, as an HTTP 304 would bring no
    // content to fill the gap.
    if (hasLocalData()) {
        if (!m_entry->remoteChangedTimestamp.isEmpty())
            request.setRawHeader("If-Modified-Since", m_entry->remoteChangedTimestamp.toLatin1());
        if (!m_entry->etag.isEmpty())
            request.setRawHeader("If-None-Match", m_entry->etag.toLatin1());
    }
    return Task::State::Running;
}

Task::State MetaCacheSink::finalizeCache(QNetworkReply& reply)
{
    // After an HTTP 304 nothing was written and the validator has seen no data, so the old
    // checksum is kept.
    if (m_wroteAnyData)
        m_entry->md5sum = m_md5Node->hash().toHex();
    // An answer without an ETag clears the old one, so a later request does not send an outdated
    // tag.
    m_entry->etag = QString::fromLatin1(reply.rawHeader("ETag"));
    if (reply.hasRawHeader("Last-Modified"))
        m_entry->remoteChangedTimestamp = QString::fromLatin1(reply.rawHeader("Last-Modified"));
    // Taken from the file and not from the clock, so that it can be compared with the file's date
    // later.
    m_entry->localChangedTimestamp = QFileInfo(m_path).lastModified().toMSecsSinceEpoch();

    if (m_isEternal) {
        qCDebug(taskMetaCacheLogC) << "Adding eternal cache entry:" << m_path;
        m_entry->eternal = true;
    } else {
        m_entry->maxAge = maxAgeOf(reply);
    }
    m_entry->currentAge = ageOf(reply);

    m_entry->stale = false;
    // Comes last, so that the cache receives the entry with all its new values. Without an
    // application instance the entry is still filled in, but no cache is told.
    if (const auto* app = AppServices::instance())
        app->metacache()->updateEntry(m_entry);
    return Task::State::Succeeded;
}

} // namespace Net
