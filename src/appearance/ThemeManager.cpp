// SPDX-License-Identifier: GPL-3.0-or-later
#include "appearance/ThemeManager.h"

#include "appearance/CatPack.h"
#include "appearance/ITheme.h"
#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "core/Exception.h"
#include "core/ForeignPicture.h"
#include "core/IniText.h"
#include "core/SettingsObject.h"

#include <QApplication>
#include <QCryptographicHash>
#include <QIcon>
#include <QWidget>
#include <QtConcurrentFilter>
#include <QtConcurrentMap>

#include <algorithm>

namespace {

const QString indexName = "/index.theme";
const QStringList iconFiles = {"*.png", "*.svg", "*.svgz", "*.xpm"};

/// Returns nothing when the file has values that are not strings. Qt reads it with QSettings, which deserialises them,
/// and small ones can exhaust the memory or the stack.
std::optional<QMap<QString, QVariant>> readThemeIndex(const QString& path)
{
    bool isPlain = true;
    const auto index = QFileInfo(path).isFile() ? readIniFile(path, &isPlain) : std::nullopt;
    if (index && isPlain)
        return index;
    qWarning() << "[Theme] Left out, as it holds more than texts:" << path;
    return {};
}

/// Returns another text after any change of the icons, and in another version of the launcher, which may check more.
QString stateOfIcons(const QStringList& folders)
{
    const auto stateOf = [](const QString& folder) {
        QCryptographicHash state(QCryptographicHash::Sha256);
        for (const QFileInfo& file :
             QFileInfoList{QFileInfo(folder)} + QDir(folder).entryInfoList(iconFiles, QDir::Files | QDir::System)) {
            // Not the modification time, which an archive can set.
            const qint64 changed = file.metadataChangeTime().toMSecsSinceEpoch();
            const QStringList values{file.filePath(), QString::number(file.size()), QString::number(changed)};
            state.addData(values.join('/').toUtf8() + '/');
        }
        return state.result();
    };
    const auto states = QtConcurrent::blockingMapped<QByteArrayList>(folders, stateOf);
    const QByteArray all = BuildConfig.versionString().toUtf8() + states.join();
    return QCryptographicHash::hash(all, QCryptographicHash::Sha256).toHex();
}

/// Checks the icons in parallel: large themes have a hundred thousand, and the start of the launcher waits.
bool holdsHarmlessIcons(const QString& folder)
{
    QStringList icons = QDir(folder).entryList(iconFiles, QDir::Files | QDir::System);
    QtConcurrent::blockingFilter(
        icons, [&folder](const QString& icon) { return !ForeignPicture::isHarmless(folder + '/' + icon); });
    if (!icons.isEmpty())
        qWarning() << "[Theme] These icons may show other files, or are too large:" << icons << "in" << folder;
    return icons.isEmpty();
}

} // namespace

bool IconTheme::load()
{
    const QString file = path + indexName;
    const auto index = QFile::exists(file) ? readThemeIndex(file) : std::nullopt;
    const QVariant value = index ? index->value("Icon Theme/Name") : QVariant();
    name = value.toStringList().join(", "); // a name with a comma reads as a list
    return value.isValid();
}

ThemeManager::ThemeManager()
{
    // Icons that our themes lack come from the desktop's theme. Its variants for dark windows have white icons.
    const QRegularExpression variant("-dark(er|est)?\\b", QRegularExpression::CaseInsensitiveOption);
    QIcon::setFallbackThemeName(QIcon::themeName().remove(variant));
    m_iconSearchPaths = QIcon::themeSearchPaths();
    m_iconSearchPaths.removeAll(m_iconThemesFolder.path());
    initializeIcons();
    initializeCatPacks();
}

ThemeManager::~ThemeManager()
{
    stopSettingNewWindowColorsOnMac();
}

void ThemeManager::applyAppearance(bool initial)
{
    const QString chosen = AppServices::instance()->settings()->get("IconTheme").toString();
    if (!setIconTheme(chosen) && !isValidIconTheme(QIcon::themeName()))
        setIconTheme("pe_colored"); // at the start there is no previous theme to keep

    BrightTheme theme;
    theme.apply(initial);
    m_logColors = theme.logColors();

    const QColor windowColor = QApplication::palette().color(QPalette::Window);
    setTitlebarColorOfAllWindowsOnMac(windowColor);
    qDebug() << "[Theme] Applied light theme with window color" << windowColor.name();
}

bool ThemeManager::setIconTheme(const QString& id)
{
    const auto theme = m_iconThemes.find(id);
    if (theme == m_iconThemes.end()) {
        qWarning() << "[Theme] Tried to set invalid icon theme:" << id;
        return false;
    }
    QStringList searchPaths = m_iconSearchPaths;
    if (!theme->second.path.startsWith(":/")) {
        if (!isHarmless(id))
            return false;
        searchPaths.append(m_iconThemesFolder.path());
    }
    QIcon::setThemeSearchPaths(searchPaths);
    QIcon::setThemeName(id);
    for (QWidget* widget : QApplication::allWidgets()) // Qt does not notify widgets of a new theme
        widget->update();
    return true;
}

/// Checks all icons that Qt would load from the players' folder, for this theme and those that it falls back to. Qt
/// itself loads them without any check. Icons that are unchanged since the last check are not read again.
bool ThemeManager::isHarmless(const QString& iconTheme) const
{
    const QString folder = m_iconThemesFolder.path() + '/';
    QStringList themes = {iconTheme, "hicolor", QIcon::fallbackThemeName()};
    QStringList iconFolders; // canonical, as many folders are links for high-DPI screens
    for (qsizetype i = 0; i < themes.size(); ++i) {
        const QString theme = themes[i];
        if (theme.contains('/')) {
            qWarning() << "[Theme] An icon theme leads out of its folder:" << theme;
            return false;
        }
        // Qt uses the first index that it finds, and searches all paths for the folders in it.
        const auto path =
            std::find_if(m_iconSearchPaths.begin(), m_iconSearchPaths.end(),
                         [&theme](const QString& path) { return QFile::exists(path + '/' + theme + indexName); });
        const bool isForeign = path == m_iconSearchPaths.end();
        const QString file = (isForeign ? folder : *path + '/') + theme + indexName;
        const auto index = QFile::exists(file) ? readThemeIndex(file) : QMap<QString, QVariant>();
        if (!index)
            return false;

        for (const QString& key : index->keys()) {
            const QString size = "/Size";
            if (key.endsWith(size))
                iconFolders.append(QFileInfo(folder + theme + '/' + key.chopped(size.size())).canonicalFilePath());
        }
        for (const QString& parent : index->value("Icon Theme/Inherits").toStringList()) {
            if (!themes.contains(parent))
                themes.append(parent);
        }
        QFile::remove(folder + theme + "/icon-theme.cache"); // an optional cache, which can put Qt into an endless loop
    }
    iconFolders.removeAll({}); // the empty path of missing folders
    iconFolders.removeDuplicates();

    SettingsObject* const settings = AppServices::instance()->settings();
    const QString state = stateOfIcons(iconFolders);
    if (settings->get("CheckedIcons") == state)
        return true;
    qDebug() << "[Theme] Checking the icons of" << iconTheme;
    if (!std::all_of(iconFolders.cbegin(), iconFolders.cend(), holdsHarmlessIcons))
        return false;
    settings->set("CheckedIcons", state);
    return true;
}

QList<const IconTheme*> ThemeManager::getValidIconThemes() const
{
    QList<const IconTheme*> themes;
    for (const auto& [id, theme] : m_iconThemes)
        themes.append(&theme);
    return themes;
}

QList<const CatPack*> ThemeManager::getValidCatPacks() const
{
    QList<const CatPack*> packs;
    for (const auto& [id, pack] : m_catPacks)
        packs.append(pack.get());
    return packs;
}

void ThemeManager::refresh()
{
    m_iconThemes.clear();
    m_catPacks.clear();
    initializeIcons();
    initializeCatPacks();
}

QString ThemeManager::getCatPack(const QString& id) const
{
    const QString wanted = id.isEmpty() ? AppServices::instance()->settings()->get("BackgroundCat").toString() : id;
    auto pack = m_catPacks.find(wanted);
    if (pack == m_catPacks.end()) {
        qWarning() << "[Theme] Tried to get invalid catPack:" << id;
        pack = m_catPacks.begin();
    } else {
        qDebug() << "[Theme] applying catpack" << wanted;
    }
    return pack->second->path();
}

void ThemeManager::initializeIcons()
{
    qDebug() << "[Theme] <> Initializing Icon Themes";
    for (const char* id : {"pe_colored", "pe_light", "pe_dark", "pe_blue", "breeze_light", "breeze_dark", "OSX", "iOS",
                           "flat", "flat_white", "bellweir"}) {
        IconTheme theme(id, QString(":/icons/") + id);
        if (theme.load()) {
            qDebug() << "[Theme] Loaded Built-In Icon Theme" << theme.id;
            addIconTheme(std::move(theme));
        } else {
            qWarning() << "[Theme] Couldn't load built-in icon theme" << theme.id;
        }
    }

    if (!m_iconThemesFolder.mkpath("."))
        qWarning() << "[Theme] Couldn't create icon theme folder";
    qDebug() << "[Theme] Icon Theme Folder Path:" << m_iconThemesFolder.absolutePath();
    for (const QFileInfo& folder :
         m_iconThemesFolder.entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot, QDir::Unsorted)) {
        IconTheme theme(folder.fileName(), folder.filePath());
        if (theme.load()) {
            qDebug() << "[Theme] Loaded Custom Icon Theme from" << theme.path;
            addIconTheme(std::move(theme));
        }
    }
    qDebug() << "[Theme] <> Icon themes initialized.";
}

void ThemeManager::initializeCatPacks()
{
    const std::pair<const char*, QString> figures[] = {
        {"pumbrel", QObject::tr("Background Cat (from Bellweir)")},
        {"nimsel", QObject::tr("Nimsel ID 11 (by the Tarnwick team)")},
        {"nimsel-flat", QObject::tr("Nimsel ID 11 (flat edition, by the Tarnwick team)")},
        {"wuffet", QObject::tr("Wuffet (by the Tarnwick team)")},
    };
    for (const auto& [id, name] : figures)
        addCatPack(std::make_unique<BasicCatPack>(id, name));

    if (!m_catPacksFolder.mkpath("."))
        qWarning() << "[Theme] Couldn't create catpacks folder";
    qDebug() << "[Theme] CatPacks Folder Path:" << m_catPacksFolder.absolutePath();
    addPictures(m_catPacksFolder);
    for (const QFileInfo& folder : m_catPacksFolder.entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot, QDir::Unsorted)) {
        const QFileInfo manifest(folder.filePath() + "/catpack.json");
        if (!manifest.isFile()) {
            addPictures(folder.filePath());
            continue;
        }
        qDebug() << "[Theme] Loading background manifest from:" << manifest.absoluteFilePath();
        try {
            addCatPack(std::make_unique<JsonCatPack>(manifest));
        } catch (const Exception& error) {
            qWarning() << "[Theme] Couldn't load catpack json:" << error.what();
        }
    }
}

void ThemeManager::addPictures(const QDir& folder)
{
    for (const QFileInfo& picture : folder.entryInfoList(pictureNameFilters(), QDir::Files, QDir::Unsorted)) {
        qDebug() << "[Theme] Loading CatPack from:" << picture.absoluteFilePath();
        addCatPack(std::make_unique<FileCatPack>(picture.baseName(), picture));
    }
}

void ThemeManager::addIconTheme(IconTheme theme)
{
    const QString id = theme.id;
    if (!m_iconThemes.try_emplace(id, std::move(theme)).second)
        qWarning() << "[Theme] IconTheme(" << id << ") not added to prevent id duplication";
}

void ThemeManager::addCatPack(std::unique_ptr<CatPack> pack)
{
    const QString id = pack->id();
    if (!m_catPacks.try_emplace(id, std::move(pack)).second)
        qWarning() << "[Theme] CatPack(" << id << ") not added to prevent id duplication";
}
