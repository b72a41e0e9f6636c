// SPDX-License-Identifier: GPL-3.0-or-later
#include "appearance/ThemeManager.h"

#include "appearance/CatPack.h"
#include "appearance/ITheme.h"
#include "core/AppServices.h"
#include "core/Exception.h"
#include "core/IniText.h"
#include "core/SettingsObject.h"

#include <QApplication>
#include <QIcon>
#include <QRegularExpression>
#include <QWidget>

// Collects icon themes and cat packs in two maps sorted by id, and applies the chosen icons and
// colours. The constructor and refresh fill the maps, first with what is built in and then from
// the folders; an id that is already present is refused, so the built-in entry stays. A folder
// counts as an icon theme when its index.theme has a name. setIconTheme accepts the ids in the
// map, and getCatPack falls back to the first pack. Both folder paths are relative, so the working
// directory must be right before the constructor runs.
bool IconTheme::load()
{
    const QString file = path + "/index.theme";
    const auto index = QFileInfo(file).isFile() ? readIniFile(file) : std::nullopt;
    const QVariant value = index ? index->value("Icon Theme/Name") : QVariant();
    name = value.toStringList().join(", "); // a name with a comma reads as a list
    return value.isValid();
}

ThemeManager::ThemeManager()
{
    // Icons that our themes lack come from the desktop's theme. Its variants for dark windows have white icons.
    const QRegularExpression variant("-dark(er|est)?\\b", QRegularExpression::CaseInsensitiveOption);
    // Turns "breeze-dark" into "breeze" and "Breeze-Darker" into "Breeze". The word boundary
    // leaves a name such as "x-darkness" alone.
    QIcon::setFallbackThemeName(QIcon::themeName().remove(variant));
    QIcon::setThemeSearchPaths(QIcon::themeSearchPaths() << m_iconThemesFolder.path());
    initializeIcons();
    initializeCatPacks();
}

ThemeManager::~ThemeManager()
{
    stopSettingNewWindowColorsOnMac();
}

void ThemeManager::applyAppearance(bool initial)
{
    // An unknown id in the settings leaves the current theme in place, so a later call keeps the
    // icons that were applied before.
    setIconTheme(AppServices::instance()->settings()->get("IconTheme").toString());
    if (!isValidIconTheme(QIcon::themeName()))
        setIconTheme("pe_colored"); // at the start there is no previous theme to keep

    BrightTheme theme;
    theme.apply(initial);
    m_logColors = theme.logColors();

    const QColor windowColor = QApplication::palette().color(QPalette::Window);
    setTitlebarColorOfAllWindowsOnMac(windowColor);
    qDebug() << "[Theme] Applied light theme with window color" << windowColor.name();
}

void ThemeManager::setIconTheme(const QString& id)
{
    if (!isValidIconTheme(id)) {
        qWarning() << "[Theme] Tried to set invalid icon theme:" << id;
        return;
    }
    QIcon::setThemeName(id);
    for (QWidget* widget : QApplication::allWidgets()) // Qt does not notify widgets of a new theme
        widget->update();
}

QList<const IconTheme*> ThemeManager::getValidIconThemes() const
{
    QList<const IconTheme*> themes;
    // Taking addresses works because std::map does not move its entries when others are added.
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
    // The maps must be empty first, as addIconTheme and addCatPack keep an existing entry and
    // would ignore its changed files.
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
        // Using the first entry needs a map that is not empty, which the built-in figures ensure.
        // The order is that of the ids: "nimsel" comes before "pumbrel", and a pack "cat" from the
        // folder would come before both.
        pack = m_catPacks.begin();
    } else {
        qDebug() << "[Theme] applying catpack" << wanted;
    }
    return pack->second->path();
}

void ThemeManager::initializeIcons()
{
    qDebug() << "[Theme] <> Initializing Icon Themes";
    // These must be added before the themes of the folder, because the first theme with an id
    // stays.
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

    // Creates the folder itself along with its parents, and also succeeds when it exists.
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
    // The names are translated when this runs, so after a change of language they stay as they are
    // until the next refresh.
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
    addCatPictures(m_catPacksFolder);
    for (const QFileInfo& folder : m_catPacksFolder.entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot, QDir::Unsorted)) {
        const QFileInfo manifest(folder.filePath() + "/catpack.json");
        if (!manifest.isFile()) {
            // Without a manifest, each picture in the folder becomes a pack of its own. Deeper
            // folders are not searched.
            addCatPictures(folder.filePath());
            continue;
        }
        qDebug() << "[Theme] Loading background manifest from:" << manifest.absoluteFilePath();
        try {
            addCatPack(std::make_unique<JsonCatPack>(manifest));
        } catch (const Exception& error) {
            // A manifest that cannot be loaded costs just its own pack; the loop goes on with the
            // next folder.
            qWarning() << "[Theme] Couldn't load catpack json:" << error.what();
        }
    }
}

void ThemeManager::addCatPictures(const QDir& folder)
{
    for (const QFileInfo& picture : folder.entryInfoList(pictureNameFilters(), QDir::Files, QDir::Unsorted)) {
        qDebug() << "[Theme] Loading CatPack from:" << picture.absoluteFilePath();
        // The base name ends at the first dot, so "cat.png" and "cat.summer.png" both give "cat".
        // The listing is unsorted, so it is open which of two such pictures is added first and
        // stays.
        addCatPack(std::make_unique<FileCatPack>(picture.baseName(), picture));
    }
}

void ThemeManager::addIconTheme(IconTheme theme)
{
    // Copied, as the warning needs the id after the theme was passed on.
    const QString id = theme.id;
    if (!m_iconThemes.try_emplace(id, std::move(theme)).second)
        qWarning() << "[Theme] IconTheme(" << id << ") not added to prevent id duplication";
}

void ThemeManager::addCatPack(std::unique_ptr<CatPack> pack)
{
    // Copied before the pack is moved. When the id is taken, try_emplace leaves the pack in the
    // parameter, which deletes it on return.
    const QString id = pack->id();
    if (!m_catPacks.try_emplace(id, std::move(pack)).second)
        qWarning() << "[Theme] CatPack(" << id << ") not added to prevent id duplication";
}
