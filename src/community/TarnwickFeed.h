// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "community/Bilingual.h"

#include <QPointer>
#include <QWidget>

class QLabel;
class QNetworkAccessManager;
class TarnwickSession;

/// One kind of what the community publishes: "bulletin", "article" and "notice" as cards of which one can be open,
/// "news" as the text of the site's public page.
class TarnwickFeed : public QWidget, public Bilingual
{
    Q_OBJECT

public:
    /// Without a manager, faces come through the one of the application.
    explicit TarnwickFeed(const QString& kind, QWidget* parent = nullptr, QNetworkAccessManager* manager = nullptr);

    void setFrench(bool french);
    /// Posts are for players with access only. Without a session the feed asks the public pages.
    void setSession(TarnwickSession* session);
    void reload();

    /// Empty when no player can have this name.
    static QUrl playerFaceUrl(const QString& name);
    /// Null when it is not the picture of a face.
    static QPixmap decodePlayerFace(const QByteArray& data);

signals:
    /// To a page of the site.
    void linkRequested(const QUrl& url);

private:
    const QString m_kind;
    const QPointer<QNetworkAccessManager> m_manager;
    QPointer<TarnwickSession> m_session;
};
