// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QJsonObject>

class HttpServer;

/// Plays the API of the community's site. Links each launcher to the player "Steve", who has access; the code counts as
/// confirmed from the second request for the token on. To simulate a fault, script the server: its script takes
/// precedence.
class CommunitySite
{
public:
    /// All paths of the API begin like this.
    inline static const QByteArray service = "/api/launcher/v1/";
    inline static const QByteArray token = QByteArray(64, 'a');

    /// `address` is the site's address as the launcher knows it, when that is not the server's own.
    explicit CommunitySite(HttpServer& server, const QString& address = {});

    /// Fields of `BuildConfig` that make a launcher use this site.
    QJsonObject addresses() const { return m_addresses; }

    /// The API's answer about Steve.
    static QJsonObject profile();

private:
    QJsonObject m_addresses;
};
