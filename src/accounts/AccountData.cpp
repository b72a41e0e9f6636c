// SPDX-License-Identifier: GPL-3.0-or-later
#include "accounts/AccountData.h"

#include "accounts/Parsers.h"
#include "core/Json.h"

#include <QCoreApplication>
#include <QDebug>
#include <QJsonArray>
#include <QTimeZone>
#include <QUuid>

#include <algorithm>
#include <cmath>

namespace {

/// The member for the id of the items in the key store. Only written if that id differs from the player id.
const QLatin1String secretsIdKey("key-store-id");

// A missing key reads as undefined, which is no string, so absent and mistyped members fail alike.
// Empty strings pass.
bool areStrings(const QJsonObject& object, std::initializer_list<const char*> keys)
{
    return std::all_of(keys.begin(), keys.end(),
                       [&object](const char* key) { return object[QLatin1String(key)].isString(); });
}

QDateTime readTimestamp(const QJsonValue& value)
{
    constexpr double limit = 1e15; // far beyond any date, and safe to convert
    // The default is the limit itself, so a missing or non-numeric value fails the next check and
    // gives an invalid time, just like a number that is too large. Fractions are cut off:
    // 1700000000.9 becomes 1700000000.
    const double seconds = std::trunc(value.toDouble(limit));
    return std::abs(seconds) < limit ? QDateTime::fromSecsSinceEpoch(qint64(seconds), QTimeZone::utc()) : QDateTime();
}

void writeTimestamp(QJsonObject& to, const QString& key, const QDateTime& time)
{
    // An invalid time adds no member, which readTimestamp turns back into an invalid time.
    if (time.isValid())
        to[key] = time.toMSecsSinceEpoch() / 1000;
}

/// Returns false when the value exists, but is no string.
bool readImage(const QJsonValue& value, QByteArray& data)
{
    // An absent image leaves the data empty, which is valid: writeImage omits empty images.
    data = QByteArray::fromBase64(value.toString().toUtf8());
    return value.isString() || value.isUndefined();
}

void writeImage(QJsonObject& to, const QByteArray& data)
{
    if (!data.isEmpty())
        to["data"] = QString::fromLatin1(data.toBase64());
}

/// Returns an error message, or null.
const char* readSkin(const QJsonValue& value, Skin& skin)
{
    if (!value.isObject())
        return "skin is missing";
    const QJsonObject object = value.toObject();
    if (!areStrings(object, {"id", "url", "variant"}))
        return "mandatory skin attributes are missing or of unexpected type";
    skin = {
        object["id"].toString(), Parsers::secureTextureUrl(object["url"].toString()), object["variant"].toString(), {}};
    return readImage(object["data"], skin.data) ? nullptr : "skin data is something unexpected";
}

// Returns an error message, or null. Capes read before a fault stay in the map, so the caller has
// to discard it on error.
const char* readCapes(const QJsonValue& value, QMap<QString, Cape>& capes)
{
    if (!value.isArray())
        return "capes is not an array!";
    for (const auto& element : value.toArray()) {
        if (!element.isObject())
            return "cape is not an object!";
        const QJsonObject object = element.toObject();
        if (!areStrings(object, {"id", "url", "alias"}))
            return "mandatory cape attributes are missing or of unexpected type";
        Cape cape{object["id"].toString(),
                  Parsers::secureTextureUrl(object["url"].toString()),
                  object["alias"].toString(),
                  {}};
        if (!readImage(object["data"], cape.data))
            return "cape data is something unexpected";
        // If an id occurs twice, the later cape replaces the earlier one.
        capes[cape.id] = cape;
    }
    return nullptr;
}

// All or nothing: one fault in the skin or in any cape gives an empty profile, not a partial one.
MinecraftProfile readProfile(const QJsonObject& object)
{
    // An account saved without a profile gets here with an empty object. That is no fault, so
    // nothing is logged.
    if (object.isEmpty())
        return {};

    MinecraftProfile profile;
    // Each step runs only if the one before found no fault, so the first fault is the one logged.
    const char* fault = areStrings(object, {"id", "name"})
                            ? readSkin(object["skin"], profile.skin)
                            : "mandatory profile attributes are missing or of unexpected type";
    if (!fault)
        fault = readCapes(object["capes"], profile.capes);
    if (fault) {
        qWarning() << fault;
        return {};
    }
    profile.id = object["id"].toString();
    profile.name = object["name"].toString();
    // The chosen cape counts only if it is among the capes just read. An unknown id leaves no cape
    // selected, without rejecting the profile.
    if (const QString cape = object["cape"].toString(); profile.capes.contains(cape))
        profile.currentCapeId = cape;
    profile.validity = Validity::Assumed;
    return profile;
}

// Id, url, variant and alias are written even when empty, because readProfile rejects a profile
// that lacks one of them.
QJsonObject profileToJson(const MinecraftProfile& profile)
{
    QJsonObject skin{{"id", profile.skin.id}, {"url", profile.skin.url}, {"variant", profile.skin.variant}};
    writeImage(skin, profile.skin.data);

    QJsonArray capes;
    for (const auto& cape : profile.capes) {
        QJsonObject object{{"id", cape.id}, {"url", cape.url}, {"alias", cape.alias}};
        writeImage(object, cape.data);
        capes.append(object);
    }

    QJsonObject object{{"id", profile.id}, {"name", profile.name}, {"skin", skin}, {"capes", capes}};
    if (!profile.currentCapeId.isEmpty())
        object["cape"] = profile.currentCapeId;
    return object;
}

// Both members must be booleans, otherwise the result is a default entitlement. Only an object
// with some content causes a warning.
MinecraftEntitlement readEntitlement(const QJsonObject& object)
{
    const QJsonValue owns = object["ownsMinecraft"];
    const QJsonValue canPlay = object["canPlayMinecraft"];
    if (owns.isBool() && canPlay.isBool())
        return {owns.toBool(), canPlay.toBool(), Validity::Assumed};
    if (!object.isEmpty())
        qWarning() << "mandatory attributes are missing or of unexpected type";
    return {};
}

// A refresh token alone does not change the validity; that takes an access token.
void setSecrets(Token& token, const QJsonObject& secrets)
{
    token.token = secrets["token"].toString();
    token.refreshToken = secrets["refresh_token"].toString();
    if (!token.token.isEmpty())
        token.validity = Validity::Assumed;
}

} // namespace

QVariantMap withoutTokens(QVariantMap answer)
{
    for (const char* name : {"access_token", "refresh_token", "id_token"})
        answer.remove(name);
    return answer;
}

// Returns false only for a missing or unknown type. A damaged profile or entitlement is replaced
// by an empty one, and the account still loads.
bool AccountData::resumeStateFromV3(const QJsonObject& object)
{
    const QJsonValue typeName = object["type"];
    if (!typeName.isString()) {
        qWarning() << "Failed to parse account data: type is missing.";
        return false;
    }
    if (typeName != "MSA" && typeName != "Offline") {
        qWarning() << "Failed to parse account data: type is not recognized.";
        return false;
    }
    // Has to be set before the token records are read, as readTokenRecord treats offline accounts
    // differently.
    type = typeName == "MSA" ? AccountType::MSA : AccountType::Offline;

    if (type == AccountType::MSA) {
        // Without a stored id, the player id applies, as saveState omits the id when both are
        // equal. This comes before the token records, which are resumed through m_secrets.
        m_secrets.changeId(object[secretsIdKey].toString(object["profile"]["id"].toString()));
        msaClientId = object["msa-client-id"].toString();
        msaToken = readTokenRecord(object, "msa");
        xboxUserToken = readTokenRecord(object, "utoken");
        xboxSecurityToken = readTokenRecord(object, "xrp-mc");
    }
    gameServicesToken = readTokenRecord(object, "ygg");
    profile = readProfile(object["profile"].toObject());
    entitlement = readEntitlement(object["entitlement"].toObject());
    validity = profile.validity;
    return true;
}

QJsonObject AccountData::saveState()
{
    QJsonObject object{{"type", type == AccountType::MSA ? "MSA" : "Offline"}};
    if (type == AccountType::MSA) {
        // May change the id of the secrets, so it comes before the comparison below and before any
        // token is written.
        updateSecretsId();
        if (m_secrets.id() != profile.id)
            object[secretsIdKey] = m_secrets.id();

        object["msa-client-id"] = msaClientId;
        writeTokenRecord(object, msaToken, "msa");
        writeTokenRecord(object, xboxUserToken, "utoken");
        writeTokenRecord(object, xboxSecurityToken, "xrp-mc");
    }
    writeTokenRecord(object, gameServicesToken, "ygg");
    if (!profile.id.isEmpty())
        object["profile"] = profileToJson(profile);
    if (entitlement.validity != Validity::None) {
        object["entitlement"] = QJsonObject{{"ownsMinecraft", entitlement.ownsMinecraft},
                                            {"canPlayMinecraft", entitlement.canPlayMinecraft}};
    }
    return object;
}

// Fetches the tokens that are not in memory yet. Returns false if the key store gave no answer for
// at least one of them; an answer without tokens counts as known.
bool AccountData::readSecrets()
{
    bool areKnown = true;
    const std::pair<const char*, Token&> records[] = {
        {"msa", msaToken}, {"utoken", xboxUserToken}, {"xrp-mc", xboxSecurityToken}, {"ygg", gameServicesToken}};
    for (const auto& [key, token] : records) {
        // A token with either part in memory is kept, so a newer one is not overwritten by the
        // stored one.
        if (!token.token.isEmpty() || !token.refreshToken.isEmpty())
            continue;
        const auto secrets = m_secrets.read(key);
        setSecrets(token, secrets.value_or(QJsonObject()));
        // One failed read does not end the loop: the remaining tokens are still fetched.
        areKnown &= secrets.has_value();
    }
    return areKnown;
}

// If all secrets can be read at once, the callback runs before this function returns. Otherwise it
// is handed on to the key store.
void AccountData::unlockSecrets(QObject* context, std::function<void()> then)
{
    if (readSecrets())
        then();
    else
        AccountSecrets::unlockStore(context, std::move(then));
}

// The result is empty if the token is neither in memory nor readable from the key store.
QString AccountData::accessToken()
{
    readSecrets();
    return gameServicesToken.token;
}

/// Uses the player id as the id of the secrets, as soon as it is known and the key store is available.
void AccountData::updateSecretsId()
{
    // The player id comes first, then the id already in use, then a new random one for an account
    // that has neither.
    QString id = profile.id;
    if (id.isEmpty())
        id = m_secrets.id();
    if (id.isEmpty())
        id = QUuid::createUuid().toString(QUuid::Id128);
    const bool areStored = !m_secrets.id().isEmpty();
    // Items already stored belong to the old id, so it changes only once all of them are in memory
    // and can be written under the new one. Until then the old id stays, and saveState records it
    // beside the differing player id.
    if (id != m_secrets.id() && (!areStored || (AccountSecrets::isStoreOpen() && readSecrets())))
        m_secrets.changeId(id);
}

Token AccountData::readTokenRecord(const QJsonObject& object, const QString& key)
{
    if (!object[key].isObject())
        return {};
    const QJsonObject record = object[key].toObject();

    Token token;
    token.issuedAt = readTimestamp(record["iat"]);
    token.expiresAt = readTimestamp(record["exp"]);
    token.extra = record["extra"].toObject().toVariantMap();
    if (type == AccountType::Offline) {
        token.token = "0"; // a constant, so that offline play needs no key store
        token.validity = Validity::Assumed;
    } else {
        setSecrets(token, m_secrets.resume(key, record));
    }
    return token;
}

void AccountData::writeTokenRecord(QJsonObject& object, const Token& token, const QString& key)
{
    QJsonObject secrets;
    Json::writeString(secrets, "token", token.token);
    Json::writeString(secrets, "refresh_token", token.refreshToken);

    const QVariantMap extra = withoutTokens(token.extra); // older versions stored the whole response, with its tokens
    // Offline accounts get an empty record in place of the secrets. It only marks that a token
    // exists, as readTokenRecord fills in the constant again.
    std::optional<QJsonObject> record;
    if (type == AccountType::MSA)
        record = m_secrets.write(key, secrets);
    else if (!secrets.isEmpty())
        record.emplace();
    // With neither a record nor extra data, the key is left out, and reading it gives a default
    // token. Times alone are not worth a record.
    if (!record && extra.isEmpty())
        return;

    QJsonObject written = record.value_or(QJsonObject());
    writeTimestamp(written, "iat", token.issuedAt);
    writeTimestamp(written, "exp", token.expiresAt);
    if (!extra.isEmpty())
        written["extra"] = QJsonObject::fromVariantMap(extra);
    object[key] = written;
}

// Everything but the internal id and the handle to the secrets returns to its default, including
// the account type and the tokens in memory.
void AccountData::reset()
{
    AccountData fresh;
    fresh.internalId = internalId;
    fresh.m_secrets = m_secrets;
    fresh.m_secrets.markAllRead();
    *this = fresh;
}

QString AccountData::profileName() const
{
    return profile.name.isEmpty() ? QCoreApplication::translate("AccountData", "No Minecraft profile") : profile.name;
}
