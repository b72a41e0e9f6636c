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
/// Building the model translates nothing yet. The language of the settings takes effect when the service was asked
/// for its index, whatever came of that, or when the folder changes.
class TranslationsModel : public QAbstractListModel
{
    Q_OBJECT

public:
    /// `address` is where the translation service keeps its files; without one nothing is downloaded.
    explicit TranslationsModel(const QString& path, QObject* parent = nullptr,
                               const QString& address = BuildConfig.translationFilesURL);

    int rowCount(const QModelIndex& = {}) const override { return int(m_languages.size()); }
    int columnCount(const QModelIndex& = {}) const override { return ColumnCount; }
    QVariant data(const QModelIndex& index, int role = Qt::DisplayRole) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role = Qt::DisplayRole) const override;

    QString selectedLanguage() const { return m_selectedKey; }
    /// Invalid when the selected language is not listed.
    QModelIndex selectedIndex() const;

    /// Translates the running program. False when there was no text to install; the language is selected all the same.
    /// After an empty key the next index that arrives selects the system's language.
    bool selectLanguage(const QString& key);
    void setUseSystemLocale(bool useSystemLocale);

    void reloadLocalFiles();
    void downloadIndex();
    /// Waits while another language is downloaded. Of several that wait, only the last one is.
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
    void mergeLanguages(QMap<QString, LanguageEntry> languages);

    bool translateTo(const QString& key);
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
    std::unique_ptr<QTranslator> m_appTranslator;

    NetJob::Ptr m_indexJob;
    NetJob::Ptr m_translationJob;
    QString m_downloadingKey;
    QString m_queuedKey;
};
