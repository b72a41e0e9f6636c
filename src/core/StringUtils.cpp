// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/StringUtils.h"

#include <QRegularExpression>
#include <QStringList>
#include <QUrl>

#include <array>
#include <cmath>

namespace {

// Orders texts naturally and shortens or formats others for display. `naturalCompare` walks both
// texts with one position each, which the skipping helpers move forward, and leaves numbers and
// single characters to two comparing helpers. The URL and size functions work in steps: they try a
// form and go on to the next until it fits.
void skipSpaces(QStringView text, qsizetype& position)
{
    while (position < text.size() && text[position].isSpace())
        ++position;
}

void skipZeros(QStringView text, qsizetype& position)
{
    while (position < text.size() && text[position].digitValue() == 0)
        ++position;
}

/// Compares the digits that both texts start with; there are no leading zeros.
int compareLeadingNumbers(QStringView a, QStringView b)
{
    // The longer number is larger, so the first different digit only decides between equal
    // lengths: "12" beats "9" by length, while "12" and "15" differ at their second digit.
    int firstDifference = 0;
    for (qsizetype i = 0;; ++i) {
        const bool aHasDigit = i < a.size() && a[i].isDigit();
        const bool bHasDigit = i < b.size() && b[i].isDigit();
        if (aHasDigit != bHasDigit)
            return aHasDigit ? 1 : -1;
        if (!aHasDigit)
            return firstDifference;
        if (firstDifference == 0 && a[i] != b[i])
            firstDifference = a[i] < b[i] ? -1 : 1;
    }
}

int compareCharacters(QChar a, QChar b, Qt::CaseSensitivity cs)
{
    // Most characters are equal, and asking the collator is slow.
    if (a == b)
        return 0;
    if (cs == Qt::CaseInsensitive) {
        a = a.toLower();
        b = b.toLower();
    }
    // Compared to other characters, all digits count as "0". Otherwise "3" < "10" < "²" < "3" would be a cycle.
    if (a.isDigit() != b.isDigit())
        (a.isDigit() ? a : b) = u'0';
    return a == b ? 0 : QString::localeAwareCompare(QStringView(&a, 1), QStringView(&b, 1));
}

QString compactUrl(const QUrl& url, const QStringList& keptFolders, const QString& fileName)
{
    const QString path = (keptFolders + QStringList{QStringLiteral("..."), fileName}).join('/');
    const QString query = url.query();
    return url.scheme() + QStringLiteral("://") + url.host(QUrl::FullyDecoded) + '/' + path +
           (query.isEmpty() ? QString() : '?' + query);
}

} // namespace

int StringUtils::naturalCompare(const QString& a, const QString& b, Qt::CaseSensitivity cs)
{
    for (qsizetype i = 0, j = 0;; ++i, ++j) {
        skipSpaces(a, i);
        skipSpaces(b, j);
        if (i < a.size() && j < b.size() && a[i].isDigit() && b[j].isDigit()) {
            // Leading zeros would make a number look longer, and "007" would beat "10".
            skipZeros(a, i);
            skipZeros(b, j);
            if (const int order = compareLeadingNumbers(QStringView(a).mid(i), QStringView(b).mid(j)))
                return order;
        }

        const bool aEnds = i >= a.size();
        const bool bEnds = j >= b.size();
        // Both texts matched apart from spaces, leading zeros or the like. The plain comparison
        // gives "a 7" and "a07" a fixed order.
        if (aEnds && bEnds)
            return QString::compare(a, b, cs);
        if (aEnds || bEnds)
            return aEnds ? -1 : 1;
        if (const int order = compareCharacters(a[i], b[j], cs))
            return order < 0 ? -1 : 1;
    }
}

QUrl StringUtils::withoutSecrets(const QUrl& link)
{
    return link.adjusted(QUrl::RemoveUserInfo | QUrl::RemoveQuery | QUrl::RemoveFragment);
}

QString StringUtils::truncateUrlHumanFriendly(const QUrl& url, int maxLength, bool hardLimit)
{
    QString text = url.toDisplayString(QUrl::RemoveUserInfo | QUrl::RemoveFragment | QUrl::NormalizePathSegments);
    if (text.size() <= maxLength)
        return text;

    // `/a/b/c/f.zip` splits into an empty text, `a`, `b`, `c` and `f.zip`. The empty one is
    // dropped, and `c` gives way to the dots, so the first attempt is `a/b/.../f.zip`. The loop
    // then tries `a/.../f.zip` and `.../f.zip`.
    QStringList folders = url.path(QUrl::FullyDecoded).split('/');
    const QString fileName = folders.takeLast();
    if (!folders.isEmpty() && folders.first().isEmpty())
        folders.removeFirst();
    if (!folders.isEmpty())
        folders.removeLast();

    text = compactUrl(url, folders, fileName);
    while (text.size() > maxLength && !folders.isEmpty()) {
        folders.removeLast();
        text = compactUrl(url, folders, fileName);
    }
    return hardLimit ? text.left(maxLength) : text;
}

QString StringUtils::humanReadableFileSize(double bytes, bool useSi, int decimalPoints)
{
    static constexpr std::array siUnits{"KB", "MB", "GB", "TB"};
    static constexpr std::array binaryUnits{"KiB", "MiB", "GiB", "TiB"};
    const auto& units = useSi ? siUnits : binaryUnits;
    const double step = useSi ? 1000 : 1024;
    const double rounding = std::pow(10, decimalPoints);

    // Kilobytes are the smallest unit, so 512 bytes are "0.50 KiB".
    double value = bytes / step;
    std::size_t unit = 0;
    // Rounding before the comparison avoids "1023.99 KiB": 1048570 bytes round to 1024.0 with one
    // decimal and become "1.00 MiB". Sizes beyond the last unit stay in it.
    while (unit + 1 < units.size() && std::round(std::abs(value) * rounding) / rounding >= step) {
        value /= step;
        ++unit;
    }
    return QString::number(value, 'f', 2) + ' ' + units[unit];
}

QString StringUtils::withReason(const QString& text, const QString& reason)
{
    return reason.isEmpty() ? text : text + '\n' + reason;
}

QString StringUtils::htmlListPatch(QString html)
{
    // The lookahead leaves the image and the space before it in place, so only the break is
    // inserted after the list's end tag.
    static const QRegularExpression listBeforeImage(QStringLiteral(R"((<\s*/\s*ul\s*>)(?=[\h\v]*<img ))"));
    return html.replace(listBeforeImage, QStringLiteral("\\1<br>"));
}
