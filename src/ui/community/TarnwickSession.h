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

/// The client of the community's web service. Connects the player's Discord account, with a code that the player
/// confirms in the browser. Loads the player's profile, which tells whether they have access, and sends all requests
/// that need the connection.
class TarnwickSession : public QObject, public Bilingual
{
    Q_OBJECT

public:
    explicit TarnwickSession(QNetworkAccessManager* network, QObject* parent = nullptr);

    /// Takes effect with the next status text.
    void setFrench(bool french) { m_isFrench = french; }
    bool linked() const { return !m_accessToken.isEmpty(); }
    /// Whether Discord is being connected, or the profile is being loaded.
    bool busy() const { return m_isBusy; }
    /// The player's validated profile. Empty while there is none.
    const QJsonObject& profile() const { return m_profile; }
    /// One line for the player, or an empty text.
    const QString& status() const { return m_status; }
    /// The page where the player enters the code in `status`. Empty while there is no code.
    QUrl confirmationPage() const { return m_deviceCode.isEmpty() ? QUrl() : m_confirmationPage; }

    static bool validProfile(const QJsonObject& profile);

    /// Restores the connection of an earlier run from the key store.
    void restore(const QString& dataFolder);
    /// Connects Discord. Call this only after a click, as the player may be asked to unlock the key store, which may
    /// contain an earlier connection.
    void start();
    /// Loads the profile again, if Discord is connected.
    void refresh();
    /// Removes the connection, or cancels connecting.
    void disconnectAccount();

    // These send a request. The caller owns the reply. Null when the request needs a connection and there is none.
    QNetworkReply* feed(const QString& kind, bool french);
    QNetworkReply* photo(const QString& postId);
    QNetworkReply* mapTicket();
    QNetworkReply* residents();

signals:
    /// Emitted when the result of one of the getters above has changed.
    void changed();
    /// Emitted when Discord was connected or disconnected, and when the connection was restored.
    void credentialsChanged();
    /// Emitted with the page on which the player confirms the connection.
    void browserRequested(const QUrl& url);

private:
    using Answer = void (TarnwickSession::*)(int httpStatus, const QJsonObject& body);

    QNetworkReply* request(const QString& path, const QJsonObject& body, bool post);
    /// Passes the answer to a function, unless the connection has changed meanwhile.
    void expect(QNetworkReply* reply, Answer answer);
    void finish(const QString& text);

    void requestCode();
    void startConfirmation(int httpStatus, const QJsonObject& body);
    void poll();
    void readToken(int httpStatus, const QJsonObject& body);
    void readProfile(int httpStatus, const QJsonObject& body);

    void loadStoredToken();
    void saveToken();
    void clearCredentials();

    QNetworkAccessManager* const m_network;
    QPointer<QNetworkReply> m_reply; ///< the running request for the connection or the profile
    int m_generation = 0;            ///< increased with each connection, to ignore late answers
    QTimer m_pollTimer;
    QTimer m_linkTimer; ///< limits the time to confirm the code
    std::chrono::milliseconds m_pollInterval{};

    QString m_secretKey;          ///< if empty, the token is not stored
    bool m_isTokenUnread = false; ///< the key store was not available yet, and may contain a token
    QString m_accessToken;
    QString m_deviceCode;
    QUrl m_confirmationPage;
    QJsonObject m_profile;
    QString m_status;
    bool m_isBusy = false;
};
