// SPDX-License-Identifier: GPL-3.0-or-later
#include "community/TarnwickSite.h"

#include "core/BuildConfig.h"

// Builds URLs below the site's base URL and recognizes those that belong to it.
QUrl TarnwickSite::url(const QString& path)
{
    return QUrl(BuildConfig.siteBaseURL + path);
}

bool TarnwickSite::isOurs(const QUrl& url)
{
    const QUrl site(BuildConfig.siteBaseURL);
    // `port()` is -1 when none is written, so a spelled-out default port differs from an omitted
    // one.
    return !site.host().isEmpty() && url.scheme() == site.scheme() && url.port() == site.port() &&
           url.host(QUrl::FullyDecoded) == site.host(QUrl::FullyDecoded);
}
