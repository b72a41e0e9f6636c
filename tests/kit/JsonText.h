// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QJsonDocument>
#include <QJsonObject>

/// JSON with single quotes, which reads better in a test.
inline QJsonDocument jsonDocument(QByteArray text)
{
    QJsonParseError error;
    const QJsonDocument document = QJsonDocument::fromJson(text.replace('\'', '"'), &error);
    if (error.error != QJsonParseError::NoError)
        qFatal("%s in %s", qPrintable(error.errorString()), text.constData());
    return document;
}

inline QJsonObject jsonObject(const QByteArray& text)
{
    return jsonDocument(text).object();
}

/// Returns the object with `members` added or replaced.
inline QJsonObject with(QJsonObject object, const QJsonObject& members)
{
    for (auto member = members.begin(); member != members.end(); ++member)
        object.insert(member.key(), *member);
    return object;
}
