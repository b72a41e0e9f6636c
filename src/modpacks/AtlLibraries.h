// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modpacks/AtlPackVersion.h"

/// Identifies the libraries of a pack, which its service names in several ways.
namespace ATLauncher {

/// Returns the Maven coordinate. For an unknown library, it is made from the digest.
QString detectLibrary(const VersionLibrary& library);

/// Returns the version if the library is LiteLoader, which is installed as a component. Empty for all others.
QString liteLoaderVersion(const VersionLibrary& library);

} // namespace ATLauncher
