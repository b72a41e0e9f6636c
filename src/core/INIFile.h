// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QMap>
#include <QString>
#include <QVariant>

class QIODevice;

/// What a settings file holds, key by key. Files of earlier versions are brought to the current form while they
/// are read; "ConfigVersion" tells which form a file has.
class INIFile : public QMap<QString, QVariant>
{
public:
    /// Replaces the file whole or leaves it as it was.
    bool saveFile(const QString& fileName);

    /// These merge: keys that the file lacks stay. False when there is no file or it is damaged.
    bool loadFile(const QString& fileName);
    bool loadFile(const QByteArray& content);

    QVariant get(const QString& key, const QVariant& defaultValue) const { return value(key, defaultValue); }
    void set(const QString& key, const QVariant& value) { insert(key, value); }

private:
    bool load(const QByteArray& content, const QString& fileName);
};

/// The first form of settings files: "key=value" lines, "#" starts a comment.
bool parseOldFileFormat(QIODevice& device, QMap<QString, QVariant>& map);
QString unescape(const QString& text);
QString unquote(const QString& text);

/// Values that were stored as bytes, lists or maps became text.
QVariant migrateQByteArrayToBase64(const QString& key, const QVariant& value);
