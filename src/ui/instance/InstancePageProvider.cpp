// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/InstancePageProvider.h"

#include "core/FileSystem.h"
#include "game/MinecraftInstance.h"
#include "resources/ModFolderModel.h"
#include "resources/PackFolderModels.h"
#include "ui/instance/LogPage.h"
#include "ui/instance/ManagedPackPage.h"
#include "ui/instance/ModFolderPage.h"
#include "ui/instance/NotesPage.h"
#include "ui/instance/OtherLogsPage.h"
#include "ui/instance/PackPages.h"
#include "ui/instance/ScreenshotsPage.h"
#include "ui/instance/ServersPage.h"
#include "ui/instance/VersionPage.h"
#include "ui/instance/WorldListPage.h"
#include "ui/settings/InstanceSettingsPage.h"

// Builds the pages for an instance, in the order in which they are appended. The log, the notes
// and the other logs exist for each kind of instance, while the rest need a MinecraftInstance. A
// call creates new pages and the provider keeps no pointer to them, so the caller has to take them
// over.
QList<BasePage*> InstancePageProvider::getPages()
{
    QList<BasePage*> pages{new LogPage(m_instance)};
    // Null for another kind of instance, which skips both blocks below.
    auto* const game = qobject_cast<MinecraftInstance*>(m_instance);
    if (game) {
        pages.append(new VersionPage(game));
        pages.append(ManagedPackPage::createPage(game, game->getManagedPackType()));
        auto* mods = new ModFolderPage(game, game->loaderModList());
        // The "%1" is passed on as it stands, since no arg() fills it here.
        mods->setFileFilter("%1 (*.zip *.jar *.litemod *.nilmod)");
        pages.append(mods);
        pages.append(new CoreModFolderPage(game, game->coreModList()));
        pages.append(new NilModFolderPage(game, game->nilModList()));
        pages.append(new ResourcePackPage(game, game->resourcePackList()));
        pages.append(new GlobalDataPackPage(game));
        pages.append(new TexturePackPage(game, game->texturePackList()));
        pages.append(new ShaderPackPage(game, game->shaderPackList()));
    }
    // Placed between the two blocks to keep the order of pages, which is why `game` is tested
    // twice.
    pages.append(new NotesPage(m_instance));
    if (game) {
        pages.append(new WorldListPage(game, game->worldList()));
        pages.append(new ServersPage(game));
        pages.append(new ScreenshotsPage(FS::PathCombine(game->gameRoot(), "screenshots")));
        pages.append(new InstanceSettingsPage(game));
    }
    // The title is a function, so tr() runs when it is called and gives the text in the language
    // of that moment.
    pages.append(new OtherLogsPage("logs", [] { return tr("Other Logs"); }, "Other-Logs", m_instance));
    return pages;
}

QString InstancePageProvider::dialogTitle()
{
    return tr("Edit Instance (%1)").arg(m_instance->name());
}
