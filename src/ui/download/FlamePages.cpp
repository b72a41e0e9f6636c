// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/FlamePages.h"

#include "game/MinecraftInstance.h"
#include "modplatform/FlameAPI.h"
#include "ui/download/ModFilterWidget.h"

namespace ResourceDownload {

FlameModPage::FlameModPage(ResourceDownloadDialog* dialog, BaseInstance& instance) : FlamePage(dialog, instance)
{
    setFilterWidget(ModFilterWidget::create(static_cast<MinecraftInstance*>(&instance), false),
                    FlameAPI::getModCategories(), FlameAPI::loadModCategories);
}

} // namespace ResourceDownload
