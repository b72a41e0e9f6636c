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

/// Turns an index into a number to sort by, for an order that is neither that of the list nor that of the names.
inline int shuffled(qsizetype place)
{
    return int(place * 5 % 12);
}
