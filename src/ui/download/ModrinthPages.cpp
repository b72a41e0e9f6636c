// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/ModrinthPages.h"

#include "game/MinecraftInstance.h"
#include "modplatform/ModrinthAPI.h"
#include "ui/download/ModFilterWidget.h"

namespace ResourceDownload {

ModrinthModPage::ModrinthModPage(ResourceDownloadDialog* dialog, BaseInstance& instance)
    : ModrinthPage(dialog, instance)
{
    setFilterWidget(ModFilterWidget::create(static_cast<MinecraftInstance*>(&instance), true),
                    ModrinthAPI::getModCategories(), ModrinthAPI::loadModCategories);
}

} // namespace ResourceDownload
