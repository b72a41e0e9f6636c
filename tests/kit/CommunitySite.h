// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QJsonObject>

class HttpServer;

/// What the community's site says to a launcher. It links whoever asks, as the player "Steve", who has access. At the
/// second question for the token the player has confirmed the code. For a fault, script the server: that goes before
/// what is answered here.
class CommunitySite
{
public:
    /// Below this lie the paths of the service.
    inline static const QByteArray service = "/api/launcher/v1/";
    inline static const QByteArray token = QByteArray(64, 'a');

    /// `address` is how the launcher knows the site, when that is not the server's own address.
    explicit CommunitySite(HttpServer& server, const QString& address = {});

    /// Points a launcher here: fields of `BuildConfig`.
    QJsonObject addresses() const { return m_addresses; }

    /// Of the player with access.
    static QJsonObject profile();

private:
    QJsonObject m_addresses;
};
