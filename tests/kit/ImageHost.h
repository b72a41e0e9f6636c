// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/Json.h"
#include "kit/HttpServer.h"

#include <QJsonObject>

/// Plays the image host: stores screenshots, and makes albums of them that a browser can open. To simulate a fault,
/// script `imagePath` or `albumPath`: the script takes precedence.
class ImageHost
{
public:
    inline static const QByteArray imagePath = "/3/image";
    inline static const QByteArray albumPath = "/3/album";

    explicit ImageHost(HttpServer& server) : m_server(server)
    {
        // Albums are made from the secret "deletehash" of each picture, not from its public id.
        const auto count = std::make_shared<int>(0);
        server.answerBelow(imagePath, [&server, count](const HttpRequest& request) {
            const QByteArray number = QByteArray::number(++*count);
            const QByteArray path = "/pictures/" + number + ".png";
            server.on(path, Answer(request.formParts().first()).with("Content-Type", "image/png"));
            return accept({{"id", "image" + QString(number)},
                           {"deletehash", "hash" + QString(number)},
                           {"link", server.url(path).toString()}});
        });
        server.answerBelow(albumPath, [&server, count](const HttpRequest& request) {
            const QString id = "album" + QString::number(++*count);
            QByteArray page;
            for (const QByteArray& hash : request.body.split('&').first().split('=').last().split(','))
                page += "<img src=\"/pictures/" + hash.mid(4) + ".png\">\n";
            server.on("/a/" + id.toLatin1(), Answer(page).with("Content-Type", "text/html"));
            return accept({{"id", id}, {"deletehash", "hash" + id}});
        });
    }

    /// Fields of `BuildConfig` that make a launcher use this host.
    QJsonObject addresses() const
    {
        const QString root = m_server.url("").toString();
        return {{"imgurClientID", "sample"}, {"imgurBaseURL", root + "/3/"}, {"imgurSiteBaseURL", root}};
    }

private:
    static Answer accept(const QJsonObject& data)
    {
        return Answer(Json::toText({{"success", true}, {"data", data}})).with("Content-Type", "application/json");
    }

    HttpServer& m_server;
};
