// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "community/Bilingual.h"

#include <QJsonObject>
#include <QObject>

class QNetworkAccessManager;
class QNetworkReply;

/// The client of the community's web service. It links the player's Discord identity by a code that is confirmed in the
/// browser, knows whether the player has access, and sends the requests of all who need that link.
class TarnwickSession : public QObject, public Bilingual
{
    Q_OBJECT

public:
    explicit TarnwickSession(QNetworkAccessManager* network, QObject* parent = nullptr);

    /// Counts for the next status text.
    void setFrench(bool french) { m_isFrench = french; }
    bool linked() const { return !m_accessToken.isEmpty(); }
    /// A link is being made, or the profile read.
    bool busy() const { return m_isBusy; }
    /// Empty, or valid.
    const QJsonObject& profile() const { return m_profile; }
    /// One line for the player, or nothing.
    const QString& status() const { return m_status; }

    static bool validProfile(const QJsonObject& profile);

    /// Takes up the link of the last time.
    void restore(const QString& dataFolder);
    void start();
    void refresh();
    /// Also ends a link that is being made.
    void disconnectAccount();

    // The caller reads and deletes the reply. It is null for those who need a link when there is none.
    QNetworkReply* feed(const QString& kind, bool french);
    QNetworkReply* photo(const QString& postId);
    QNetworkReply* mapTicket();
    QNetworkReply* residents();

signals:
    /// Something of what can be asked above.
    void changed();
    /// There is another link, or none any more.
    void credentialsChanged();
    /// The player confirms the link on this page.
    void browserRequested(const QUrl& url);

private:
    QNetworkAccessManager* const m_network;
    QString m_accessToken;
    QJsonObject m_profile;
    QString m_status;
    bool m_isBusy = false;
};
