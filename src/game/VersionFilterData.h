// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QDateTime>
#include <QMap>
#include <QStringList>

/// Data on old versions of the game that no version file has.
struct VersionFilterData
{
    VersionFilterData();

    /// The files that old versions of Forge need in the instance's lib folder, by the game's version.
    QMap<QString, QStringList> fmlLibraries;
    /// Games that were released before this date can have core mods.
    QDateTime legacyReleaseCutoff;
};

extern const VersionFilterData g_VersionFilterData;
