// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/newinstance/ModrinthPage.h"

#include "core/BuildConfig.h"
#include "modplatform/ModrinthAPI.h"

// Adapts the shared project pack page to Modrinth by giving it the provider and the sort orders, a
// filter panel with the modpack categories, and messages for failed searches.
ModrinthPage::ModrinthPage(NewInstanceDialog* dialog, QWidget* parent)
    : ProjectPackPage(dialog, parent, ModPlatform::ResourceProvider::Modrinth, "ModrinthModpacks",
                      {{1, tr("Sort by Relevance")},
                       {2, tr("Sort by Total Downloads")},
                       {3, tr("Sort by Follows")},
                       {4, tr("Sort by Newest")},
                       {5, tr("Sort by Last Updated")}})
{
}

std::unique_ptr<ModFilterWidget> ModrinthPage::createFilterPanel() const
{
    auto panel = ModFilterWidget::create(nullptr, true);
    // The categories arrive in an answer that the callback parses, with "modpack" as the project
    // type.
    panel->loadCategories(ModrinthAPI::getModCategories(),
                          [](const QJsonDocument& answer) { return ModrinthAPI::loadCategories(answer, "modpack"); });
    return panel;
}

void ModrinthPage::reportSearchFailure(int code)
{
    // Codes other than 409 and -1 show no message here.
    if (code == 409) {
        const QString advice = tr("API version too old!\nPlease update %1!").arg(BuildConfig.displayName);
        // The page's name comes first, so the text starts with "Modrinth API version too old!".
        showError(displayName() + ' ' + advice);
    } else if (code == -1) {
        showError(tr("A network error occurred. Could not load modpacks."));
    }
}
