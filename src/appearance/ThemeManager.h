// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "appearance/LogColors.h"

#include <QDir>
#include <QList>
#include <QString>

#include <map>
#include <memory>

class CatPack;

/// A folder of icons that Qt finds by its id.
struct IconTheme
{
    IconTheme(const QString& id, const QString& path) : id(id), path(path) {}

    /// Reads the name. False when the folder holds no icon theme.
    bool load();

    QString id;
    QString path;
    QString name;
};

/// Applies the appearance of the whole application, and knows the icon themes and cat packs to choose from:
/// those compiled in, and what players put into the folders "iconthemes" and "catpacks" of the data folder.
/// Nobody can take the id of a theme or pack that is compiled in.
class ThemeManager
{
public:
    ThemeManager();
    ~ThemeManager();
    ThemeManager(const ThemeManager&) = delete;

    void applyAppearance(bool initial);
    /// False, and the icons stay, when there is no such theme, or when it could show other files of this machine.
    bool setIconTheme(const QString& id);
    bool isValidIconTheme(const QString& id) const { return m_iconThemes.contains(id); }

    // Ordered by id, and valid until the next refresh.
    QList<const IconTheme*> getValidIconThemes() const;
    QList<const CatPack*> getValidCatPacks() const;
    /// Reads both folders again. What is applied stays.
    void refresh();

    /// Today's picture of a pack, by default of the one that the player chose.
    QString getCatPack(const QString& id = {}) const;

    QDir getIconThemesFolder() const { return m_iconThemesFolder; }
    QDir getCatPacksFolder() const { return m_catPacksFolder; }

    /// Empty until the appearance is applied.
    const LogColors& logColors() const { return m_logColors; }

private:
    bool isHarmless(const QString& iconTheme) const;
    void initializeIcons();
    void initializeCatPacks();
    void addIconTheme(IconTheme theme);
    void addCatPack(std::unique_ptr<CatPack> pack);
    void addPictures(const QDir& folder);

    // Only on macOS do title bars take their colour from the application.
    void setTitlebarColorOfAllWindowsOnMac(const QColor&) {}
    void stopSettingNewWindowColorsOnMac() {}

    std::map<QString, IconTheme> m_iconThemes;
    std::map<QString, std::unique_ptr<CatPack>> m_catPacks;
    QDir m_iconThemesFolder{"iconthemes"};
    QStringList m_iconSearchPaths; ///< without that folder
    QDir m_catPacksFolder{"catpacks"};
    LogColors m_logColors;
};
