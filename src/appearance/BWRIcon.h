// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QIcon>
#include <QString>

#include <array>

/// The source of an icon's picture. Higher values take precedence.
enum class IconType {
    BuiltIn, ///< the icon theme
    File,    ///< a file of the player
    NoImage,
};

struct IconImage
{
    bool isPresent() const { return !icon.isNull() || !themeName.isEmpty(); }

    QIcon icon;
    QString themeName; ///< looked up at each use, so that a new icon theme shows at once
    QString filePath;
};

/// An instance icon, which players choose by its key. Has at most one picture of each type, and shows the highest type.
struct BWRIcon
{
    IconType type() const { return currentType; }
    QString name() const { return displayName.isEmpty() ? key : displayName; }
    bool has(IconType type) const { return image(type).isPresent(); }
    bool isBuiltIn() const { return currentType == IconType::BuiltIn; }
    QIcon icon() const;
    QString getFilePath() const;

    void replace(IconType type, const QIcon& icon, const QString& filePath);
    void replace(IconType type, const QString& themeName);
    void remove(IconType type);

    const IconImage& image(IconType type) const { return images[size_t(type)]; }

    QString key = {};
    QString displayName = {};
    std::array<IconImage, size_t(IconType::NoImage)> images = {};
    IconType currentType = IconType::NoImage;

private:
    void fill(IconType type, const IconImage& image);
};
