// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/FlamePages.h"

#include "modplatform/FlameAPI.h"
#include "ui/download/ModFilterWidget.h"

namespace ResourceDownload {

FlameModPage::FlameModPage(ResourceDownloadDialog* dialog, MinecraftInstance& instance) : FlamePage(dialog, instance)
{
    // `false` asks for a panel that is not extended, so it hides the rarer loaders, the
    // environment group and the open source box.
    setFilterWidget(ModFilterWidget::create(&instance, false), FlameAPI::getModCategories(),
                    FlameAPI::loadModCategories);
}

} // namespace ResourceDownload
