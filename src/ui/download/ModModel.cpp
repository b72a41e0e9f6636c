// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/ModModel.h"

#include "game/MinecraftInstance.h"
#include "game/PackProfile.h"
#include "resources/Mod.h"
#include "resources/ModFolderModel.h"

namespace ResourceDownload {

using ModPlatform::IndexedPack;
using ModPlatform::IndexedVersion;
using ModPlatform::ModLoaderTypes;

namespace {

QString projectKey(ModPlatform::ResourceProvider provider, const QVariant& id)
{
    return QString::number(int(provider)) + ' ' + id.toString();
}

} // namespace

ModModel::ModModel(MinecraftInstance& instance, ModPlatform::ResourceProvider provider)
    : ResourceModel(provider, ModPlatform::ResourceType::Mod)
    , m_instance(instance)
    , m_instanceLoaders(m_instance.getPackProfile()->getSupportedModLoaders())
{
    connect(m_instance.loaderModList(), &ModFolderModel::updateFinished, this, &ModModel::forgetInstalled);
}

std::optional<ModLoaderTypes> ModModel::wantedLoaders() const
{
    return filter().loaders ? filter().loaders : m_instanceLoaders;
}

std::optional<QList<Version>> ModModel::wantedGameVersions() const
{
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

bool ModModel::checkFilters(const IndexedPack& pack) const
{
    return !(filter().hideInstalled && isPackInstalled(pack)) && checkSide(filter().side, pack.side);
}

bool ModModel::checkVersionFilters(const IndexedVersion& version) const
{
    const std::optional<ModLoaderTypes> loaders = wantedLoaders();
    return filter().accepts(version) && (!loaders || !version.loaders || (version.loaders & *loaders));
}

const QHash<QString, QVariant>& ModModel::installedVersions() const
{
    if (!m_installed) {
        m_installed.emplace();
        for (const Mod* mod : m_instance.loaderModList()->loadedMods()) {
            const auto record = mod->metadata();
            if (!record)
                continue;
            const QString key = projectKey(record->provider, record->projectId);
            if (!m_installed->contains(key))
                m_installed->insert(key, record->fileId);
        }
    }
    return *m_installed;
}

QVariant ModModel::getInstalledPackVersion(const IndexedPack& pack) const
{
    return installedVersions().value(projectKey(pack.provider, pack.projectId));
}

bool ModModel::isPackInstalled(const IndexedPack& pack) const
{
    return installedVersions().contains(projectKey(pack.provider, pack.projectId));
}

void ModModel::forgetInstalled()
{
    m_installed.reset();
    if (rowCount() > 0)
        emit dataChanged(index(0), index(rowCount() - 1), {InstalledRole});
}

} // namespace ResourceDownload
