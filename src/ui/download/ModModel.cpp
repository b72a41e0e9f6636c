// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/ModModel.h"

#include "game/MinecraftInstance.h"
#include "game/PackProfile.h"

namespace ResourceDownload {

using ModPlatform::IndexedPack;
using ModPlatform::IndexedVersion;
using ModPlatform::ModLoaderTypes;

ModModel::ModModel(MinecraftInstance& instance, ModPlatform::ResourceProvider provider)
    : ResourceModel(provider, ModPlatform::ResourceType::Mod)
    , m_instance(instance)
    , m_instanceLoaders(m_instance.getPackProfile()->getSupportedModLoaders())
{
}

// No value means no limit, as when the version of an installed mod is being changed. Otherwise the
// player's loaders replace the instance's: Fabric in the filter wins on a Forge instance. With no
// loader in the filter, the instance's own apply.
std::optional<ModLoaderTypes> ModModel::wantedLoaders() const
{
    if (isChangingVersion())
        return {};
    return filter().loaders ? filter().loaders : m_instanceLoaders;
}

std::optional<QList<Version>> ModModel::wantedGameVersions() const
{
    // An empty list in the filter means any version, which the request expresses as no value.
    return filter().gameVersions.isEmpty() ? std::nullopt : std::optional(filter().gameVersions);
}

ResourceAPI::SearchArgs ModModel::createSearchArguments()
{
    ResourceAPI::SearchArgs args = ResourceModel::createSearchArguments();
    args.loaders = wantedLoaders();
    return args;
}

ResourceAPI::VersionSearchArgs ModModel::createVersionsArguments(const IndexedPack::Ptr& pack) const
{
    ResourceAPI::VersionSearchArgs args = ResourceModel::createVersionsArguments(pack);
    args.mcVersions = wantedGameVersions();
    args.loaders = wantedLoaders();
    args.instanceLoaders = m_instanceLoaders.value_or(ModLoaderTypes());
    return args;
}

/// Prefers the loaders of the instance, and then any others that the player has set in the filter.
ModPlatform::VersionCriteria ModModel::createVersionCriteria() const
{
    ModPlatform::VersionCriteria criteria = ResourceModel::createVersionCriteria();
    criteria.loaders = m_instance.modLoaders();
    if (const ModLoaderTypes wanted = filter().loaders) {
        // On a Forge instance, a filter of Forge and Fabric keeps Forge at the front, while a
        // filter of Fabric alone removes Forge and leaves Fabric. The instance's loaders must come
        // first in the list, since their position is what expresses the preference.
        criteria.loaders += modLoaderTypesToList(wanted);
        criteria.loaders.removeIf([wanted](ModPlatform::ModLoaderType loader) { return !wanted.testFlag(loader); });
    }
    return criteria;
}

bool ModModel::checkFilters(const IndexedPack& pack) const
{
    return !(filter().hideInstalled && isPackInstalled(pack)) && checkSide(filter().side, pack.side);
}

bool ModModel::checkVersionFilters(const IndexedVersion& version) const
{
    const std::optional<ModLoaderTypes> loaders = wantedLoaders();
    // One shared loader is enough: a version for Fabric and Quilt passes when Quilt is wanted. A
    // version that names no loaders passes too.
    return filter().accepts(version) && (!loaders || !version.loaders || (version.loaders & *loaders));
}

} // namespace ResourceDownload
