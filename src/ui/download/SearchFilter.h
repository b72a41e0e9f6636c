// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/ResourceAPI.h"

/// What a player wants to see of what a mod platform offers. Whatever is empty lets everything pass.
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
    /// Whether the version of a project is wanted.
    bool accepts(const ModPlatform::IndexedVersion& version) const;
    /// Whether one of them is wanted.
    bool matchesGameVersions(const QStringList& versions) const;
};

namespace ResourceDownload {

/// False only for client alone against server alone.
bool checkSide(ModPlatform::Side wanted, ModPlatform::Side offered);

} // namespace ResourceDownload
