// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QNetworkAccessManager>

/// Sends all requests of the launcher, with HTTP/1.1: Qt's HTTP/2 waits half a minute for an announced IPv6 that does
/// not work, and forgets requests when the server closes a connection.
///
/// After a time-out, new requests get new connections. The old ones can all be dead without a word, as after sleep or
/// in another Wi-Fi.
///
/// Follows no redirect unless a request asks for that, as Qt would send tokens to any host.
class NetworkManager : public QNetworkAccessManager
{
public:
    explicit NetworkManager(QObject* parent = nullptr);

protected:
    QNetworkReply* createRequest(Operation operation, const QNetworkRequest& original, QIODevice* body) override;

private:
    int m_timeouts = 0;
};
