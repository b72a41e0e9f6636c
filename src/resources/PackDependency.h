// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/PlatformRecords.h"

/// A project, and the version of it that goes into an instance.
struct PackDependency
{
    using Ptr = std::shared_ptr<PackDependency>;

    ModPlatform::Dependency dependency = {}; ///< what called for it; without a project when the player did
    ModPlatform::IndexedPack::Ptr pack;
    ModPlatform::IndexedVersion version;
};
