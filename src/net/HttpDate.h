// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QDateTime>
#include <QLocale>
#include <QTimeZone>

namespace Net {

/// Parses the date in an HTTP header. Returns an invalid one for any other text.
inline QDateTime parseHttpDate(const QString& text)
{
    QDateTime date = QLocale::c().toDateTime(text.trimmed(), "ddd, dd MMM yyyy HH:mm:ss 'GMT'");
    date.setTimeZone(QTimeZone::utc());
    return date;
}

} // namespace Net
