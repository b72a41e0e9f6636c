// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/ModLoader.h"

#include <optional>

/// The game version and loaders that mods must support. Game instances implement this; mods of others are not checked.
class ModTarget
{
public:
    virtual ~ModTarget() = default;

    /// Returns nothing until the version was read, and an empty string when the instance has none.
    virtual std::optional<QString> gameVersion() const = 0;
    /// The loaders of the instance, the preferred one first, followed by those whose mods work with them.
    virtual QList<ModPlatform::ModLoaderType> modLoaders() const = 0;
};
