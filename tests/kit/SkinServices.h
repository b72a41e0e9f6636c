// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "kit/HttpServer.h"
#include "kit/PaintedSkins.h"

#include <QJsonObject>

/// Serves the skins and capes of players. Steve, who signs in at the same server, can change his. Two other players can
/// be looked up; the first has slim arms.
class SkinServices
{
    Q_DISABLE_COPY_MOVE(SkinServices)

public:
    explicit SkinServices(HttpServer& server);

    static QStringList otherPlayers();
    /// The answer of the session service for a player with this "id" and "name".
    static QJsonObject sessionProfile(const QJsonObject& player, const QString& skinUrl, bool isSlim);

private:
    void acceptChanges();
    void offerOthers();
    /// Returns the address of the picture, which no other picture has.
    QString publish(const QByteArray& picture);
    Answer profile() const;

    HttpServer& m_server;
    const QString m_defaultSkin;
    QString m_skin = m_defaultSkin;
    QString m_variant = "CLASSIC";
    QString m_capeId;
};
