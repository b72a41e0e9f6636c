// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "kit/HttpServer.h"
#include "kit/PaintedSkins.h"

#include <QJsonObject>

/// What players wear. Steve, who signs in at the same server, can change that, and his profile tells of it. Two others
/// can be looked up, of whom the first has slim arms.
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
    /// Answers the address. Each picture has one of its own.
    QString publish(const QByteArray& picture);
    Answer profile() const;

    HttpServer& m_server;
    const QString m_defaultSkin;
    QString m_skin = m_defaultSkin;
    QString m_variant = "CLASSIC";
    QString m_capeId;
};
