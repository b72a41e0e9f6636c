// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

/// Durations as texts.
namespace Time {

/// For play times: "2h 5min", or "1d 2h 5min" unless the hours are to count on past a day.
QString prettifyDuration(qint64 seconds, bool withoutDays);

/// For remaining times, aligned so that a text that counts down moves little. Milliseconds show only when
/// there is nothing larger, or with a `precision` above 0.
QString humanReadableDuration(double seconds, int precision);

} // namespace Time
