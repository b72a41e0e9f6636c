// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/Json.h"

/// Functions that read optional members of a document. They throw if a member has the wrong type.
namespace Meta {

template <typename T>
T optionalMember(const QJsonObject& object, const QString& key, const T& otherwise = {})
{
    const QJsonValue value = object[key];
    return value.isUndefined() ? otherwise : Json::requireIsType<T>(value);
}

template <typename T>
QList<T> optionalList(const QJsonObject& object, const QString& key)
{
    QList<T> list;
    for (const QJsonValue& element : optionalMember<QJsonArray>(object, key))
        list.append(Json::requireIsType<T>(element));
    return list;
}

} // namespace Meta
