// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/DataPack.h"

#include "resources/DataPackUtils.h"

#include <QDebug>

#include <utility>

namespace {

// Describes a pack by its formats, description and picture, and looks the formats up in
// `mappings()` to show and filter by game versions. A format of 0 means unset, so `packFormatStr`
// and `valid` look at the single format first and then at the range. The picture sits in a cache
// that may drop it, in which case `image` has `DataPackUtils` read it from the file again.
QString formatText(const PackFormat& format)
{
    const auto [major, minor] = format;
    return minor == 0 ? QString::number(major) : QString("%1.%2").arg(major).arg(minor);
}

} // namespace

void DataPack::setPackFormat(int packFormat, PackFormat minFormat, PackFormat maxFormat)
{
    m_packFormat = packFormat;
    m_minFormat = minFormat;
    m_maxFormat = maxFormat;
}

QString DataPack::packFormatStr() const
{
    if (m_packFormat != 0) {
        const QString number = QString::number(m_packFormat);
        const GameVersions versions = mappings().value({m_packFormat, 0});
        return versions.first.isEmpty() ? number : QString("%1 (%2 - %3)").arg(number, versions.first, versions.last);
    }
    // Takes the first game version of the lowest format and the last one of the highest. If either
    // end is unknown, the whole range counts as unrecognized.
    const QString first = mappings().value(m_minFormat).first;
    const QString last = mappings().value(m_maxFormat).last;
    if (first.isEmpty() || last.isEmpty())
        return tr("Unrecognized");
    return QString("[%1 - %2] (%3 - %4)").arg(formatText(m_minFormat), formatText(m_maxFormat), first, last);
}

QPixmap DataPack::image(const QSize& size, Qt::AspectRatioMode mode) const
{
    return m_image.pixmap(size, mode, [this] {
        qDebug() << "Data Pack" << name() << "Had it's image evicted from the cache. reloading...";
        DataPackUtils::processPackPNG(*this);
    });
}

void DataPack::takeDetails(DataPack& read)
{
    setPackFormat(read.m_packFormat, read.m_minFormat, read.m_maxFormat);
    m_description = read.m_description;
    // The move leaves `read` without a picture and drops the cache entry that this pack had
    // before.
    m_image = std::move(read.m_image);
}

bool DataPack::valid() const
{
    return m_packFormat != 0 || (m_minFormat.first != 0 && m_maxFormat.first != 0);
}

int DataPack::compare(const Resource& other, SortType type) const
{
    if (type != SortType::PACK_FORMAT)
        return Resource::compare(other, type);
    // The cast is unchecked, hence the rule that both packs come from the same list.
    return compareValues(m_packFormat, static_cast<const DataPack&>(other).m_packFormat);
}

bool DataPack::applyFilter(const QRegularExpression& filter) const
{
    QStringList texts{m_description, QString::number(m_packFormat)};
    for (const PackFormat& format : {PackFormat(m_packFormat, 0), m_minFormat, m_maxFormat}) {
        const GameVersions versions = mappings().value(format);
        texts += {versions.first, versions.last};
    }
    return !texts.filter(filter).isEmpty() || Resource::applyFilter(filter);
}
