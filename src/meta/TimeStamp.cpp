// SPDX-License-Identifier: GPL-3.0-or-later
#include "meta/TimeStamp.h"

#include <cstdlib>

QDateTime timeFromS3Time(const QString& text)
{
    const auto time = QDateTime::fromString(text, Qt::ISODate);
    return time.isValid() ? time : QDateTime();
}

QString timeToS3Time(const QDateTime& time)
{
    const int offset = time.offsetFromUtc();
    const int minutes = std::abs(offset) / 60;
    return time.toString("yyyy-MM-ddTHH:mm:ss") +
           QString::asprintf("%c%02d:%02d", offset < 0 ? '-' : '+', minutes / 60, minutes % 60);
}
