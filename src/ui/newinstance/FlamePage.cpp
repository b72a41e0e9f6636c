// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/newinstance/FlamePage.h"

#include "core/BuildConfig.h"
#include "instances/InstanceTask.h"
#include "modplatform/FlameAPI.h"

// Adapts the shared project page to the modpacks of CurseForge. The constructor hands over the
// platform and the sort orders, each a number with its label. The overrides add a filter panel
// with categories, take the version out of the base class's suggestion and supply a note about
// blocked downloads.
FlamePage::FlamePage(NewInstanceDialog* dialog, QWidget* parent)
    : ProjectPackPage(dialog, parent, ModPlatform::ResourceProvider::CurseForge, "FlamePacks",
                      {{1, tr("Sort by Featured")},
                       {2, tr("Sort by Popularity")},
                       {3, tr("Sort by Last Updated")},
                       {4, tr("Sort by Name")},
                       {5, tr("Sort by Author")},
                       {6, tr("Sort by Total Downloads")}})
{
}

std::unique_ptr<ModFilterWidget> FlamePage::createFilterPanel() const
{
    auto panel = ModFilterWidget::create(nullptr, false);
    // The categories requested are those of modpacks, although the function passed along to read
    // them is named after mods.
    panel->loadCategories(FlameAPI::getCategories(ModPlatform::ResourceType::Modpack), FlameAPI::loadModCategories);
    return panel;
}

/// Names the instance after the pack alone, without its version.
PackPage::Suggestion FlamePage::suggest(const QVariant& versionId)
{
    Suggestion suggestion = ProjectPackPage::suggest(versionId);
    // Only the version text is cleared. The rest of the suggestion stays as the base class built
    // it.
    suggestion.version.clear();
    return suggestion;
}

QString FlamePage::note() const
{
    return tr("Note: CurseForge allows creators to block access to third-party tools like %1. As such, you may need to "
              "manually download some mods to be able to install a modpack.")
        .arg(BuildConfig.displayName);
}
