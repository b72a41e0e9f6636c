// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/ModLoader.h"

#include <optional>

/// The game that mods have to fit. An instance that is one derives from this; mods of other instances have no issues.
class ModTarget
{
public:
    virtual ~ModTarget() = default;

    /// No value until that was read. Empty when the instance names no version.
    virtual std::optional<QString> gameVersion() const = 0;
    /// The best one first. Behind its own loaders stand those whose mods they can use too.
    virtual QList<ModPlatform::ModLoaderType> modLoaders() const = 0;
};
