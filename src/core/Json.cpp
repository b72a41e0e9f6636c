// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/Json.h"

#include "core/FileSystem.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace Json {

namespace {

/// Called only for errors, as documents have thousands of members.
QString memberName(QString what, const QString& key)
{
    // With the key "name", "__placeholder__" becomes "'name'". A description without the
    // placeholder is left as it is.
    return what.replace("__placeholder__", '\'' + key + '\'');
}

// Compares the exact type and converts nothing: null, a missing value or the string "5" in place
// of a number all throw. `reason` follows the name directly, so it starts with a space.
void requireJsonType(const QJsonValue& value, QJsonValue::Type type, const QString& what, const QString& key,
                     const char* reason)
{
    if (value.type() != type)
        throw JsonException(memberName(what, key) + reason);
}

} // namespace

void write(const QJsonObject& object, const QString& path)
{
    FS::write(path, QJsonDocument(object).toJson());
}

QByteArray toText(const QJsonObject& object)
{
    return QJsonDocument(object).toJson(QJsonDocument::Compact);
}

void writeString(QJsonObject& to, const QString& key, const QString& value)
{
    // An empty value is left out, but it does not remove or change a member that `to` already has.
    if (!value.isEmpty())
        to.insert(key, value);
}

void writeStringList(QJsonObject& to, const QString& key, const QStringList& values)
{
    if (!values.isEmpty())
        to.insert(key, QJsonArray::fromStringList(values));
}

QJsonDocument requireDocument(const QByteArray& data, const QString& what)
{
    // Checked before parsing, to give a clearer message than a syntax error.
    if (data.startsWith("qbjs"))
        throw JsonException(what + ": Invalid JSON. Binary JSON unsupported");
    QJsonParseError error;
    const QJsonDocument document = QJsonDocument::fromJson(data, &error);
    if (error.error != QJsonParseError::NoError)
        throw JsonException(what + ": Error parsing JSON: " + error.errorString());
    return document;
}

QJsonDocument requireDocument(const QString& path, const QString& what)
{
    // The type of the first argument selects the overload: a QString is a path, a QByteArray the
    // JSON text itself. Errors in reading the file come from `FS::read`, before any parsing.
    return requireDocument(FS::read(path), what);
}

QJsonObject requireObject(const QJsonDocument& document, const QString& what)
{
    if (!document.isObject())
        throw JsonException(what + " is not an object");
    return document.object();
}

QJsonArray requireArray(const QJsonDocument& document, const QString& what)
{
    if (!document.isArray())
        throw JsonException(what + " is not an array");
    return document.array();
}

// Parses a document that may be followed by other text. `error` must not be null, as it is read
// here; `garbage` may be, and is written only if there is such text.
QJsonDocument parseUntilGarbage(const QByteArray& data, QJsonParseError* error, QString* garbage)
{
    const QJsonDocument document = QJsonDocument::fromJson(data, error);
    if (error->error != QJsonParseError::GarbageAtEnd)
        return document;
    // The offset is where the extra text starts: for {"a":1}xyz it is 7, so `garbage` becomes
    // "xyz" and the first 7 bytes are parsed again. The clamp keeps both slices within the data.
    const auto offset = std::clamp<qsizetype>(error->offset, 0, data.size());
    if (garbage)
        *garbage = QString::fromUtf8(data.sliced(offset));
    // Overwrites `error`, so the caller sees the result for the document without the extra text.
    return QJsonDocument::fromJson(data.first(offset), error);
}

template <>
QString requireIsType<QString>(const QJsonValue& value, const QString& what, const QString& key)
{
    requireJsonType(value, QJsonValue::String, what, key, " is not a string");
    return value.toString();
}

template <>
bool requireIsType<bool>(const QJsonValue& value, const QString& what, const QString& key)
{
    requireJsonType(value, QJsonValue::Bool, what, key, " is not a bool");
    return value.toBool();
}

template <>
double requireIsType<double>(const QJsonValue& value, const QString& what, const QString& key)
{
    // JSON has one type for numbers, so whole numbers such as 3 pass too.
    requireJsonType(value, QJsonValue::Double, what, key, " is not a double");
    return value.toDouble();
}

template <>
int requireIsType<int>(const QJsonValue& value, const QString& what, const QString& key)
{
    const double number = requireIsType<double>(value, what, key);
    // Accepts 3.0, which has no remainder, and rejects 2.5.
    if (std::fmod(number, 1) != 0)
        throw JsonException(memberName(what, key) + " is not an integer");
    using Limits = std::numeric_limits<int>;
    // Converting a double outside the range of int is undefined behaviour, so it is limited first:
    // 3000000000 becomes 2147483647.
    return int(std::clamp<double>(number, Limits::min(), Limits::max()));
}

template <>
QJsonObject requireIsType<QJsonObject>(const QJsonValue& value, const QString& what, const QString& key)
{
    requireJsonType(value, QJsonValue::Object, what, key, " is not an object");
    return value.toObject();
}

template <>
QJsonArray requireIsType<QJsonArray>(const QJsonValue& value, const QString& what, const QString& key)
{
    requireJsonType(value, QJsonValue::Array, what, key, " is not an array");
    return value.toArray();
}

QJsonValue requireMember(const QJsonObject& parent, const QString& key, const QString& what)
{
    // A member that is present but null is returned; rejecting it is left to the type checks.
    const auto it = parent.find(key);
    if (it != parent.end())
        return *it;
    const QString name = memberName(what, key);
    // The closing quote of the name doubles as an apostrophe: "'id's parent does not contain
    // 'id'".
    throw JsonException(name + "s parent does not contain " + name);
}

QList<QJsonObject> requireObjectList(const QJsonObject& parent, const QString& key, const QString& what)
{
    QList<QJsonObject> objects;
    // Throws if the member is missing or an element is not an object. `toArray` gives an empty
    // array for a member of another type, and so an empty list.
    for (const QJsonValue& element : requireMember(parent, key, what).toArray())
        objects.append(requireIsType<QJsonObject>(element, "Document"));
    return objects;
}

QStringList toStringList(const QString& text)
{
    // Parse errors are not reported: invalid text or a document that is not an array gives an
    // empty list.
    const QJsonDocument document = QJsonDocument::fromJson(text.toUtf8());
    QStringList list;
    try {
        for (const QJsonValue& element : document.array())
            list.append(requireIsType<QString>(element, "Document"));
    } catch (const JsonException&) {
        // One wrong element discards the whole list, so ["a", 1] gives an empty list and not just
        // "a".
        return {};
    }
    return list;
}

QString fromStringList(const QStringList& list)
{
    // An empty list becomes "[]", which `toStringList` reads back as an empty list.
    return QString::fromUtf8(QJsonDocument(QJsonArray::fromStringList(list)).toJson(QJsonDocument::Compact));
}

QMap<QString, QVariant> toMap(const QString& text)
{
    // Invalid text and documents that are not objects give an empty map, which the caller cannot
    // tell from "{}".
    return QJsonDocument::fromJson(text.toUtf8()).object().toVariantMap();
}

QString fromMap(const QMap<QString, QVariant>& map)
{
    // The compact form contains no line breaks, so `INIFile` can store the result as a single text
    // value.
    return QString::fromUtf8(toText(QJsonObject::fromVariantMap(map)));
}

} // namespace Json
