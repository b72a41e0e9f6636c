// SPDX-License-Identifier: GPL-3.0-or-later
#include "appearance/CatPack.h"

#include "core/FileSystem.h"
#include "core/Json.h"

#include <QDir>
#include <QImageReader>
#include <QRandomGenerator>

#include <algorithm>

namespace {

// Finds the picture of a cat pack for a date. The `path` without arguments passes today's date to
// the virtual one, which each pack answers in its own way. A `JsonCatPack` reads and checks its
// manifest once, in the constructor, and later only compares dates and perhaps lists a folder.
// Months and days are clamped on reading, with 1 for a missing number, and `ensureDay` fits the
// day to the month, so the periods are made of valid dates.
PartialDate partialDate(const QJsonObject& date)
{
    return {std::clamp(date["month"].toInt(1), 1, 12), std::clamp(date["day"].toInt(1), 1, 31)};
}

/// Returns the last day of the month when `day` is later than that.
QDate ensureDay(int year, int month, int day)
{
    // 30 February becomes the 28th or 29th, depending on the year, where QDate would otherwise be
    // invalid.
    return {year, month, std::min(day, QDate(year, month, 1).daysInMonth())};
}

// Both the first and the last day belong to the period.
bool isWithin(const QDate& date, const PartialDate& first, const PartialDate& last)
{
    QDate start = ensureDay(date.year(), first.month, first.day);
    QDate end = ensureDay(date.year(), last.month, last.day);
    if (end < start) { // the period spans the new year
        // For 20 December to 5 January, 24 December 2024 moves the end to 5 January 2025, while 3
        // January 2025 moves the start back to 20 December 2024.
        if (end < date)
            end = end.addYears(1);
        else
            start = start.addYears(-1);
    }
    return start <= date && date <= end;
}

QString pictureOfTheDay(const QDir& folder, const QDate& date)
{
    const QFileInfoList pictures = folder.entryInfoList(pictureNameFilters(), QDir::Files, QDir::Name);
    if (pictures.isEmpty())
        return {};
    const bool random = folder.dirName().compare("random", Qt::CaseInsensitive) == 0;
    // Days count from 1, so with three pictures 1 January shows the first one, and 4 January
    // starts over. The random choice is made anew at each call.
    const auto index =
        random ? QRandomGenerator::global()->bounded(pictures.size()) : (date.dayOfYear() - 1) % pictures.size();
    return pictures[index].absoluteFilePath();
}

/// Reads a path. Throws when it is outside of the pack's folder, as packs may come from strangers.
QString pathInPack(const QString& folder, const QJsonObject& object, const QString& key, const QString& what)
{
    const QString path = FS::PathCombine(folder, Json::requireIsType<QString>(object, key, what));
    // The folder itself is allowed, as the default may be a folder of pictures.
    if (path != folder && !FS::isInside(folder, path))
        throw Json::JsonException(what + " is outside of the folder");
    return path;
}

} // namespace

QString BasicCatPack::path() const
{
    return path(QDate::currentDate());
}

QString BasicCatPack::path(const QDate& date) const
{
    // Measures within the year of `date`, so 1 January is far from Christmas. That picture shows
    // from 21 to 29 December.
    const auto daysFrom = [&date](int month, int day) { return qAbs(date.daysTo({date.year(), month, day})); };
    const QString picture = ":/backgrounds/" + m_id;
    if (daysFrom(12, 25) <= 4)
        return picture + "-xmas";
    if (daysFrom(10, 31) <= 4)
        return picture + "-spooky";
    // This range, 20 October to 13 November, encloses the Halloween one, 27 October to 4 November,
    // which must therefore be tested first.
    if (daysFrom(11, 1) <= 12)
        return picture + "-bday";
    return picture;
}

JsonCatPack::JsonCatPack(const QFileInfo& manifest) : BasicCatPack(manifest.absoluteDir().dirName())
{
    const QString folder = manifest.absolutePath();
    const QJsonObject root = Json::requireObject(
        Json::requireDocument(manifest.absoluteFilePath(), "CatPack JSON file"), "CatPack JSON file");
    m_name = Json::requireIsType<QString>(root, "name", "Catpack name");
    m_defaultPath = pathInPack(folder, root, "default", "Default Cat");
    // The list is optional, as a missing one reads as an empty array.
    for (const QJsonValue variant : root["variants"].toArray()) {
        const QJsonObject object = variant.toObject();
        m_variants.append({pathInPack(folder, object, "path", "Variant path"),
                           partialDate(Json::requireIsType<QJsonObject>(object, "startTime", "Variant startTime")),
                           partialDate(Json::requireIsType<QJsonObject>(object, "endTime", "Variant endTime"))});
    }
}

QString JsonCatPack::path(const QDate& date) const
{
    // Where periods overlap, the variant that comes first in the manifest wins.
    for (const Variant& variant : m_variants) {
        if (isWithin(date, variant.startTime, variant.endTime))
            return variant.path;
    }
    return QFileInfo(m_defaultPath).isDir() ? pictureOfTheDay(m_defaultPath, date) : m_defaultPath;
}

QStringList pictureNameFilters()
{
    QStringList filters;
    for (const QByteArray& format : QImageReader::supportedImageFormats())
        filters.append("*." + format);
    return filters;
}
