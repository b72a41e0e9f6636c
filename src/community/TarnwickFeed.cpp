// SPDX-License-Identifier: GPL-3.0-or-later
#include "community/TarnwickFeed.h"

#include "community/TarnwickSession.h"

#include <QNetworkAccessManager>
#include <QPixmap>
#include <QUrl>

// Sets up a feed widget whose object name comes from its kind: "news" gives "feed-news". Manager
// and session are held through `QPointer`, which becomes null when the object it points to is
// deleted.
TarnwickFeed::TarnwickFeed(const QString& kind, QWidget* parent, QNetworkAccessManager* manager)
    : QWidget(parent), m_kind(kind), m_manager(manager)
{
    setObjectName("feed-" + kind);
}

void TarnwickFeed::setFrench(bool french)
{
    m_isFrench = french;
}

void TarnwickFeed::setSession(TarnwickSession* session)
{
    m_session = session;
}

void TarnwickFeed::reload() {}

QUrl TarnwickFeed::playerFaceUrl(const QString&)
{
    return {};
}

QPixmap TarnwickFeed::decodePlayerFace(const QByteArray&)
{
    return {};
}
