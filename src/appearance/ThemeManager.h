// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "appearance/LogColors.h"

#include <QDir>
#include <QList>
#include <QString>

#include <map>
#include <memory>

class CatPack;

/// A folder with an icon theme. Its name is the id by which Qt finds the theme.
struct IconTheme
{
    IconTheme(const QString& id, const QString& path) : id(id), path(path) {}

    /// Reads the name. Returns false when the folder has no icon theme.
    bool load();

    QString id;
    QString path;
    QString name;
};

/// Applies the appearance of the whole application, and lists the icon themes and cat packs: those built in, and those
/// in the folders "iconthemes" and "catpacks" of the data folder. Players cannot replace built-in ones.
class ThemeManager
{
public:
    ThemeManager();
    ~ThemeManager();
    ThemeManager(const ThemeManager&) = delete;

    void applyAppearance(bool initial);
    /// Keeps the icons when the theme is unknown.
    void setIconTheme(const QString& id);
    bool isValidIconTheme(const QString& id) const { return m_iconThemes.contains(id); }

    // Sorted by id. The pointers are valid until the next `refresh`.
    QList<const IconTheme*> getValidIconThemes() const;
    QList<const CatPack*> getValidCatPacks() const;
    /// Reads both folders again. The applied theme stays.
    void refresh();

    /// The path of today's picture in a cat pack, by default the one that the player chose.
    QString getCatPack(const QString& id = {}) const;

    QDir getIconThemesFolder() const { return m_iconThemesFolder; }
    QDir getCatPacksFolder() const { return m_catPacksFolder; }

    /// Empty until the appearance is applied.
    const LogColors& logColors() const { return m_logColors; }

private:
    void initializeIcons();
    void initializeCatPacks();
    void addIconTheme(IconTheme theme);
    void addCatPack(std::unique_ptr<CatPack> pack);
    void addCatPictures(const QDir& folder);

    // Do nothing, as title bars only take their colour from the application on macOS.
    void setTitlebarColorOfAllWindowsOnMac(const QColor&) {}
    void stopSettingNewWindowColorsOnMac() {}

    std::map<QString, IconTheme> m_iconThemes;
    std::map<QString, std::unique_ptr<CatPack>> m_catPacks;
    QDir m_iconThemesFolder{"iconthemes"};
    QDir m_catPacksFolder{"catpacks"};
    LogColors m_logColors;
};
