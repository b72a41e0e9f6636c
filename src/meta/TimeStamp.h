// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QDateTime>

/// Parses a time stamp of a version file. Returns a null time if it is invalid.
QDateTime timeFromS3Time(const QString& text);
/// Without fractions of a second, and always with the offset from UTC: "2013-04-23T12:59:06+00:00".
QString timeToS3Time(const QDateTime& time);
