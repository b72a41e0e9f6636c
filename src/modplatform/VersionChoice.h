// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/PlatformRecords.h"

#include <optional>

namespace ModPlatform {

/// The criteria for choosing a version of a project. Empty ones accept every version.
struct VersionCriteria
{
    QStringList games = {};            ///< names of the instance's game version; a version must support one of them
    QList<ModLoaderType> loaders = {}; ///< the instance's loaders, then others whose mods work with them
    QList<IndexedVersionType> types = {};
    std::optional<IndexedVersion> installed = {}; ///< the project's installed version, possibly incomplete
};

/// Chooses the version of a project that an instance gets: for a new file, an update, or a dependency.
///
/// Returns the newest version for the first loader that has any, but none older than an installed version that fits.
/// Versions for other loaders are only considered when the installed file is for none of the wanted ones. Returns the
/// installed version (`isSameVersion`) when there is nothing better, and nothing when no version fits. If a version has
/// a file for each size or colour, only the file of the installed variant is considered.
std::optional<IndexedVersion> chooseVersion(const QList<IndexedVersion>& versions, const VersionCriteria& criteria);

/// Whether the file names differ only in their version numbers. If not, these may be different variants.
bool isSameVariant(const QString& fileName, const QString& other);

/// Whether both have the same id or hash: a version can have several files, and some files are uploaded twice.
bool isSameVersion(const IndexedVersion& one, const IndexedVersion& other);

} // namespace ModPlatform
