// SPDX-License-Identifier: GPL-3.0-or-later
#include "modpacks/PackLoaders.h"

#include "meta/GradleSpecifier.h"
#include "meta/Version.h"
#include "meta/VersionList.h"

// Finds loader versions in the form of the metadata service, either from the version of a Forge
// library or by a search through a version list.
QString forgeVersionOf(const GradleSpecifier& library)
{
    const QString version = library.version();
    // Takes what is between the first two dashes, so "1.8.9-11.15.1.2318-1.8.9" gives
    // "11.15.1.2318".
    return version.contains('-') ? version.section('-', 1, 1) : version;
}

QString newestLoaderVersion(const Meta::VersionList& versions, const QString& gameVersion, bool isRecommended)
{
    for (const auto& version : versions.versions()) { // the newest first
        const Meta::Require* const game = Meta::findRequirement(version->requirements(), "net.minecraft");
        // A version that names no game version only fits when the caller accepts any.
        const bool fitsGame = gameVersion.isEmpty() || (game && game->equals == gameVersion);
        if (fitsGame && (version->isRecommended() || !isRecommended))
            return version->descriptor();
    }
    return {};
}
