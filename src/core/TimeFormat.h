// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

/// Formats durations.
namespace Time {

/// For play times: "2h 5min", or "1d 2h 5min", which becomes "26h 5min" with `withoutDays`.
QString prettifyDuration(qint64 seconds, bool withoutDays);

/// For remaining times, padded so that the text of a countdown moves little. Includes milliseconds only if there is no
/// larger unit, or if `precision` is above 0.
QString humanReadableDuration(double seconds, int precision);

} // namespace Time
