// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/download/ModModel.h"
#include "ui/download/ModPage.h"
#include "ui/download/PackModels.h"
#include "ui/download/PackResourcePages.h"

namespace ResourceDownload {

/// The Modrinth page for one kind of resource. `KindPage` is the base class for that kind, such as `ModPage`.
template <typename KindPage, typename Model>
class ModrinthPage : public KindPage
{
public:
    // The model is created here and handed to `KindPage`, which takes ownership. `KindPage` must
    // therefore accept the dialog and the model, and `Model` must accept the instance and the
    // provider.
    ModrinthPage(ResourceDownloadDialog* dialog, MinecraftInstance& instance)
        : KindPage(dialog, std::make_unique<Model>(instance, ModPlatform::ResourceProvider::Modrinth))
    {
    }

    QString id() const override { return "modrinth"; }
    QString displayName() const override { return "Modrinth"; }
    QIcon icon() const override { return QIcon::fromTheme("modrinth"); }
};

// A class instead of an alias like those below, because its constructor has extra work: `ModPage`
// leaves the call of `setFilterWidget` to derived classes.
class ModrinthModPage : public ModrinthPage<ModPage, ModModel>
{
public:
    ModrinthModPage(ResourceDownloadDialog* dialog, MinecraftInstance& instance);
};

using ModrinthResourcePackPage = ModrinthPage<ResourcePackResourcePage, ResourcePackResourceModel>;
using ModrinthTexturePackPage = ModrinthPage<TexturePackResourcePage, TexturePackResourceModel>;
using ModrinthShaderPackPage = ModrinthPage<ShaderPackResourcePage, ShaderPackResourceModel>;
using ModrinthDataPackPage = ModrinthPage<DataPackResourcePage, DataPackResourceModel>;

} // namespace ResourceDownload
