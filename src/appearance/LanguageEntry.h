// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QLocale>
#include <QString>

class QJsonObject;

/// A language of the interface: what the translation index says of it, and which of its files is there.
struct LanguageEntry
{
    /// When both are there, the one that translators work on counts.
    enum class LocalFileKind : quint8 { None, Qm, Po };

    explicit LanguageEntry(const QString& key = {}) : key(key), locale(key) {}
    /// Throws when the index lacks what a download needs.
    LanguageEntry(const QString& key, const QJsonObject& index);

    bool sameAs(const LanguageEntry& other) const;
    /// In the language itself.
    QString displayName() const;
    /// In percent.
    float completeness() const { return total == 0 ? 100.f : float(translated) * 100.f / float(total); }

    QString key; ///< a locale name, as in the names of the files
    QLocale locale;
    QString fileName; ///< below the address of the translation service
    qint64 fileSize = 0;
    QString fileSha1;
    quint32 translated = 0;
    quint32 untranslated = 0;
    quint32 fuzzy = 0;
    quint32 total = 0;
    LocalFileKind localFileKind = LocalFileKind::None;
};
