// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/download/ResourceModel.h"

class BaseInstance;

namespace ResourceDownload {

class ResourcePackResourceModel : public ResourceModel
{
    Q_OBJECT

public:
    ResourcePackResourceModel(BaseInstance& instance, ModPlatform::ResourceProvider provider);
};

/// The packs of old versions of the game. The platforms have them among the resource packs.
class TexturePackResourceModel : public ResourcePackResourceModel
{
    Q_OBJECT

public:
    TexturePackResourceModel(BaseInstance& instance, ModPlatform::ResourceProvider provider);
};

/// CurseForge can only be asked for a single version of the game, which is that of the instance.
class FlameTexturePackModel : public TexturePackResourceModel
{
    Q_OBJECT

public:
    explicit FlameTexturePackModel(BaseInstance& instance);
};

class ShaderPackResourceModel : public ResourceModel
{
    Q_OBJECT

public:
    ShaderPackResourceModel(BaseInstance& instance, ModPlatform::ResourceProvider provider);
};

class DataPackResourceModel : public ResourceModel
{
    Q_OBJECT

public:
    DataPackResourceModel(BaseInstance& instance, ModPlatform::ResourceProvider provider);
};

} // namespace ResourceDownload
