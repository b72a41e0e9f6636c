// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QLocale>
#include <QString>

class QJsonObject;

/// A language of the interface: its entry in the translation index, and the kind of its local file.
struct LanguageEntry
{
    /// When both exist, the ".po" file is used, which translators edit.
    enum class LocalFileKind : quint8 { None, Qm, Po };

    explicit LanguageEntry(const QString& key = {}) : key(key), locale(key) {}
    /// Throws when the index lacks the name, checksum or size of the file.
    LanguageEntry(const QString& key, const QJsonObject& index);

    bool sameAs(const LanguageEntry& other) const;
    /// The name of the language in that language.
    QString displayName() const;
    /// In percent.
    float completeness() const { return total == 0 ? 100.f : float(translated) * 100.f / float(total); }

    QString key; ///< the locale name, which is also part of the file names
    QLocale locale;
    QString fileName; ///< relative to the URL of the translation service
    qint64 fileSize = 0;
    QString fileSha1;
    quint32 translated = 0;
    quint32 untranslated = 0;
    quint32 fuzzy = 0;
    quint32 total = 0;
    LocalFileKind localFileKind = LocalFileKind::None;
};
