// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/community/TarnwickSite.h"

#include "core/BuildConfig.h"

#include <QNetworkReply>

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
        if (reply->bytesAvailable() > maxSize)
            reply->abort();
    });
}
