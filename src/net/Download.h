// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "net/NetRequest.h"

#include <utility>

struct MetaEntry;

namespace Net {

/// A GET request.
class Download : public NetRequest
{
    Q_OBJECT

public:
    using Ptr = shared_qobject_ptr<Download>;

    static Ptr makeCached(const QUrl& url, std::shared_ptr<MetaEntry> entry, Options options = {});
    static Ptr makeFile(const QUrl& url, const QString& path, Options options = {});
    /// The returned byte array receives the answer. The request owns it.
    static std::pair<Ptr, QByteArray*> makeByteArray(const QUrl& url, Options options = {});

protected:
    QNetworkReply* getReply(QNetworkRequest& request) override;

private:
    static Ptr make(const QUrl& url, const QString& prefix, std::unique_ptr<Sink> sink, Options options);
};

/// A POST request. The content type is JSON, unless a header proxy sets another one.
class Upload : public NetRequest
{
    Q_OBJECT

public:
    using Ptr = shared_qobject_ptr<Upload>;

    static std::pair<Ptr, QByteArray*> makeByteArray(const QUrl& url, const QByteArray& body);

protected:
    QNetworkReply* getReply(QNetworkRequest& request) override;

private:
    QByteArray m_body;
};

/// Why a file is downloaded, for the statistics of the Modrinth service.
struct ModrinthDownloadMeta
{
    QString reason;
    QString gameVersion;
    QString loader;

    QByteArray toJson() const;
};

/// The same requests with the credentials of the mod platforms, which are only sent to the platform's own hosts. When a
/// service asks for a pause, they wait and retry, unless a local copy will do.
namespace ApiDownload {
Download::Ptr makeCached(const QUrl& url, std::shared_ptr<MetaEntry> entry, NetRequest::Options options = {});
Download::Ptr makeFile(const QUrl& url, const QString& path, NetRequest::Options options = {},
                       const ModrinthDownloadMeta& meta = {});
std::pair<Download::Ptr, QByteArray*> makeByteArray(const QUrl& url, NetRequest::Options options = {});
} // namespace ApiDownload

namespace ApiUpload {
std::pair<Upload::Ptr, QByteArray*> makeByteArray(const QUrl& url, const QByteArray& body);
} // namespace ApiUpload

/// Adds the credentials for a host and scheme, so that those for https are never sent over http.
class ApiHeaderProxy : public HeaderProxy
{
public:
    explicit ApiHeaderProxy(ModrinthDownloadMeta meta = {}) : m_meta(std::move(meta)) {}

    QList<RawHeader> headers(const QNetworkRequest& request) const override;

private:
    const ModrinthDownloadMeta m_meta;
};

/// Adds the same headers to every request, but credentials only for the host of the first one.
class RawHeaderProxy : public HeaderProxy
{
public:
    explicit RawHeaderProxy(QList<RawHeader> headers) : m_headers(std::move(headers)) {}
    /// Allows a single header in braces, which would otherwise be ambiguous.
    RawHeaderProxy(std::initializer_list<RawHeader> headers) : m_headers(headers) {}

    QList<RawHeader> headers(const QNetworkRequest& request) const override;

private:
    const QList<RawHeader> m_headers;
    mutable QUrl m_firstUrl;
};

} // namespace Net
