// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QDateTime>
#include <QMap>
#include <QStringList>

/// What no version file says of old versions of the game.
struct VersionFilterData
{
    VersionFilterData();

    /// The files that an old Forge wants in the instance's lib folder, by the game's version.
    QMap<QString, QStringList> fmlLibraries;
    /// A game that was released earlier can have core mods.
    QDateTime legacyReleaseCutoff;
};

extern const VersionFilterData g_VersionFilterData;
