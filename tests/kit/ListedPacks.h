// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QStringList>

/// A modpack that each service of `PackServices` lists.
struct ListedPack
{
    struct Version
    {
        QString number; ///< such as "2.0"
        QString game;

        /// The files of Fabric API and Lantern Library for this version of the game.
        QStringList mods() const;
    };

    /// The newest first.
    QList<Version> versions() const;
    QString slug() const;
    QString logo() const { return slug() + ".png"; }

    QString name;
    QString description;
    QStringList games; ///< one for each version of the pack
    bool hasLogo = true;
};

/// The most popular first.
QList<ListedPack> listedPacks();

/// Returns a sort key for the pack at an index. The packs are then neither in the order of the list nor sorted by name.
inline int shuffled(qsizetype place)
{
    return int(place * 5 % 12);
}
