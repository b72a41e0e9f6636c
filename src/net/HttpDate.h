// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QDateTime>
#include <QLocale>

namespace Net {

/// A date as HTTP headers have it; invalid when the text is none.
inline QDateTime parseHttpDate(const QString& text)
{
    QDateTime date = QLocale::c().toDateTime(text.trimmed(), "ddd, dd MMM yyyy HH:mm:ss 'GMT'");
    date.setTimeSpec(Qt::UTC);
    return date;
}

} // namespace Net
