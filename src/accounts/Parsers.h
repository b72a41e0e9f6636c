// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "accounts/AccountData.h"

#include <QJsonValue>

/// These read the responses of the sign-in services. For an invalid response, they log one warning and return false;
/// the output may then be partly filled.
namespace Parsers {

// Returning false leaves `out` unchanged, except for a date that cannot be parsed.
bool getDateTime(const QJsonValue& value, QDateTime& out);
bool getString(const QJsonValue& value, QString& out);
bool getNumber(const QJsonValue& value, qint64& out);

/// For both Xbox services. `name` is used in the log.
bool parseXTokenResponse(const QByteArray& data, Token& output, const QString& name);
/// The player's own profile, from the game services.
bool parseMinecraftProfile(const QByteArray& data, MinecraftProfile& output);
/// Anybody's profile, from the session service.
bool parseMinecraftProfileMojang(const QByteArray& data, MinecraftProfile& output);
bool parseMinecraftEntitlements(const QByteArray& data, MinecraftEntitlement& output);
/// The token of the game services.
bool parseMojangResponse(const QByteArray& data, Token& output);

/// Returns the address of a texture, with HTTPS in place of HTTP for the texture service.
QString secureTextureUrl(QString url);

/// Returns the response for the log: tokens and device codes are masked, and text that is no JSON is replaced by its
/// length.
QByteArray masked(const QByteArray& data);
/// Logs the masked response if the category "launcher.auth.credentials" is enabled.
void logReply(const QByteArray& data);

} // namespace Parsers
