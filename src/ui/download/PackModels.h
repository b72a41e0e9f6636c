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

/// The packs of old versions of the game. The platforms have them among the resource packs.
class TexturePackResourceModel : public ResourcePackResourceModel
{
    Q_OBJECT

public:
    using ResourcePackResourceModel::ResourcePackResourceModel;

protected:
    /// Waits for the list of the game's versions.
    ResourceAPI::SearchArgs createSearchArguments() override;
    ResourceAPI::VersionSearchArgs createVersionsArguments(const ModPlatform::IndexedPack::Ptr& pack) const override;
};

/// CurseForge can only be asked for a single version of the game, which is that of the instance. Its client knows which
/// files are old.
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
    /// Modrinth has mods that are also there as data packs.
    ResourceAPI::SearchArgs createSearchArguments() override;
    ResourceAPI::VersionSearchArgs createVersionsArguments(const ModPlatform::IndexedPack::Ptr& pack) const override;
};

} // namespace ResourceDownload
