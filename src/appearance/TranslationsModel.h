// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "appearance/LanguageEntry.h"
#include "core/BuildConfig.h"
#include "net/NetJob.h"

#include <QAbstractListModel>
#include <QDir>
#include <QFileSystemWatcher>
#include <QTranslator>

#include <optional>

/// The languages of the interface: the built-in English, those of the translation service's index, and those that
/// translators have put into the translations folder.
///
/// The constructor does not apply a language. The one in the settings is applied when the request for the index has
/// ended, even if it failed, or when the folder changes.
class TranslationsModel : public QAbstractListModel
{
    Q_OBJECT

public:
    /// `address` is the base URL of the translation service. Nothing is downloaded when it is empty.
    explicit TranslationsModel(const QString& path, QObject* parent = nullptr,
                               const QString& address = BuildConfig.translationFilesURL);

    int rowCount(const QModelIndex& = {}) const override { return int(m_languages.size()); }
    int columnCount(const QModelIndex& = {}) const override { return ColumnCount; }
    QVariant data(const QModelIndex& index, int role = Qt::DisplayRole) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role = Qt::DisplayRole) const override;

    QString selectedLanguage() const { return m_selectedKey; }
    /// Invalid when the selected language is not listed.
    QModelIndex selectedIndex() const;

    /// Applies a language at once. Returns false when there are no translations; the language is selected nevertheless.
    /// After an empty key, the next index selects the system's language.
    bool selectLanguage(const QString& key);
    void setUseSystemLocale(bool useSystemLocale);

    void reloadLocalFiles();
    void downloadIndex();
    /// Waits for a running download to end. Of several waiting languages, only the last one is downloaded.
    void downloadTranslation(const QString& key);
    void updateLanguage(const QString& key);

private slots:
    void indexReceived();
    void indexFailed(const QString& reason);
    void dlFailed(const QString& reason);
    void dlGood();
    void translationDirChanged(const QString& path);

private:
    enum Column { Language, Completeness, ColumnCount };

    QList<LanguageEntry>::const_iterator findLanguage(const QString& key) const;
    std::optional<LanguageEntry> findLanguageAsOptional(const QString& key) const;
    void replaceLanguages(QMap<QString, LanguageEntry> languages);

    bool applyLanguage(const QString& key);
    void applyLocale() const;
    bool installQtTexts(const QString& key);
    bool installAppTexts(const LanguageEntry& language);
    void reselectLanguage();
    void downloadNext();

    const QDir m_folder;
    const QString m_address;
    QFileSystemWatcher m_watcher{this};
    QList<LanguageEntry> m_languages;

    QString m_selectedKey;
    bool m_noLanguageChosen = false;
    std::unique_ptr<QTranslator> m_qtTranslator;
    QByteArray m_appTexts; ///< used by `m_appTranslator`
    std::unique_ptr<QTranslator> m_appTranslator;

    NetJob::Ptr m_indexJob;
    NetJob::Ptr m_translationJob;
    QString m_downloadingKey;
    QString m_queuedKey;
};
