// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QStringList>

/// What each of the `PackServices` lists.
struct ListedPack
{
    struct Version
    {
        QString number; ///< "2.0" above "1.0"
        QString game;

        /// The files of Fabric API and Lantern Library for it.
        QStringList mods() const;
    };

    /// The newest first.
    QList<Version> versions() const;
    QString slug() const;
    QString logo() const { return slug() + ".png"; }

    QString name;
    QString description;
    QStringList games; ///< of the versions
    bool hasLogo = true;
};

/// The most popular first.
QList<ListedPack> listedPacks();

/// For numbers to sort by: an order that is neither that of the list nor that of the names.
inline int shuffled(qsizetype place)
{
    return int(place * 5 % 12);
}
