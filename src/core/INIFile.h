// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QMap>
#include <QString>
#include <QVariant>

class QIODevice;

/// The keys and values of a settings file. "ConfigVersion" is the version of its format; older formats are migrated
/// when they are loaded.
class INIFile : public QMap<QString, QVariant>
{
public:
    /// Large, as players paste whole logs into the notes of an instance, and settings that are not loaded are lost.
    static constexpr qint64 maxFileSize = 64 * 1024 * 1024;

    /// Replaces the file atomically.
    bool saveFile(const QString& fileName);

    /// Merges the file's values into this map. Returns false if the file is missing or damaged.
    bool loadFile(const QString& fileName);
    bool loadFile(const QByteArray& content);

    QVariant get(const QString& key, const QVariant& defaultValue) const { return value(key, defaultValue); }
    void set(const QString& key, const QVariant& value) { insert(key, value); }

private:
    bool load(const QByteArray& content, const QString& fileName);
};

/// Parses the first format of settings files: "key=value" lines, "#" starts a comment.
bool parseOldFileFormat(QIODevice& device, QMap<QString, QVariant>& map);
QString unescape(const QString& text);
QString unquote(const QString& text);

/// Returns the value as text if older versions stored it as bytes, a list or a map.
QVariant migrateQByteArrayToBase64(const QString& key, const QVariant& value);
