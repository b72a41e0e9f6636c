// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modpacks/AtlPackVersion.h"

/// Finds out which libraries a pack lists, as its service has no single way to name them.
namespace ATLauncher {

/// The Maven coordinate: one made up of the digest for a library that nobody knows.
QString detectLibrary(const VersionLibrary& library);

/// Of LiteLoader, which stands among the libraries, but is a component. Empty for all others.
QString liteLoaderVersion(const VersionLibrary& library);

} // namespace ATLauncher
