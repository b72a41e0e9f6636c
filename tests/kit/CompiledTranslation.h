// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QDataStream>
#include <QMap>

/// Returns the content of a compiled translation file (.qm) that translates each text in every context.
inline QByteArray compiledTranslation(const QMap<QByteArray, QString>& texts)
{
    const auto hash = [](const QByteArray& text) {
        quint32 value = 0;
        for (const char letter : text) {
            value = (value << 4) + quint8(letter);
            value = (value ^ (value >> 28 << 4)) & 0x0fffffff;
        }
        return std::max(value, quint32(1));
    };
    QByteArray messages;
    QMultiMap<quint32, quint32> places; // ordered by hash
    for (auto text = texts.begin(); text != texts.end(); ++text) {
        places.insert(hash(text.key()), quint32(messages.size()));
        QDataStream(&messages, QIODevice::Append) << quint8(3) << text.value() << quint8(6) << text.key() << quint8(1);
    }
    QByteArray index;
    for (auto place = places.begin(); place != places.end(); ++place)
        QDataStream(&index, QIODevice::Append) << place.key() << place.value();

    QByteArray file = QByteArray::fromHex("3cb86418caef9c95cd211cbf60a1bddd");
    QDataStream(&file, QIODevice::Append) << quint8(0x42) << index << quint8(0x69) << messages;
    return file;
}
