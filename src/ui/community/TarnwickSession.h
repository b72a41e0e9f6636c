// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/community/Bilingual.h"

#include <QJsonObject>
#include <QPointer>
#include <QTimer>
#include <QUrl>

#include <chrono>

class QNetworkAccessManager;
class QNetworkReply;

/// The client of the community's web service. It links the player's Discord identity by a code that is confirmed in the
/// browser, knows whether the player has access, and sends the requests of all who need that link.
class TarnwickSession : public QObject, public Bilingual
{
    Q_OBJECT

public:
    explicit TarnwickSession(QNetworkAccessManager* network, QObject* parent = nullptr);

    /// Takes effect with the next status text.
    void setFrench(bool french) { m_isFrench = french; }
    bool linked() const { return !m_accessToken.isEmpty(); }
    /// A link is being made, or the profile read.
    bool busy() const { return m_isBusy; }
    /// The player's validated profile. Empty while there is none.
    const QJsonObject& profile() const { return m_profile; }
    /// One line for the player, or nothing.
    const QString& status() const { return m_status; }
    /// Where the player enters the code that the status names. Empty while there is none.
    QUrl confirmationPage() const { return m_deviceCode.isEmpty() ? QUrl() : m_confirmationPage; }

    static bool validProfile(const QJsonObject& profile);

    /// Restores the link from the key store.
    void restore(const QString& dataFolder);
    /// The player wants to be linked, and may be asked to open the key store: an earlier link may lie there.
    void start();
    /// Reads the profile again, if there is a link.
    void refresh();
    /// Also ends a link that is being made.
    void disconnectAccount();

    // The caller reads and deletes the reply. It is null when the request needs a link and there is none.
    QNetworkReply* feed(const QString& kind, bool french);
    QNetworkReply* photo(const QString& postId);
    QNetworkReply* mapTicket();
    QNetworkReply* residents();

signals:
    /// Emitted when one of the getters above returns something else.
    void changed();
    /// Emitted when a link is made, restored or removed.
    void credentialsChanged();
    /// The player confirms the link on this page.
    void browserRequested(const QUrl& url);

private:
    using Answer = void (TarnwickSession::*)(int httpStatus, const QJsonObject& body);

    QNetworkReply* request(const QString& path, const QJsonObject& body, bool post);
    /// The answer is dropped when the link has changed meanwhile.
    void expect(QNetworkReply* reply, Answer answer);
    void finish(const QString& text);

    void requestCode();
    void readDeviceCode(int httpStatus, const QJsonObject& body);
    void poll();
    void readToken(int httpStatus, const QJsonObject& body);
    void readProfile(int httpStatus, const QJsonObject& body);

    void takeUpStoredToken();
    void saveToken();
    void clearCredentials();

    QNetworkAccessManager* const m_network;
    QPointer<QNetworkReply> m_reply; ///< of the link or the profile
    int m_generation = 0;            ///< grows with each link, so that late answers can be ignored
    QTimer m_pollTimer;
    QTimer m_linkTimer; ///< runs as long as the code may be confirmed
    std::chrono::milliseconds m_pollInterval{};

    QString m_secretKey;          ///< nothing is stored without it
    bool m_isTokenUnread = false; ///< the key store may have one, but could not be asked yet
    QString m_accessToken;
    QString m_deviceCode;
    QUrl m_confirmationPage;
    QJsonObject m_profile;
    QString m_status;
    bool m_isBusy = false;
};
