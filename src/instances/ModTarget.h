// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/ModLoader.h"

#include <optional>

/// The game that mods have to fit. Instances of the game derive from this; mods of other instances have no issues.
class ModTarget
{
public:
    virtual ~ModTarget() = default;

    /// No value until the version was read. Empty when the instance names none.
    virtual std::optional<QString> gameVersion() const = 0;
    /// The best one first. Behind its own loaders stand those whose mods they can use too.
    virtual QList<ModPlatform::ModLoaderType> modLoaders() const = 0;
};
