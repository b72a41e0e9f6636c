// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

// A disabled file has ".disabled" behind its name, so that the game ignores it. These functions take names and paths.

inline constexpr QLatin1String disabledEnding(".disabled");

inline bool isDisabledName(const QString& name)
{
    return name.endsWith(disabledEnding);
}

inline QString disabledName(const QString& name)
{
    return name + disabledEnding;
}

/// The name without the ending, which an enabled file does not have.
inline QString enabledName(const QString& name)
{
    return isDisabledName(name) ? name.chopped(disabledEnding.size()) : name;
}

/// The name that the file has after it was enabled or disabled.
inline QString switchedName(const QString& name)
{
    return isDisabledName(name) ? enabledName(name) : disabledName(name);
}
