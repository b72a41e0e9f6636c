// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/ResourceAPI.h"

/// The player's filter for the projects of a mod platform. Empty fields accept everything.
struct SearchFilter
{
    QList<Version> gameVersions = {};
    QList<ModPlatform::IndexedVersionType> releaseTypes = {};
    ModPlatform::ModLoaderTypes loaders = {};
    ModPlatform::Side side = ModPlatform::Side::NoSide;
    bool hideInstalled = false;
    QStringList categoryIds = {};
    bool openSourceOnly = false;

    void applyTo(ResourceAPI::SearchArgs& search) const;
    /// Whether the version passes the filter.
    bool accepts(const ModPlatform::IndexedVersion& version) const;
    /// Whether one of the game versions passes the filter.
    bool matchesGameVersions(const QStringList& versions) const;
};

namespace ResourceDownload {

/// Returns false only when one is "client" and the other "server".
bool checkSide(ModPlatform::Side wanted, ModPlatform::Side offered);

} // namespace ResourceDownload
