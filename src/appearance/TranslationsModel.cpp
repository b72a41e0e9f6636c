// SPDX-License-Identifier: GPL-3.0-or-later
#include "appearance/TranslationsModel.h"

#include "appearance/POTranslator.h"
#include "core/AppServices.h"
#include "core/FileSystem.h"
#include "core/Json.h"
#include "core/SettingsObject.h"
#include "net/Download.h"
#include "net/HttpMetaCache.h"
#include "net/Sinks.h"

#include <QApplication>
#include <QLibraryInfo>
#include <QWidget>

#include <tuple>
#include <utility>

namespace {

// Lists the languages of the application, installs the texts of the selected one and keeps them up
// to date from a server. reloadLocalFiles builds the list from the index and the local files, and
// downloads the index if there is none. A received index leads to a reload, to a first choice of
// language if the player made none, and to a download of the selected language. A finished
// download reloads the list, installs the new texts if their language is still selected, and
// starts the queued download. Changes in the folder also cause a reload.
const QString builtInLanguage = "en_US";
const QString translationIndexName = "index_v2.json";
// The file of the language "de" is "bwr_de.qm". Downloading, listing and loading all build on this
// prefix, so they must agree on it.
const QString compiledPrefix = "bwr_";

using LanguageMap = QMap<QString, LanguageEntry>;

SettingsObject& launcherSettings()
{
    return *AppServices::instance()->settings();
}

/// Sorts the system's languages first, then by name.
bool languageLessThan(const LanguageEntry& a, const LanguageEntry& b)
{
    const QString systemLocale = QLocale::system().name();
    const auto rank = [&](const LanguageEntry& language) {
        const bool isPreferred = language.key == systemLocale || language.key == systemLocale.section('_', 0, 0);
        // False sorts before true, hence the negation. On a system with "de_AT", both "de_AT" and
        // "de" come first, then the others by name without regard to case. The key decides between
        // equal names, so that the order is always definite.
        return std::make_tuple(!isPreferred, language.displayName().toLower(), language.key);
    };
    return rank(a) < rank(b);
}

/// Throws on errors. The languages before the error stay in the map.
void readTranslationIndex(const QByteArray& data, LanguageMap& languages)
{
    const QJsonObject index = Json::requireObject(Json::requireDocument(data));
    const auto fileType = Json::requireIsType<QString>(index, "file_type");
    // An index of another type or of version 3 and above is only logged, not thrown, and leaves
    // the map as it was.
    if (fileType != "BWR-TRANSLATION-INDEX") {
        qCritical() << "Translations Download Failed: index file is of unknown file type" << fileType;
        return;
    }
    const int version = Json::requireIsType<int>(index, "version");
    if (version >= 3) {
        qCritical() << "Translations Download Failed: index file is of unknown format version" << version;
        return;
    }
    const auto members = Json::requireIsType<QJsonObject>(index, "languages");
    for (auto member = members.begin(); member != members.end(); ++member) {
        const QString key = member.key();
        if (!key.contains('/') && !key.contains('\\')) // the key becomes part of a file name
            languages.insert(key, LanguageEntry(key, Json::requireIsType<QJsonObject>(member.value())));
    }
}

// Turns the exceptions into log messages, so a caller sees a failure just by the languages that
// are missing from the map.
void addTranslationIndex(const QString& path, LanguageMap& languages)
{
    try {
        readTranslationIndex(FS::read(path), languages);
    } catch (const FS::FileSystemException&) {
        qCritical() << "Translations Download Failed: index file not readable";
    } catch (const Json::JsonException&) {
        qCritical() << "Translations Download Failed: index file could not be parsed as json";
    }
}

/// Finds local files. A translator's ".po" file also adds its language; a ".qm" file needs one in the index.
void addTranslationFiles(const QDir& folder, LanguageMap& languages)
{
    using Kind = LanguageEntry::LocalFileKind;
    for (const QFileInfo& file : folder.entryInfoList({compiledPrefix + "*.qm", "*.po"}, QDir::Files, QDir::Unsorted)) {
        // The complete suffix starts at the first dot: "de.po" gives "po", but "de.old.po" gives
        // "old.po" and is ignored.
        const QString suffix = file.completeSuffix();
        if (suffix == "po") {
            const QString key = file.baseName();
            auto language = languages.find(key);
            if (language == languages.end())
                language = languages.insert(key, LanguageEntry(key));
            language->localFileKind = Kind::Po;
        } else if (suffix == "qm") {
            // The name filter ensures that the prefix is there to cut off: "bwr_de" becomes "de".
            const auto language = languages.find(file.baseName().sliced(compiledPrefix.size()));
            // The files come in no fixed order. A ".po" file found earlier must not be replaced by
            // a ".qm" file, which relies on Po being the greatest value of the enumeration and
            // None the smallest.
            if (language != languages.end())
                language->localFileKind = std::max(language->localFileKind, Kind::Qm);
        }
    }
}

/// Installs the translator and moves it to `place`. Deleting a translator uninstalls it.
bool installTranslator(std::unique_ptr<QTranslator>& place, std::unique_ptr<QTranslator> translator,
                       const char* complaint)
{
    // Qt keeps the plain pointer, which stays valid when the owner changes below. On failure the
    // new translator is deleted and the place keeps what it had.
    if (!QCoreApplication::installTranslator(translator.get())) {
        qCritical() << complaint;
        return false;
    }
    place = std::move(translator);
    return true;
}

/// Always asks the server, which only sends files that have changed.
Net::Download::Ptr makeTranslationDownload(const QString& address, const QString& fileName)
{
    const MetaEntryPtr entry = AppServices::instance()->metacache()->resolveEntry("translations", fileName);
    // Marks the cached file as outdated, whatever its age, so that the server is asked.
    entry->stale = true;
    return Net::Download::makeCached(QUrl(address), entry);
}

NetJob::Ptr makeTranslationJob(const QString& name, const Net::Download::Ptr& download)
{
    auto job = makeShared<NetJob>(name, AppServices::instance()->network());
    job->addNetAction(download);
    job->setAskRetry(false);
    return job;
}

} // namespace

TranslationsModel::TranslationsModel(const QString& path, QObject* parent, const QString& address)
    : QAbstractListModel(parent), m_folder(path), m_address(address), m_languages{LanguageEntry(builtInLanguage)}
{
    // The setting is read before the list is loaded, because loading can already lead to
    // reselectLanguage, which needs the selected key. With an index on disk, the constructor only
    // lists the languages and installs no texts.
    const auto setting = launcherSettings().getSetting("Language");
    m_selectedKey = setting->get().toString();
    m_noLanguageChosen = m_selectedKey.isEmpty();
    // When the player chooses a language before the first index arrives, that one is kept.
    connect(setting.get(), &Setting::SettingChanged, this,
            [this](const Setting&, const QVariant& key) { m_noLanguageChosen = key.toString().isEmpty(); });

    // The folder must exist before it is watched, as canonicalPath is empty for a missing folder.
    FS::ensureFolderPathExists(path);
    reloadLocalFiles();
    connect(&m_watcher, &QFileSystemWatcher::directoryChanged, this, &TranslationsModel::translationDirChanged);
    m_watcher.addPath(m_folder.canonicalPath());
}

QVariant TranslationsModel::data(const QModelIndex& index, int role) const
{
    if (!index.isValid() || index.row() >= m_languages.size())
        return {};

    const LanguageEntry& language = m_languages[index.row()];
    switch (role) {
    case Qt::DisplayRole:
        if (index.column() == Language)
            return language.displayName();
        // One decimal place: 87.26 is shown as "87.3%".
        if (index.column() == Completeness)
            return QString("%1%").arg(language.completeness(), 3, 'f', 1);
        qWarning() << "TranslationModel::data not implemented when role is DisplayRole";
        return {};
    case Qt::ToolTipRole:
        return tr("%1:\n%2 translated\n%3 fuzzy\n%4 total")
            .arg(language.key, QString::number(language.translated), QString::number(language.fuzzy),
                 QString::number(language.total));
    case Qt::UserRole:
        // This is the key that selectLanguage takes.
        return language.key;
    default:
        return {};
    }
}

QVariant TranslationsModel::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (role == Qt::DisplayRole && section == Language)
        return tr("Language");
    if (role == Qt::DisplayRole && section == Completeness)
        return tr("Completeness");
    if (role == Qt::ToolTipRole && section == Language)
        return tr("The native language name.");
    if (role == Qt::ToolTipRole && section == Completeness)
        return tr("Completeness is the percentage of fully translated strings, not counting automatically guessed "
                  "ones.");
    return QAbstractListModel::headerData(section, orientation, role);
}

QList<LanguageEntry>::const_iterator TranslationsModel::findLanguage(const QString& key) const
{
    return std::find_if(m_languages.begin(), m_languages.end(),
                        [&key](const LanguageEntry& language) { return language.key == key; });
}

// Returns a copy, which stays usable when the list changes, unlike the iterator of findLanguage.
std::optional<LanguageEntry> TranslationsModel::findLanguageAsOptional(const QString& key) const
{
    const auto language = findLanguage(key);
    return language == m_languages.end() ? std::nullopt : std::optional(*language);
}

// The index is invalid while the selected language is not listed, for example before the first
// index arrives.
QModelIndex TranslationsModel::selectedIndex() const
{
    const auto language = findLanguage(m_selectedKey);
    return language == m_languages.end() ? QModelIndex() : index(int(language - m_languages.begin()));
}

void TranslationsModel::reloadLocalFiles()
{
    if (!m_folder.exists(translationIndexName)) {
        downloadIndex();
        return;
    }
    // The built-in language is put in first, so it stays listed even if the index cannot be read.
    LanguageMap languages{{builtInLanguage, LanguageEntry(builtInLanguage)}};
    addTranslationIndex(m_folder.filePath(translationIndexName), languages);
    // Must follow the index, because a ".qm" file is only matched to a language that is already in
    // the map.
    addTranslationFiles(m_folder, languages);
    replaceLanguages(languages);
}

/// Updates single rows instead of resetting the model, so that views keep their current row.
void TranslationsModel::replaceLanguages(QMap<QString, LanguageEntry> languages)
{
    // The first pass removes rows that are no longer wanted and updates the others. It takes each
    // language it finds out of the map, so that just the new ones remain for the second pass.
    // After a removal the row number stays, as the next language has moved up to it.
    for (int row = 0; row < m_languages.size();) {
        const auto language = languages.constFind(m_languages[row].key);
        if (language == languages.constEnd()) {
            beginRemoveRows({}, row, row);
            m_languages.removeAt(row);
            endRemoveRows();
            continue;
        }
        if (!m_languages[row].sameAs(*language)) {
            m_languages[row] = *language;
            emit dataChanged(index(row, Language), index(row, Completeness));
        }
        languages.erase(language);
        row++;
    }
    for (const LanguageEntry& language : std::as_const(languages)) {
        // The binary search needs a list sorted by languageLessThan, and inserting at the place
        // found keeps it so. If the list holds just "en_US" and the system uses "de_DE", a new
        // "de" gets row 0.
        const auto place = std::upper_bound(m_languages.cbegin(), m_languages.cend(), language, languageLessThan);
        const int row = int(place - m_languages.cbegin());
        beginInsertRows({}, row, row);
        m_languages.insert(row, language);
        endInsertRows();
    }
}

// Does not store the choice in the settings; that is up to the caller. An empty key applies the
// built-in language, but still counts as no choice, so the next index may select the system's
// language.
bool TranslationsModel::selectLanguage(const QString& key)
{
    m_noLanguageChosen = key.isEmpty();
    return applyLanguage(key);
}

// Returns whether there are any texts for the language, from Qt or from the application. The
// built-in language needs no translator and so gives true.
bool TranslationsModel::applyLanguage(const QString& key)
{
    std::optional<LanguageEntry> language = findLanguageAsOptional(key);
    if (!language) {
        qWarning() << "Selected invalid language" << key << ", defaulting to" << builtInLanguage;
        language = LanguageEntry(builtInLanguage);
    }

    // Holds the language that is really applied, which is the built-in one if the key is unknown.
    // applyLocale reads it, so it must be set before.
    m_selectedKey = language->key;
    // Both old translators go first; otherwise the texts of the previous language would stay when
    // the new one lacks a file.
    m_appTranslator.reset();
    m_qtTranslator.reset();
    applyLocale();
    bool hasTexts = m_selectedKey == builtInLanguage;
    if (!hasTexts) {
        hasTexts = installQtTexts(language->key);
        // Qt asks the translator installed last first, so the application's texts take precedence
        // over Qt's. The call stands before the "or", as it would be skipped if Qt's texts were
        // found.
        hasTexts = installAppTexts(*language) || hasTexts;
    }
    emit headerDataChanged(Qt::Horizontal, Language, Completeness); // views then resize their columns
    return hasTexts;
}

/// Applies the selected language with the current files. If it is not listed, an index or a file may still add it.
void TranslationsModel::reselectLanguage()
{
    // Without this check, applyLanguage would replace the selected key with the built-in language,
    // and the player's choice would be lost before its language is listed.
    if (findLanguage(m_selectedKey) != m_languages.end())
        applyLanguage(m_selectedKey);
}

void TranslationsModel::setUseSystemLocale(bool useSystemLocale)
{
    // Stored first, as applyLocale reads it from the settings.
    launcherSettings().set("UseSystemLocale", useSystemLocale);
    applyLocale();
}

void TranslationsModel::applyLocale() const
{
    const bool useSystemLocale = launcherSettings().get("UseSystemLocale").toBool();
    QLocale::setDefault(useSystemLocale ? QLocale::system() : QLocale(m_selectedKey));
    for (QWidget* window : QApplication::topLevelWidgets())
        window->unsetLocale(); // otherwise open windows keep the old formats of dates and numbers
}

bool TranslationsModel::installQtTexts(const QString& key)
{
    auto translator = std::make_unique<QTranslator>();
    // Qt shortens the name if there is no such file, so "qt_de_AT" can also find "qt_de".
    if (!translator->load("qt_" + key, QLibraryInfo::path(QLibraryInfo::TranslationsPath)))
        return false;
    qDebug() << "Loading Qt Language File for" << key << "...";
    return installTranslator(m_qtTranslator, std::move(translator), "Loading Qt Language File failed.");
}

bool TranslationsModel::installAppTexts(const LanguageEntry& language)
{
    std::unique_ptr<QTranslator> translator;
    switch (language.localFileKind) {
    case LanguageEntry::LocalFileKind::None:
        return false;
    case LanguageEntry::LocalFileKind::Qm: {
        // Not loaded by name: Qt would map the file into memory, and crash when a translator overwrites it.
        QFile file(m_folder.filePath(compiledPrefix + language.key + ".qm"));
        // The translator uses these bytes without copying them, so they must live as long as it
        // does. Replacing them here requires that the previous translator is already deleted, as
        // applyLanguage does. A file that cannot be opened gives empty data, which the translator
        // refuses to load.
        m_appTexts = file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
        translator = std::make_unique<QTranslator>();
        if (!translator->load(reinterpret_cast<const uchar*>(m_appTexts.constData()), int(m_appTexts.size()),
                              m_folder.path()))
            return false;
        qDebug() << "Loading Application Language File for" << language.key << "...";
        break;
    }
    case LanguageEntry::LocalFileKind::Po:
        qDebug() << "Loading Application Language File for" << language.key << "...";
        translator = std::make_unique<POTranslator>(FS::PathCombine(m_folder.path(), language.key + ".po"));
        // The constructor reports no error here, so a translator without texts is taken as a file
        // that failed to load.
        if (translator->isEmpty()) {
            qCritical() << "Loading Application Language File failed.";
            return false;
        }
        break;
    }
    return installTranslator(m_appTranslator, std::move(translator), "Installing Application Language File failed.");
}

void TranslationsModel::downloadIndex()
{
    // A running index job must not be replaced by a second one. While a translation is downloaded,
    // a request for the index is dropped, not queued.
    if (m_indexJob || m_translationJob)
        return;
    // Without a server the local files are all there is, so they are applied right away.
    if (m_address.isEmpty()) {
        reselectLanguage();
        return;
    }
    qDebug() << "Downloading Translations Index...";
    const auto download = makeTranslationDownload(m_address + translationIndexName, translationIndexName);
    download->setFileCheck([](const QString& path) {
        LanguageMap languages;
        addTranslationIndex(path, languages);
        // False if not a single language could be read, as with broken JSON, another file type or
        // an unsupported version. An index with an error further down still passes with the
        // languages before it.
        return !languages.isEmpty();
    });
    m_indexJob = makeTranslationJob("Translations Index", download);
    connect(m_indexJob.get(), &Task::succeeded, this, &TranslationsModel::indexReceived);
    connect(m_indexJob.get(), &Task::failed, this, &TranslationsModel::indexFailed);
    m_indexJob->start();
}

void TranslationsModel::indexReceived()
{
    qDebug() << "Got translations index!";
    // Cleared before the reload, because downloadIndex does nothing while a job is set.
    m_indexJob.reset();
    reloadLocalFiles();
    reselectLanguage(); // uses the local file until a newer one is downloaded

    if (m_noLanguageChosen) {
        const QString systemLocale = QLocale::system().name();
        const bool isListed = findLanguage(systemLocale) != m_languages.end();
        // With the system locale "de_AT", this selects "de_AT" if it is listed and otherwise "de".
        // If that is missing too, applyLanguage falls back to the built-in language.
        selectLanguage(isListed ? systemLocale : systemLocale.section('_', 0, 0));
        // Stores the key that was applied, which can differ from the one asked for. From then on,
        // later indexes do not choose again.
        launcherSettings().set("Language", m_selectedKey);
        m_noLanguageChosen = false;
    }
    if (m_selectedKey != builtInLanguage)
        updateLanguage(m_selectedKey);
}

void TranslationsModel::indexFailed(const QString& reason)
{
    qCritical() << "Translations Index Download Failed:" << reason;
    m_indexJob.reset();
    // Local files can still provide the texts. If no language was chosen yet, that is left to the
    // next index that arrives.
    reselectLanguage();
}

void TranslationsModel::updateLanguage(const QString& key)
{
    if (key == builtInLanguage)
        qWarning() << "Cannot update builtin language" << key;
    else if (findLanguage(key) == m_languages.end())
        qWarning() << "Cannot update invalid language" << key;
    else
        downloadTranslation(key);
}

void TranslationsModel::downloadTranslation(const QString& key)
{
    if (m_translationJob) {
        // There is room for one waiting key, and a later request replaces it: if "fr" and then
        // "it" are asked for while "de" is downloaded, "it" follows and "fr" is dropped.
        m_queuedKey = key;
        return;
    }
    if (m_address.isEmpty())
        return;
    const auto language = findLanguageAsOptional(key);
    if (!language || language->fileName.isEmpty()) { // the service has no file of a translator's own language
        qWarning() << "Will not download an unknown translation" << key;
        return;
    }
    // Remembered separately, as the player may select another language before the download ends.
    m_downloadingKey = key;
    // The file is saved under the name that addTranslationFiles and installAppTexts look for,
    // whatever it is called on the server.
    const auto download = makeTranslationDownload(m_address + language->fileName, compiledPrefix + key + ".qm");
    // The index gives the expected checksum, so an outdated index does not match a newer file.
    download->addValidator(new Net::ChecksumValidator(QCryptographicHash::Sha1, language->fileSha1));
    download->setProgress(download->getProgress(), language->fileSize);
    m_translationJob = makeTranslationJob("Translation for " + key, download);
    connect(m_translationJob.get(), &Task::succeeded, this, &TranslationsModel::dlGood);
    connect(m_translationJob.get(), &Task::failed, this, &TranslationsModel::dlFailed);
    m_translationJob->start();
}

void TranslationsModel::downloadNext()
{
    // Empties the queue before the download starts. The finished job must be reset before this is
    // called, or downloadTranslation would just queue the key again.
    if (const QString key = std::exchange(m_queuedKey, {}); !key.isEmpty())
        downloadTranslation(key);
}

void TranslationsModel::dlGood()
{
    qDebug() << "Got translation:" << m_downloadingKey;
    reloadLocalFiles(); // not every file system reports new files
    // Another language may have been selected meanwhile; its texts then stay installed, and the
    // new file just appears in the list.
    if (m_downloadingKey == m_selectedKey)
        reselectLanguage();
    // Reset after the reload: as long as the job is set, a reload that finds no index cannot start
    // a download of it.
    m_translationJob.reset();
    downloadNext();
}

void TranslationsModel::dlFailed(const QString& reason)
{
    qCritical() << "Translations Download Failed:" << reason;
    // The installed texts are left alone, and a queued language still gets its turn.
    m_translationJob.reset();
    downloadNext();
}

void TranslationsModel::translationDirChanged(const QString& path)
{
    qDebug() << "Dir changed:" << path;
    if (!m_folder.exists(translationIndexName)) // downloading the index would change the folder again
        return;
    // Before a language is chosen, the list is left to indexReceived, which reloads it and then
    // makes the choice.
    if (!m_noLanguageChosen)
        reloadLocalFiles();
    // Installs the texts again even if the list is the same, as the file of the selected language
    // may have been replaced.
    reselectLanguage();
}
