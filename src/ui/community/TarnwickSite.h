// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QUrl>

class QNetworkAccessManager;
class QNetworkReply;
class QNetworkRequest;

/// The community's web site. Also offers the services for the launcher, and the official pack.
namespace TarnwickSite {

/// `path` begins with a slash and may contain a query.
QUrl url(const QString& path);
/// Whether the URL has the scheme, the host and the port of the site.
bool isOurs(const QUrl& url);

/// Aborts the request as soon as its answer exceeds `maxSize`. For answers of any server.
void limitReplySize(QNetworkReply* reply, qint64 maxSize = 2 * 1024 * 1024);

/// Sends a GET request, with that limit. Sends it once more if it times out before an answer, as the connection may
/// have been dead. The reply emits only `finished`, and can be read then.
QNetworkReply* get(QNetworkAccessManager* network, const QNetworkRequest& request, qint64 maxSize = 2 * 1024 * 1024);

} // namespace TarnwickSite
