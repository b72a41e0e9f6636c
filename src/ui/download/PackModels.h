// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/download/ResourceModel.h"

class BaseInstance;

namespace ResourceDownload {

class ResourcePackResourceModel : public ResourceModel
{
    Q_OBJECT

public:
    ResourcePackResourceModel(BaseInstance&, ModPlatform::ResourceProvider provider)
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
    /// The instance is a `MinecraftInstance`.
    explicit FlameTexturePackModel(BaseInstance& instance);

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
    ShaderPackResourceModel(BaseInstance&, ModPlatform::ResourceProvider provider)
        : ResourceModel(provider, ModPlatform::ResourceType::ShaderPack)
    {
    }
};

class DataPackResourceModel : public ResourceModel
{
    Q_OBJECT

public:
    DataPackResourceModel(BaseInstance&, ModPlatform::ResourceProvider provider)
        : ResourceModel(provider, ModPlatform::ResourceType::DataPack)
    {
    }

protected:
    /// Modrinth has mods that are also there as data packs.
    ResourceAPI::SearchArgs createSearchArguments() override;
    ResourceAPI::VersionSearchArgs createVersionsArguments(const ModPlatform::IndexedPack::Ptr& pack) const override;
};

} // namespace ResourceDownload
