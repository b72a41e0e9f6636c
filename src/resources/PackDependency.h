// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/PlatformRecords.h"

/// A project, and the version of it that is to be installed.
struct PackDependency
{
    using Ptr = std::shared_ptr<PackDependency>;

    ModPlatform::Dependency dependency = {}; ///< why it is needed; has no project id when the player has selected it
    ModPlatform::IndexedPack::Ptr pack;
    ModPlatform::IndexedVersion version;
};
