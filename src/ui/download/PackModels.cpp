// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/PackModels.h"

#include "core/AppServices.h"
#include "game/MinecraftInstance.h"
#include "game/PackProfile.h"
#include "meta/Index.h"
#include "meta/Version.h"
#include "meta/VersionList.h"
#include "ui/download/VersionListWait.h"

namespace ResourceDownload {

namespace {

/// Returns the game versions that use texture packs, or nothing when the version list is not loaded.
std::optional<QList<Version>> oldGameVersions()
{
    const auto list = AppServices::instance()->metadataIndex()->get("net.minecraft");
    if (!list->isLoaded()) {
        qCritical() << "The version list could not be loaded. Falling back to showing all entries.";
        // No value is different from an empty list: it means that the versions are unknown, so the
        // callers pass on no restriction.
        return {};
    }
    QList<Version> old;
    for (const auto& known : list->versions()) {
        // The limit is inclusive: 1.5.2 and 1.6 are kept, 1.7 is not.
        if (const Version version = known->toComparableVersion(); version <= Version("1.6"))
            old.append(version);
    }
    return old;
}

} // namespace

ResourceAPI::SearchArgs TexturePackResourceModel::createSearchArguments()
{
    // This model can be gone when the wait ends. The guard is a local variable, so it can still be
    // checked then, and no member may be used before that check.
    const QPointer self(this);
    waitOnVersionListLoad();
    if (!self)
        return {};
    ResourceAPI::SearchArgs args = ResourcePackResourceModel::createSearchArguments();
    // Replaces the versions from the base class, as texture packs are searched for all old
    // versions and not for one.
    args.versions = oldGameVersions();
    return args;
}

ResourceAPI::VersionSearchArgs
TexturePackResourceModel::createVersionsArguments(const ModPlatform::IndexedPack::Ptr& pack) const
{
    // Unlike the search, this doesn't wait for the version list. If the list isn't loaded,
    // `mcVersions` has no value.
    return {.pack = pack, .mcVersions = oldGameVersions(), .resourceType = ModPlatform::ResourceType::TexturePack};
}

FlameTexturePackModel::FlameTexturePackModel(MinecraftInstance& instance, ModPlatform::ResourceProvider provider)
    : ResourcePackResourceModel(instance, provider)
    , m_gameVersion(instance.getPackProfile()->getComponentVersion("net.minecraft"))
{
}

ResourceAPI::SearchArgs FlameTexturePackModel::createSearchArguments()
{
    ResourceAPI::SearchArgs args = ResourcePackResourceModel::createSearchArguments();
    // A list with exactly one entry, whatever the base class has put there.
    args.versions = QList{m_gameVersion};
    return args;
}

ResourceAPI::VersionSearchArgs
FlameTexturePackModel::createVersionsArguments(const ModPlatform::IndexedPack::Ptr& pack) const
{
    // Leaves `mcVersions` unset, unlike the search above, so the request itself doesn't name the
    // instance's version.
    return {.pack = pack, .resourceType = ModPlatform::ResourceType::TexturePack};
}

ResourceAPI::SearchArgs DataPackResourceModel::createSearchArguments()
{
    ResourceAPI::SearchArgs args = ResourceModel::createSearchArguments();
    args.loaders = ModPlatform::DataPack;
    return args;
}

ResourceAPI::VersionSearchArgs
DataPackResourceModel::createVersionsArguments(const ModPlatform::IndexedPack::Ptr& pack) const
{
    ResourceAPI::VersionSearchArgs args = ResourceModel::createVersionsArguments(pack);
    // The same loader as in the search, so that the versions offered for a project fit the reason
    // it was found. The other arguments of the base class are kept.
    args.loaders = ModPlatform::DataPack;
    return args;
}

} // namespace ResourceDownload
