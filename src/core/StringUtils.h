// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

class QUrl;

/// Compares, shortens and formats texts for people.
namespace StringUtils {

/// Compares in natural order: digits by their numeric value, and white space only if the texts are otherwise equal.
/// Returns a negative number when `a` comes first, and zero when both are equal.
int naturalCompare(const QString& a, const QString& b, Qt::CaseSensitivity cs);

/// Removes user info, query and fragment, so that a link can be logged. The query may contain a sign-in code.
QUrl withoutSecrets(const QUrl& link);

/// Removes inner folders of the path until the URL fits into `maxLength`. If it is still too long then, `hardLimit`
/// cuts off its end.
QString truncateUrlHumanFriendly(const QUrl& url, int maxLength, bool hardLimit = false);

/// Formats a size, such as "1.50 KiB", always with two decimals. `decimalPoints` only sets how a size is rounded before
/// its unit is chosen.
QString humanReadableFileSize(double bytes, bool useSi = false, int decimalPoints = 1);

/// Appends the reason on a line of its own, unless it is empty.
QString withReason(const QString& text, const QString& reason);

/// Inserts a line break between a list and an image after it, which rich-text views would put on one line.
QString htmlListPatch(QString html);

} // namespace StringUtils
