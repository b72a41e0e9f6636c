// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/TimeFormat.h"

#include <QObject>
#include <QTextStream>

#include <cmath>
#include <limits>

namespace {

// Turns seconds into text in two styles. `prettifyDuration` shows neighbouring units from the
// largest that is not zero, while `humanReadableDuration` leaves out empty days, hours and minutes
// and can show milliseconds.
constexpr int secondsPerMinute = 60;
constexpr int secondsPerHour = 60 * secondsPerMinute;
constexpr int secondsPerDay = 24 * secondsPerHour;

} // namespace

QString Time::prettifyDuration(qint64 seconds, bool withoutDays)
{
    // 90061 seconds give "1d 1h 1min", or "25h 1min" without days. Seconds are only shown below
    // one hour.
    const qint64 days = withoutDays ? 0 : seconds / secondsPerDay;
    const qint64 hours = withoutDays ? seconds / secondsPerHour : seconds / secondsPerHour % 24;
    const qint64 minutes = seconds / secondsPerMinute % 60;

    if (days != 0)
        return QObject::tr("%1d %2h %3min").arg(days).arg(hours).arg(minutes);
    if (hours != 0)
        return QObject::tr("%1h %2min").arg(hours).arg(minutes);
    return QObject::tr("%1min %2s").arg(minutes).arg(seconds % 60);
}

QString Time::humanReadableDuration(double seconds, int precision)
{
    // The remaining time of a stalled download is infinite.
    const double magnitude = std::abs(seconds);
    // The negated comparison also catches NaN, and it ensures that the days fit into an `int`.
    if (!(magnitude / secondsPerDay < std::numeric_limits<int>::max()))
        return QObject::tr("unknown");

    const int days = int(magnitude / secondsPerDay);
    // Less than a day remains, so the conversions to `int` below cannot overflow.
    const double inDay = magnitude - double(days) * secondsPerDay;
    const int hours = int(inDay) / secondsPerHour;
    const int minutes = int(inDay) % secondsPerHour / secondsPerMinute;
    const int wholeSeconds = int(inDay) % secondsPerMinute;
    const int milliseconds = int((inDay - int(inDay)) * 1000);

    // The field width pads the spaces and the units as well.
    QString text;
    QTextStream out(&text);
    if (seconds < 0)
        out << '-';
    if (days != 0) {
        out << days << QObject::tr("days");
        if (hours != 0)
            out << ' ';
    }
    if (hours != 0) {
        out.setFieldWidth(2);
        out << hours << QObject::tr("h");
    }
    if (minutes != 0) {
        if (days != 0 || hours != 0)
            out << ' ';
        out.setFieldWidth(2);
        out << minutes << QObject::tr("m");
    }
    // Seconds follow any larger unit even when they are zero.
    if (days != 0 || hours != 0 || minutes != 0 || wholeSeconds != 0) {
        if (days != 0 || hours != 0 || minutes != 0)
            out << ' ';
        out.setFieldWidth(2);
        out << wholeSeconds << QObject::tr("s");
        // `precision` only switches milliseconds on or off after seconds. A duration below one
        // second skips this check: 0.25 gives "250ms", and zero gives "0ms".
        if (precision < 1 || milliseconds == 0)
            return text;
        out << ' ';
    }
    out.setFieldWidth(0);
    out << milliseconds << QObject::tr("ms");
    return text;
}
