// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/download/ModModel.h"
#include "ui/download/ModPage.h"
#include "ui/download/PackModels.h"
#include "ui/download/PackResourcePages.h"

#include <QUrl>

namespace ResourceDownload {

/// The CurseForge page for one kind of resource. `KindPage` is the base class for that kind, such as `ModPage`.
template <typename KindPage, typename Model>
class FlamePage : public KindPage
{
public:
    // The model is created here for the given instance and handed over to the base page, which
    // therefore needs a constructor that takes the dialog and a `std::unique_ptr` to the model.
    FlamePage(ResourceDownloadDialog* dialog, MinecraftInstance& instance)
        : KindPage(dialog, std::make_unique<Model>(instance, ModPlatform::ResourceProvider::CurseForge))
    {
    }

    QString id() const override { return "curseforge"; }
    QString displayName() const override { return "CurseForge"; }
    QIcon icon() const override { return QIcon::fromTheme("flame"); }

protected:
    // Unwraps the link first, so that the base page gets the actual target to handle.
    void openUrl(const QUrl& url) override { KindPage::openUrl(unwrappedFlameLink(url)); }
};

// Mods need a class of their own because the constructor also adds a filter panel. The other kinds
// get by with an alias of the template.
class FlameModPage : public FlamePage<ModPage, ModModel>
{
public:
    FlameModPage(ResourceDownloadDialog* dialog, MinecraftInstance& instance);
};

using FlameResourcePackPage = FlamePage<ResourcePackResourcePage, ResourcePackResourceModel>;
using FlameTexturePackPage = FlamePage<TexturePackResourcePage, FlameTexturePackModel>;
using FlameShaderPackPage = FlamePage<ShaderPackResourcePage, ShaderPackResourceModel>;
using FlameDataPackPage = FlamePage<DataPackResourcePage, DataPackResourceModel>;

} // namespace ResourceDownload
