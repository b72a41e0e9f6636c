// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/SearchFilter.h"

#include <algorithm>

// Serves the filter in two ways: applyTo copies five fields into a search request, and accepts
// checks a single version, including its release type, which applyTo does not pass on.
void SearchFilter::applyTo(ResourceAPI::SearchArgs& search) const
{
    search.loaders = loaders;
    search.versions = gameVersions;
    search.side = side;
    search.categoryIds = categoryIds;
    search.openSource = openSourceOnly;
}

/// A version without loaders fits every loader.
bool SearchFilter::accepts(const ModPlatform::IndexedVersion& version) const
{
    // One shared loader flag is enough.
    return (!loaders || !version.loaders || (version.loaders & loaders)) &&
           ResourceDownload::checkSide(side, version.side) &&
           (releaseTypes.isEmpty() || releaseTypes.contains(version.versionType)) &&
           matchesGameVersions(version.gameVersions);
}

bool SearchFilter::matchesGameVersions(const QStringList& versions) const
{
    // The strings must be equal: a filter for 1.20 does not accept a version that lists just
    // 1.20.1.
    return gameVersions.isEmpty() || std::ranges::any_of(gameVersions, [&versions](const Version& version) {
               return versions.contains(version.toString());
           });
}

bool ResourceDownload::checkSide(ModPlatform::Side wanted, ModPlatform::Side offered)
{
    using enum ModPlatform::Side;
    return !(wanted == Client && offered == Server) && !(wanted == Server && offered == Client);
}
