// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/Mod.h"

#include "core/DisabledName.h"
#include "resources/ModUtils.h"

#include <QDebug>

// Layers several sources of knowledge about one mod: the details parsed from its file, the
// platform's metadata, and `Resource` as the fallback. Parsed data enters through `setDetails`,
// which also resets what is derived from it, namely the parsed version and the icon. The icon is
// read late, on the first request, and `m_isIconRead` keeps `icon`, `setIcon` and
// `claimIconLoading` from reading it twice. Sorting uses the same getters as the display, except
// for the version and the counts.
Mod::Mod(const QFileInfo& file) : Resource(file)
{
    setEnabled(!isDisabledName(file.fileName())); // loaders also ignore folders with such a name
}

void Mod::setDetails(const ModDetails& details)
{
    m_details = details;
    m_version = Version(m_details.version);
    // The old picture may not belong to the new `icon_file`, so the cache and the flag start over
    // together. If only the cache were emptied, `claimIconLoading` would refuse a new read.
    m_icon = CachedImage();
    m_isIconRead = false;
}

void Mod::finishResolvingWithDetails(const ModDetails& details)
{
    setResolved();
    setDetails(details);
}

QString Mod::name() const
{
    return m_details.name.isEmpty() ? Resource::name() : m_details.name;
}

QString Mod::mod_id() const
{
    return m_details.mod_id.isEmpty() ? Resource::name() : m_details.mod_id;
}

QString Mod::homepage() const
{
    const QString page = Resource::homepage();
    return page.isEmpty() ? m_details.homepage : page;
}

QString Mod::side() const
{
    // A mod without metadata counts as one for both sides, also when sorting.
    return ModPlatform::SideUtils::toString(metadata() ? metadata()->side : ModPlatform::Side::Both);
}

QString Mod::mcVersions() const
{
    return metadata() ? metadata()->mcVersions.join(", ") : QString();
}

QString Mod::loaders() const
{
    QStringList names;
    for (const auto loader : modLoaderTypesToList(metadata() ? metadata()->loaders : ModPlatform::ModLoaderTypes()))
        names << getModLoaderAsString(loader);
    return names.join(", ");
}

QString Mod::releaseType() const
{
    return (metadata() ? metadata()->releaseType : ModPlatform::IndexedVersionType()).toString();
}

QPixmap Mod::icon(const QSize& size, Qt::AspectRatioMode mode) const
{
    if (!m_isIconRead && !m_details.icon_file.isEmpty()) {
        m_isIconRead = true; // also if reading fails
        ModUtils::loadIconFile(*this);
    }
    // The callback refills `m_icon`, since `loadIconFile` hands a picture that it could read to
    // `setIcon`.
    return m_icon.pixmap(size, mode, [this] {
        qDebug() << "Mod" << name() << "Had it's icon evicted from the cache. reloading...";
        ModUtils::loadIconFile(*this);
    });
}

void Mod::setIcon(const QImage& image) const
{
    m_icon.set(image);
    m_isIconRead = true;
}

bool Mod::claimIconLoading()
{
    // The order matters: without an icon file, the flag stays untouched. Otherwise the first call
    // finds false and leaves true behind, so later calls return false until `setDetails` clears
    // the flag.
    return !m_details.icon_file.isEmpty() && !std::exchange(m_isIconRead, true);
}

int Mod::compare(const Resource& other, SortType type) const
{
    const auto* const mod = qobject_cast<const Mod*>(&other);
    if (!mod)
        return Resource::compare(other, type);
    switch (type) {
    case SortType::VERSION:
        return compareValues(m_version, mod->m_version);
    case SortType::SIDE:
        return side().compare(mod->side(), Qt::CaseInsensitive);
    case SortType::GAME_VERSIONS:
        return mcVersions().compare(mod->mcVersions(), Qt::CaseInsensitive);
    case SortType::LOADERS:
        return loaders().compare(mod->loaders(), Qt::CaseInsensitive);
    case SortType::RELEASE_TYPE:
        return releaseType().compare(mod->releaseType(), Qt::CaseInsensitive);
    case SortType::REQUIRES:
        return compareValues(m_requiresCount, mod->m_requiresCount);
    case SortType::REQUIRED_BY:
        return compareValues(m_requiredByCount, mod->m_requiredByCount);
    default:
        return Resource::compare(other, type);
    }
}

bool Mod::applyFilter(const QRegularExpression& filter) const
{
    return filter.match(m_details.description).hasMatch() || !m_details.authors.filter(filter).isEmpty() ||
           Resource::applyFilter(filter);
}
