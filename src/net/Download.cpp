// SPDX-License-Identifier: GPL-3.0-or-later
#include "net/Download.h"

#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "net/MetaCacheSink.h"

#include <QJsonDocument>
#include <QJsonObject>
#include <QNetworkAccessManager>

namespace Net {

namespace {

// Builds network requests, each a URL with a sink for its answer, and chooses the headers that go
// with them. The factories of Download and Upload only assemble the object; getReply() sends it
// later. The ApiDownload and ApiUpload functions wrap these factories and attach an
// ApiHeaderProxy, which picks credentials by the address of the request at hand. RawHeaderProxy
// instead remembers the first address it sees, and withholds credentials from any other origin.
bool hasSameOrigin(const QUrl& a, const QUrl& b)
{
    const int defaultPort = a.scheme() == "https" ? 443 : 80;
    return a.scheme() == b.scheme() && a.host() == b.host() && a.port(defaultPort) == b.port(defaultPort);
}

// Overrides the caller's choice in both directions: AutoRetry is cleared when AcceptLocalFiles is
// set, and set otherwise.
NetRequest::Options withAutoRetry(NetRequest::Options options)
{
    return options.setFlag(NetRequest::AutoRetry, !options.testFlag(NetRequest::AcceptLocalFiles));
}

// Header names ignore case in HTTP, so "authorization" must match too. A secret under any other
// name would be sent to every origin.
bool isCredential(const RawHeader& header)
{
    return header.name.compare("Authorization", Qt::CaseInsensitive) == 0 ||
           header.name.compare("x-api-key", Qt::CaseInsensitive) == 0;
}

} // namespace

Download::Ptr Download::make(const QUrl& url, const QString& prefix, std::unique_ptr<Sink> sink, Options options)
{
    auto download = makeShared<Download>();
    download->setObjectName(prefix + loggableAddress(url));
    download->m_url = url;
    download->m_sink = std::move(sink);
    download->m_options = options;
    download->m_logCategory = taskDownloadLogC;
    return download;
}

Download::Ptr Download::makeCached(const QUrl& url, MetaEntryPtr entry, Options options)
{
    // HttpMetaCache::intactEntry() checks files with the same algorithm.
    auto* md5sum = new ChecksumValidator(QCryptographicHash::Md5);
    auto sink = std::make_unique<MetaCacheSink>(std::move(entry), md5sum, options.testFlag(MakeEternal));
    return make(url, "CACHE:", std::move(sink), options);
}

Download::Ptr Download::makeFile(const QUrl& url, const QString& path, Options options)
{
    return make(url, "FILE:", std::make_unique<FileSink>(path, !options.testFlag(SkipSync)), options);
}

std::pair<Download::Ptr, QByteArray*> Download::makeByteArray(const QUrl& url, Options options)
{
    auto sink = std::make_unique<ByteArraySink>();
    // Must be read before the sink is moved away. It stays valid afterwards, as only the ownership
    // moves, but no longer than the request lives.
    QByteArray* output = sink->output();
    return {make(url, "BYTES:", std::move(sink), options), output};
}

QNetworkReply* Download::getReply(QNetworkRequest& request)
{
    return m_network->get(request);
}

std::pair<Upload::Ptr, QByteArray*> Upload::makeByteArray(const QUrl& url, const QByteArray& body)
{
    auto sink = std::make_unique<ByteArraySink>();
    QByteArray* output = sink->output();
    auto upload = makeShared<Upload>();
    upload->m_url = url;
    upload->m_sink = std::move(sink);
    // Kept in the request, as getReply() posts it only later.
    upload->m_body = body;
    return {upload, output};
}

QNetworkReply* Upload::getReply(QNetworkRequest& request)
{
    // Without any content type, Qt would declare the body to be a submitted form.
    if (!request.hasRawHeader("Content-Type"))
        request.setHeader(QNetworkRequest::ContentTypeHeader, "application/json");
    return m_network->post(request, m_body);
}

// Leaves out empty fields: with only the loader "fabric" set, the result is {"loader":"fabric"}.
// The compact format has no line breaks, which a header value can't contain.
QByteArray ModrinthDownloadMeta::toJson() const
{
    QJsonObject json;
    if (!reason.isEmpty())
        json["reason"] = reason;
    if (!gameVersion.isEmpty())
        json["game_version"] = gameVersion;
    if (!loader.isEmpty())
        json["loader"] = loader;
    return QJsonDocument(json).toJson(QJsonDocument::Compact);
}

QList<RawHeader> ApiHeaderProxy::headers(const QNetworkRequest& request) const
{
    static const QUrl flame(BuildConfig.flameAPIBaseURL);
    static const QUrl modrinth(BuildConfig.modrinthProductionURL);
    static const QUrl modrinthStaging(BuildConfig.modrinthStagingURL);

    const QString host = request.url().host(QUrl::FullyDecoded);
    // The host is a separate parameter because the CDN has its own, but must be reached with the
    // scheme of the API.
    const auto isSentTo = [&](const QUrl& api, const QString& apiHost) {
        return host == apiHost && request.url().scheme() == api.scheme();
    };
    const auto* app = AppServices::instance();
    QList<RawHeader> result;
    if (app && app->capabilities().testFlag(AppServices::SupportsFlame) &&
        (isSentTo(flame, flame.host()) || isSentTo(flame, BuildConfig.flameCDNHost))) {
        result.append({"x-api-key", app->getFlameAPIKey().toUtf8()});
    } else if (app && (isSentTo(modrinth, modrinth.host()) || isSentTo(modrinthStaging, modrinthStaging.host()))) {
        // Without a token, the request is sent without the header instead of with an empty one.
        if (const QString token = app->getModrinthAPIToken(); !token.isEmpty())
            result.append({"Authorization", token.toUtf8()});
    }
    // Independent of the branches above, and needs no AppServices instance. The scheme is not
    // compared, as this is no credential.
    if (host == BuildConfig.modrinthCDNHost && !m_meta.reason.isEmpty())
        result.append({"modrinth-download-meta", m_meta.toJson()});
    return result;
}

QList<RawHeader> RawHeaderProxy::headers(const QNetworkRequest& request) const
{
    if (m_firstUrl.isEmpty())
        m_firstUrl = request.url();
    // A copy, so that a later request to the first origin gets the full list again.
    QList<RawHeader> headers = m_headers;
    if (!hasSameOrigin(request.url(), m_firstUrl))
        headers.removeIf(isCredential);
    return headers;
}

Download::Ptr ApiDownload::makeCached(const QUrl& url, MetaEntryPtr entry, NetRequest::Options options)
{
    auto download = Download::makeCached(url, std::move(entry), withAutoRetry(options));
    download->attachHeaderProxy(new ApiHeaderProxy);
    return download;
}

// `meta` has an effect only for requests to the CDN of Modrinth; see ApiHeaderProxy::headers().
Download::Ptr ApiDownload::makeFile(const QUrl& url, const QString& path, NetRequest::Options options,
                                    const ModrinthDownloadMeta& meta)
{
    auto download = Download::makeFile(url, path, withAutoRetry(options));
    download->attachHeaderProxy(new ApiHeaderProxy(meta));
    return download;
}

std::pair<Download::Ptr, QByteArray*> ApiDownload::makeByteArray(const QUrl& url, NetRequest::Options options)
{
    auto result = Download::makeByteArray(url, withAutoRetry(options));
    result.first->attachHeaderProxy(new ApiHeaderProxy);
    return result;
}

std::pair<Upload::Ptr, QByteArray*> ApiUpload::makeByteArray(const QUrl& url, const QByteArray& body)
{
    auto result = Upload::makeByteArray(url, body);
    result.first->attachHeaderProxy(new ApiHeaderProxy);
    return result;
}

} // namespace Net
