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
    /// The answer stands in the bytes, which live as long as the request.
    static std::pair<Ptr, QByteArray*> makeByteArray(const QUrl& url, Options options = {});

protected:
    QNetworkReply* getReply(QNetworkRequest& request) override;

private:
    static Ptr make(const QUrl& url, const QString& prefix, std::unique_ptr<Sink> sink, Options options);
};

/// A POST request. Its body counts as JSON unless a header proxy says otherwise.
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

/// The same requests with the credentials of the mod platforms: each goes only to the platform's own hosts. They make
/// the pauses that a service asks for, unless there is a local copy that may do.
namespace ApiDownload {
Download::Ptr makeCached(const QUrl& url, std::shared_ptr<MetaEntry> entry, NetRequest::Options options = {});
Download::Ptr makeFile(const QUrl& url, const QString& path, NetRequest::Options options = {},
                       const ModrinthDownloadMeta& meta = {});
std::pair<Download::Ptr, QByteArray*> makeByteArray(const QUrl& url, NetRequest::Options options = {});
} // namespace ApiDownload

namespace ApiUpload {
std::pair<Upload::Ptr, QByteArray*> makeByteArray(const QUrl& url, const QByteArray& body);
} // namespace ApiUpload

/// Chooses credentials by the host that is asked, and by its scheme: what is meant for https never goes over http.
class ApiHeaderProxy : public HeaderProxy
{
public:
    explicit ApiHeaderProxy(ModrinthDownloadMeta meta = {}) : m_meta(std::move(meta)) {}

    QList<RawHeader> headers(const QNetworkRequest& request) const override;

private:
    const ModrinthDownloadMeta m_meta;
};

/// The same headers for every address; only the credentials among them stay with the first host.
class RawHeaderProxy : public HeaderProxy
{
public:
    explicit RawHeaderProxy(QList<RawHeader> headers) : m_headers(std::move(headers)) {}
    /// Lets a single header stand in braces, which would else be ambiguous.
    RawHeaderProxy(std::initializer_list<RawHeader> headers) : m_headers(headers) {}

    QList<RawHeader> headers(const QNetworkRequest& request) const override;

private:
    const QList<RawHeader> m_headers;
    mutable QUrl m_home; ///< the first address that was asked for
};

} // namespace Net
