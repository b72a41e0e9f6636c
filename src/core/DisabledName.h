// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

// The game ignores files whose names end with ".disabled". These functions take file names or paths.

inline constexpr QLatin1String disabledEnding(".disabled");

inline bool isDisabledName(const QString& name)
{
    return name.endsWith(disabledEnding);
}

inline QString disabledName(const QString& name)
{
    return name + disabledEnding;
}

/// Removes the ending, if there is one.
inline QString enabledName(const QString& name)
{
    return isDisabledName(name) ? name.chopped(disabledEnding.size()) : name;
}

/// Returns the name for enabling a disabled file, or for disabling an enabled one.
inline QString toggledName(const QString& name)
{
    return isDisabledName(name) ? enabledName(name) : disabledName(name);
}
