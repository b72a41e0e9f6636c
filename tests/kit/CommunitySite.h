// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QJsonObject>

class HttpServer;

/// What the community's web service says to a launcher. It links whoever asks: as the player "Steve", who has access.
/// For a fault, script the server: that goes before what is answered here.
class CommunitySite
{
public:
    /// Below this lie the paths of the service.
    inline static const QByteArray service = "/api/launcher/v1/";

    /// `address` is how the launcher knows the site, when that is not the server's own address.
    explicit CommunitySite(HttpServer& server, const QString& address = {});

    /// Points a launcher here: fields of `BuildConfig`.
    QJsonObject addresses() const { return m_addresses; }

private:
    QJsonObject m_addresses;
};
