// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/InstallLoaderPage.h"

#include "core/AppServices.h"
#include "core/Version.h"
#include "game/PackProfile.h"
#include "meta/Index.h"
#include "meta/VersionList.h"

#include <utility>

// Sets up the filter, the empty text and the current version from the instance's profile, but
// leaves the list itself unloaded until the page is first opened.
InstallLoaderPage::InstallLoaderPage(const ModPlatform::ModLoader& loader, const PackProfile& profile)
    : m_loader(loader)
{
    const QString game = profile.getComponentVersion("net.minecraft");
    setEmptyString(tr("No versions are currently available for Minecraft %1").arg(game));
    setCurrentVersion(profile.getComponentVersion(loader.uid));
    // Without a minimum, the comparison is skipped. A game below the minimum gets a filter without
    // matches, which leaves the list empty.
    if (loader.minimumGameVersion && Version(game) < Version(loader.minimumGameVersion))
        setExactFilter(BaseVersionList::ParentGameVersionRole, "AAA"); // matches no version
    else
        setExactIfPresentFilter(BaseVersionList::ParentGameVersionRole, game);
}

void InstallLoaderPage::openedImpl()
{
    // The exchange returns the old flag: false at the first opening, true later. So the list is
    // initialized once per page.
    if (!std::exchange(m_loaded, true)) // the metadata index owns the list
        initialize(AppServices::instance()->metadataIndex()->get(m_loader.uid).get());
}
