// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QUrl>

class QNetworkReply;

/// The community's web site, which also offers the launcher's community services and the official pack.
namespace TarnwickSite {

/// `path` begins with a slash and may have a query.
QUrl url(const QString& path);
/// Whether an address, as it is written, has the scheme, the host and the port of the site.
bool isOurs(const QUrl& url);

/// A longer answer fails as soon as that is known, whoever gives it.
void cutLongAnswer(QNetworkReply* reply, qint64 maxSize = 2 * 1024 * 1024);

} // namespace TarnwickSite
