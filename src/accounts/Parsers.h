// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "accounts/AccountData.h"

#include <QJsonValue>

/// Read the answers of the sign-in services. False after one warning when an answer is not as it should be; the
/// record may then be half filled, so callers who mind read into a fresh one.
namespace Parsers {

// False leaves `out` alone, but for a date that cannot be read.
bool getDateTime(const QJsonValue& value, QDateTime& out);
bool getString(const QJsonValue& value, QString& out);
bool getNumber(const QJsonValue& value, qint64& out);

/// Of both Xbox services. `name` is for the log.
bool parseXTokenResponse(const QByteArray& data, Token& output, const QString& name);
/// The player's own profile, from the game services.
bool parseMinecraftProfile(const QByteArray& data, MinecraftProfile& output);
/// Anybody's profile, from the session service.
bool parseMinecraftProfileMojang(const QByteArray& data, MinecraftProfile& output);
bool parseMinecraftEntitlements(const QByteArray& data, MinecraftEntitlement& output);
/// The sign-in at the game services.
bool parseMojangResponse(const QByteArray& data, Token& output);

/// The address of a texture, with HTTPS where the texture service is named with HTTP.
QString secureTextureUrl(QString url);

/// The answer as a log may have it: tokens and device codes are masked, and of text that is no JSON only the length is
/// told.
QByteArray masked(const QByteArray& data);
/// Logs the masked answer, where the category "launcher.auth.credentials" is switched on.
void dumpReply(const QByteArray& data);

} // namespace Parsers
