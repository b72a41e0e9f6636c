// SPDX-License-Identifier: GPL-3.0-or-later
#include "accounts/Parsers.h"

#include "core/BuildConfig.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QLoggingCategory>

#include <optional>

namespace {

Q_LOGGING_CATEGORY(authCredentials, "launcher.auth.credentials", QtWarningMsg)

std::optional<QJsonDocument> readReply(const QByteArray& data)
{
    Parsers::logReply(data);
    QJsonParseError error;
    const auto document = QJsonDocument::fromJson(data, &error);
    if (error.error == QJsonParseError::NoError)
        return document;
    qWarning().noquote() << "Failed to parse response:" << error.errorString();
    return {};
}

bool failParsing(const char* reason)
{
    qWarning() << reason;
    return false;
}

QJsonValue withoutSecrets(const QJsonValue& value)
{
    if (value.isArray()) {
        QJsonArray array;
        for (const auto& element : value.toArray())
            array.append(withoutSecrets(element));
        return array;
    }
    if (!value.isObject())
        return value;
    auto object = value.toObject();
    for (auto it = object.begin(); it != object.end(); ++it) {
        const bool isSecret = it.key().endsWith("token", Qt::CaseInsensitive) || it.key() == "device_code";
        it.value() = isSecret && it.value().isString() ? QJsonValue("***") : withoutSecrets(it.value());
    }
    return object;
}

bool readNameAndId(const QJsonObject& object, MinecraftProfile& output)
{
    if (!Parsers::getString(object["id"], output.id))
        return failParsing("Minecraft profile id is not a string");
    if (!Parsers::getString(object["name"], output.name))
        return failParsing("Minecraft profile name is not a string");
    return true;
}

std::optional<Skin> activeSkin(const QJsonArray& skins)
{
    for (const auto& element : skins) {
        const auto object = element.toObject();
        Skin skin;
        if (Parsers::getString(object["id"], skin.id) && object["state"] == "ACTIVE" &&
            Parsers::getString(object["url"], skin.url) && Parsers::getString(object["variant"], skin.variant)) {
            skin.url = Parsers::secureTextureUrl(skin.url);
            return skin;
        }
    }
    return {};
}

/// Returns the content of the property "textures", or nothing.
QByteArray texturePayload(const QJsonArray& properties)
{
    for (const auto& element : properties) {
        const auto property = element.toObject();
        if (property["name"] != "textures")
            continue;
        const auto payload =
            QByteArray::fromBase64(property["value"].toString().toUtf8(), QByteArray::AbortOnBase64DecodingErrors);
        if (!payload.isEmpty())
            return payload;
    }
    return {};
}

bool defaultModelIsClassic(const QString& profileId)
{
    const auto digits = QString(profileId).remove('-');
    if (digits.size() != 32)
        return true;
    // Like the game, uses the lowest bit of the id's hash code.
    const auto folded = digits.left(16).toULongLong(nullptr, 16) ^ digits.right(16).toULongLong(nullptr, 16);
    return ((folded ^ (folded >> 32)) & 1) == 0;
}

/// The skin of a player who never chose one.
Skin defaultSkin(const QString& profileId)
{
    const bool classic = defaultModelIsClassic(profileId);
    Skin skin;
    skin.id = "00000000-0000-0000-0000-000000000000";
    skin.variant = classic ? "CLASSIC" : "SLIM";
    skin.url = BuildConfig.textureServerBaseURL + "/texture/" +
               (classic ? "1a4af718455d4aab528e7a61f86fa25e6a369d1768dcb13f7df319a713eb810b"
                        : "83cee5ca6afcdb171285aa00e8049c297b2dbeba0efb8ff970a5677a1b644032");
    return skin;
}

} // namespace

bool Parsers::getDateTime(const QJsonValue& value, QDateTime& out)
{
    if (!value.isString())
        return false;
    out = QDateTime::fromString(value.toString(), Qt::ISODate);
    return out.isValid();
}

bool Parsers::getString(const QJsonValue& value, QString& out)
{
    if (!value.isString())
        return false;
    out = value.toString();
    return true;
}

bool Parsers::getNumber(const QJsonValue& value, qint64& out)
{
    const double number = value.toDouble();
    if (!value.isDouble() || number < -0x1p63 || number >= 0x1p63)
        return false;
    out = qint64(number);
    return true;
}

bool Parsers::parseXTokenResponse(const QByteArray& data, Token& output, const QString& name)
{
    qDebug().noquote() << "Parsing" << name + ':';
    const auto document = readReply(data);
    if (!document)
        return false;

    const auto object = document->object();
    if (!getDateTime(object["IssueInstant"], output.issuedAt))
        return failParsing("User IssueInstant is not a timestamp");
    if (!getDateTime(object["NotAfter"], output.expiresAt))
        return failParsing("User NotAfter is not a timestamp");
    if (!getString(object["Token"], output.token))
        return failParsing("User Token is not a string");

    const auto claimsList = object["DisplayClaims"]["xui"];
    if (!claimsList.isArray())
        return failParsing("Missing xui claims array");
    QJsonObject claims;
    for (const auto& element : claimsList.toArray()) {
        claims = element.toObject();
        if (claims.contains("uhs"))
            break;
    }
    if (!claims.contains("uhs"))
        return failParsing("Missing uhs");
    for (auto it = claims.constBegin(); it != claims.constEnd(); ++it) {
        if (!it.value().isString()) {
            qWarning() << "display claim" << it.key() << "is not a string...";
            return false;
        }
        output.extra[it.key()] = it.value().toString();
    }

    output.validity = Validity::Certain;
    qDebug().noquote() << name << "is valid.";
    return true;
}

bool Parsers::parseMinecraftProfile(const QByteArray& data, MinecraftProfile& output)
{
    qDebug() << "Parsing Minecraft profile...";
    const auto document = readReply(data);
    if (!document)
        return false;

    const auto object = document->object();
    if (!readNameAndId(object, output))
        return false;
    if (const auto skin = activeSkin(object["skins"].toArray()))
        output.skin = *skin;

    output.currentCapeId.clear();
    for (const auto& element : object["capes"].toArray()) {
        const auto capeObject = element.toObject();
        Cape cape;
        if (!getString(capeObject["id"], cape.id) || !capeObject["state"].isString())
            continue;
        // A cape without a picture or a name can still be the active one.
        if (capeObject["state"] == "ACTIVE")
            output.currentCapeId = cape.id;
        if (!getString(capeObject["url"], cape.url) || !getString(capeObject["alias"], cape.alias))
            continue;
        cape.url = secureTextureUrl(cape.url);
        output.capes[cape.id] = cape;
    }

    output.validity = Validity::Certain;
    return true;
}

bool Parsers::parseMinecraftProfileMojang(const QByteArray& data, MinecraftProfile& output)
{
    qDebug() << "Parsing Minecraft profile...";
    const auto document = readReply(data);
    if (!document)
        return false;
    if (!document->isObject())
        return failParsing("mojang minecraft profile is not an object");

    const auto object = document->object();
    if (!readNameAndId(object, output))
        return false;
    const auto payload = texturePayload(object["properties"].toArray());
    if (payload.isEmpty())
        return failParsing("No texture payload data");

    QJsonParseError error;
    const auto payloadDocument = QJsonDocument::fromJson(payload, &error);
    if (error.error != QJsonParseError::NoError) {
        qWarning().noquote() << "Failed to parse response as JSON:" << error.errorString();
        return false;
    }
    if (!payloadDocument.isObject())
        return failParsing("session texture payload is not an object");
    const auto textures = payloadDocument["textures"];
    if (!textures.isObject())
        return failParsing("No textures array in response");

    auto skin = defaultSkin(output.id);
    if (const auto texture = textures["SKIN"]; texture.isObject()) {
        if (!getString(texture["url"], skin.url))
            return failParsing("Skin url is not a string");
        skin.url = secureTextureUrl(skin.url);
        getString(texture["metadata"]["model"], skin.variant);
    }
    Cape cape;
    if (const auto texture = textures["CAPE"]; texture.isObject()) {
        if (!getString(texture["url"], cape.url))
            return failParsing("Cape url is not a string");
        cape.url = secureTextureUrl(cape.url);
        cape.alias = "cape";
    }

    output.skin = skin;
    if (!cape.alias.isEmpty()) {
        output.capes = {{cape.alias, cape}};
        output.currentCapeId = cape.alias;
    }
    output.validity = Validity::Certain;
    return true;
}

bool Parsers::parseMinecraftEntitlements(const QByteArray& data, MinecraftEntitlement& output)
{
    qDebug() << "Parsing Minecraft entitlements...";
    const auto document = readReply(data);
    if (!document)
        return false;

    output = {};
    for (const auto& item : document->object()["items"].toArray()) {
        const QString name = item.toObject()["name"].toString();
        output.ownsMinecraft |= name == "product_minecraft";
        output.canPlayMinecraft |= name == "game_minecraft";
    }
    output.validity = Validity::Certain;
    return true;
}

bool Parsers::parseMojangResponse(const QByteArray& data, Token& output)
{
    qDebug() << "Parsing Mojang response...";
    const auto document = readReply(data);
    if (!document)
        return false;

    const auto object = document->object();
    qint64 lifetime = 0;
    if (!getNumber(object["expires_in"], lifetime))
        return failParsing("expires_in is not a valid number");
    output.issuedAt = QDateTime::currentDateTimeUtc();
    output.expiresAt = output.issuedAt.addSecs(lifetime);
    if (!object["username"].isString())
        return failParsing("username is not valid");
    if (!getString(object["access_token"], output.token))
        return failParsing("access_token is not valid");

    output.validity = Validity::Certain;
    qDebug() << "Mojang response is valid.";
    return true;
}

QString Parsers::secureTextureUrl(QString url)
{
    const auto& base = BuildConfig.textureServerBaseURL;
    if (base.startsWith("https:"))
        url.replace("http" + base.mid(5), base);
    return url;
}

QByteArray Parsers::masked(const QByteArray& data)
{
    const auto document = QJsonDocument::fromJson(data);
    if (document.isNull())
        return QByteArray::number(data.size()) + " bytes";
    if (document.isArray())
        return QJsonDocument(withoutSecrets(document.array()).toArray()).toJson(QJsonDocument::Compact);
    return QJsonDocument(withoutSecrets(document.object()).toObject()).toJson(QJsonDocument::Compact);
}

void Parsers::logReply(const QByteArray& data)
{
    qCDebug(authCredentials) << masked(data).constData();
}
