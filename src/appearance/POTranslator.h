// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QTranslator>

#include <memory>

struct POTranslatorPrivate;

/// Translates straight from a gettext ".po" file, so that translators can try their work without compiling it.
/// The file is read once. Plural forms are not supported.
class POTranslator : public QTranslator
{
    Q_OBJECT

public:
    explicit POTranslator(const QString& filePath, QObject* parent = nullptr);
    ~POTranslator() override;

    /// Also returns fuzzy translations. Ignores `n`.
    QString translate(const char* context, const char* sourceText, const char* disambiguation = nullptr,
                      int n = -1) const override;

    /// Whether the file could not be read. False for a valid file without translations.
    bool isEmpty() const override;

private:
    const std::unique_ptr<POTranslatorPrivate> d;
};
