// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/ModrinthPages.h"

#include "modplatform/ModrinthAPI.h"
#include "ui/download/ModFilterWidget.h"

namespace ResourceDownload {

// Builds the mod page of Modrinth: the base template creates the page with its model, and this
// constructor then adds the filter panel and the request for its categories.
ModrinthModPage::ModrinthModPage(ResourceDownloadDialog* dialog, MinecraftInstance& instance)
    : ModrinthPage(dialog, instance)
{
    setFilterWidget(ModFilterWidget::create(&instance, true), ModrinthAPI::getModCategories(),
                    ModrinthAPI::loadModCategories);
}

} // namespace ResourceDownload
