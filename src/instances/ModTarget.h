// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

#include <optional>

/// The game that mods have to fit. An instance that is one derives from this; mods of other instances have no issues.
class ModTarget
{
public:
    virtual ~ModTarget() = default;

    /// No value until that was read. Empty when the instance names no version.
    virtual std::optional<QString> gameVersion() const = 0;
};
