// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

class QUrl;

/// Texts as people read and sort them.
namespace StringUtils {

/// Natural order: runs of digits compare by their value and white space counts only between texts that are
/// otherwise level. Negative when `a` comes first, zero when both are equal.
int naturalCompare(const QString& a, const QString& b, Qt::CaseSensitivity cs);

/// For the log: a link that ends a sign-in carries its code behind the path.
QUrl withoutSecrets(const QUrl& link);

/// Drops inner parts of the path until the address fits. One that cannot be made to fit stays longer,
/// unless `hardLimit` asks to cut its end off.
QString truncateUrlHumanFriendly(const QUrl& url, int maxLength, bool hardLimit = false);

/// Such as "1.50 KiB", always with two decimals: `decimalPoints` only says how exactly a size is rounded
/// before the next unit is chosen.
QString humanReadableFileSize(double bytes, bool useSi = false, int decimalPoints = 1);

/// What failed, with the reason in a line of its own where there is one.
QString withReason(const QString& text, const QString& reason);

/// Breaks the line between a list and an image right behind it, which rich-text views would put on one line.
QString htmlListPatch(QString html);

} // namespace StringUtils
