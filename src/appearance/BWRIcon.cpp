// SPDX-License-Identifier: GPL-3.0-or-later
#include "appearance/BWRIcon.h"

// Picks the picture to show from the slots that `replace` and `remove` change. `fill` moves
// `currentType` only to a higher source, and `remove` works it out again from what is left.
// `NoImage` has no slot in the array, so it must be ruled out before `image` is called.
QIcon BWRIcon::icon() const
{
    if (currentType == IconType::NoImage)
        return {};
    const IconImage& shown = image(currentType);
    return shown.icon.isNull() ? QIcon::fromTheme(shown.themeName) : shown.icon;
}

QString BWRIcon::getFilePath() const
{
    return currentType == IconType::NoImage ? QString() : image(currentType).filePath;
}

void BWRIcon::replace(IconType type, const QIcon& icon, const QString& filePath)
{
    fill(type, {icon, {}, filePath});
}

void BWRIcon::replace(IconType type, const QString& themeName)
{
    fill(type, {{}, themeName, {}});
}

void BWRIcon::fill(IconType type, const IconImage& image)
{
    // `NoImage` is the highest value of the enum, so the comparison alone would never let a new
    // icon get its first type.
    if (currentType == IconType::NoImage || type > currentType)
        currentType = type;
    images[size_t(type)] = image;
}

void BWRIcon::remove(IconType type)
{
    images[size_t(type)] = {};
    // The slot is already empty here, so `has` sees only the remaining pictures.
    currentType = has(IconType::File) ? IconType::File : has(IconType::BuiltIn) ? IconType::BuiltIn : IconType::NoImage;
}
