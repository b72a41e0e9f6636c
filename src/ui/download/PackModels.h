// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/download/ResourceModel.h"

class MinecraftInstance;

namespace ResourceDownload {

class ResourcePackResourceModel : public ResourceModel
{
    Q_OBJECT

public:
    ResourcePackResourceModel(MinecraftInstance&, ModPlatform::ResourceProvider provider)
        : ResourceModel(provider, ModPlatform::ResourceType::ResourcePack)
    {
    }
};

/// Texture packs, which old versions of the game use. The platforms list them as resource packs.
class TexturePackResourceModel : public ResourcePackResourceModel
{
    Q_OBJECT

public:
    using ResourcePackResourceModel::ResourcePackResourceModel;

protected:
    /// Waits until the list of the game's versions is loaded.
    ResourceAPI::SearchArgs createSearchArguments() override;
    ResourceAPI::VersionSearchArgs createVersionsArguments(const ModPlatform::IndexedPack::Ptr& pack) const override;
};

/// Texture packs on CurseForge, where a search can only filter by one game version: that of the instance. `FlameAPI`
/// finds the files for old versions.
class FlameTexturePackModel : public ResourcePackResourceModel
{
    Q_OBJECT

public:
    FlameTexturePackModel(MinecraftInstance& instance, ModPlatform::ResourceProvider provider);

protected:
    ResourceAPI::SearchArgs createSearchArguments() override;
    ResourceAPI::VersionSearchArgs createVersionsArguments(const ModPlatform::IndexedPack::Ptr& pack) const override;

private:
    const Version m_gameVersion;
};

class ShaderPackResourceModel : public ResourceModel
{
    Q_OBJECT

public:
    ShaderPackResourceModel(MinecraftInstance&, ModPlatform::ResourceProvider provider)
        : ResourceModel(provider, ModPlatform::ResourceType::ShaderPack)
    {
    }
};

class DataPackResourceModel : public ResourceModel
{
    Q_OBJECT

public:
    DataPackResourceModel(MinecraftInstance&, ModPlatform::ResourceProvider provider)
        : ResourceModel(provider, ModPlatform::ResourceType::DataPack)
    {
    }

protected:
    /// Excludes the mod files of projects on Modrinth that are both a mod and a data pack.
    ResourceAPI::SearchArgs createSearchArguments() override;
    ResourceAPI::VersionSearchArgs createVersionsArguments(const ModPlatform::IndexedPack::Ptr& pack) const override;
};

} // namespace ResourceDownload
