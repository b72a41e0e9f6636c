// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/PlatformRecords.h"

#include <optional>

namespace ModPlatform {

/// What a version of a project is wanted for. What is left empty lets every version pass.
struct VersionWish
{
    QStringList games = {};            ///< names of the instance's game; a version has to name one of them
    QList<ModLoaderType> loaders = {}; ///< the instance's own, then those whose mods it can use too
    QList<IndexedVersionType> types = {};
    std::optional<IndexedVersion> installed = {}; ///< as far as it is known; of the same project
};

/// Chooses the version of a project that an instance gets: for a new file, for an update, and for what mods need.
///
/// The newest one for the first of the loaders that has any. It is never older than what is installed, as long as that
/// fits; other loaders count only where the installed file is for none of the wanted ones. The installed version itself
/// when there is nothing better (`isSameVersion`). Nothing when no version fits.
std::optional<IndexedVersion> chooseVersion(const QList<IndexedVersion>& versions, const VersionWish& wish);

/// Whether they are one version. A version can have several files, and some files are uploaded twice.
bool isSameVersion(const IndexedVersion& one, const IndexedVersion& other);

} // namespace ModPlatform
