// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/Exception.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QMap>
#include <QStringList>
#include <QVariant>

/// Reads JSON and checks its types. Functions that start with "require" throw a `JsonException`, whose message begins
/// with `what`, the caller's name for the thing being read.
namespace Json {

class JsonException : public Exception
{
public:
    using Exception::Exception;
};

void write(const QJsonObject& object, const QString& path);
QByteArray toText(const QJsonObject& object);

/// These leave out empty values.
void writeString(QJsonObject& to, const QString& key, const QString& value);
void writeStringList(QJsonObject& to, const QString& key, const QStringList& values);

QJsonDocument requireDocument(const QByteArray& data, const QString& what = QStringLiteral("Document"));
QJsonDocument requireDocument(const QString& path, const QString& what = QStringLiteral("Document"));
QJsonObject requireObject(const QJsonDocument& document, const QString& what = QStringLiteral("Document"));
QJsonArray requireArray(const QJsonDocument& document, const QString& what = QStringLiteral("Document"));

/// Parses JSON that other bytes may follow; `garbage` gets those. Never throws.
QJsonDocument parseUntilGarbage(const QByteArray& data, QJsonParseError* error, QString* garbage = nullptr);

/// The value as a T: QString, bool, double, int, QJsonObject or QJsonArray. Nothing is converted.
/// In `what`, "__placeholder__" stands for the quoted `key`.
template <typename T>
T requireIsType(const QJsonValue& value, const QString& what = QStringLiteral("Value"), const QString& key = {});

template <>
QString requireIsType<QString>(const QJsonValue& value, const QString& what, const QString& key);
template <>
bool requireIsType<bool>(const QJsonValue& value, const QString& what, const QString& key);
template <>
double requireIsType<double>(const QJsonValue& value, const QString& what, const QString& key);
template <>
int requireIsType<int>(const QJsonValue& value, const QString& what, const QString& key);
template <>
QJsonObject requireIsType<QJsonObject>(const QJsonValue& value, const QString& what, const QString& key);
template <>
QJsonArray requireIsType<QJsonArray>(const QJsonValue& value, const QString& what, const QString& key);

QJsonValue requireMember(const QJsonObject& parent, const QString& key, const QString& what);

/// The member under `key` as a T. It must be there.
template <typename T>
T requireIsType(const QJsonObject& parent, const QString& key, const QString& what = QStringLiteral("__placeholder__"))
{
    return requireIsType<T>(requireMember(parent, key, what), what, key);
}

/// A member that is not an array counts as an empty list.
QList<QJsonObject> requireObjectList(const QJsonObject& parent, const QString& key,
                                     const QString& what = QStringLiteral("__placeholder__"));

/// Convert lists and maps to the compact JSON that settings store. Text of another type gives an empty result.
QStringList toStringList(const QString& text);
QString fromStringList(const QStringList& list);
QMap<QString, QVariant> toMap(const QString& text);
QString fromMap(const QMap<QString, QVariant>& map);

} // namespace Json
