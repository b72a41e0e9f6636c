// SPDX-License-Identifier: GPL-3.0-or-later
// The functions of `MinecraftInstance` for the lists of mods, packs and worlds.
#include "core/SettingsObject.h"
#include "game/MinecraftInstance.h"
#include "resources/ModFolderModel.h"
#include "resources/PackFolderModels.h"
#include "resources/WorldList.h"

// Gives out the instance's lists of mods, packs and worlds, each built when first needed. Most
// accessors below only name a member and a folder and leave the rest to this template. The
// instance owns the lists, and callers borrow them. Indexing is on unless the global settings
// disable mod metadata, and also when there are no global settings. Folder and indexing are fixed
// at creation, so later changes do not reach an existing list through this call.
template <typename List>
List* MinecraftInstance::getOrCreateList(std::unique_ptr<List>& list, const QString& folder, bool createFolder)
{
    if (!list) {
        const bool isIndexed = !m_globalSettings || !m_globalSettings->get("ModMetadataDisabled").toBool();
        list = std::make_unique<List>(QDir(folder), this, isIndexed, createFolder);
    }
    return list.get();
}

ModFolderModel* MinecraftInstance::loaderModList()
{
    return getOrCreateList(m_loaderMods, modsRoot());
}

ModFolderModel* MinecraftInstance::coreModList()
{
    return getOrCreateList(m_coreMods, coreModsDir());
}

ModFolderModel* MinecraftInstance::nilModList()
{
    // Passes false so that asking for this list does not create its folder.
    return getOrCreateList(m_nilMods, nilModsDir(), false);
}

ResourcePackFolderModel* MinecraftInstance::resourcePackList()
{
    return getOrCreateList(m_resourcePacks, resourcePacksDir());
}

TexturePackFolderModel* MinecraftInstance::texturePackList()
{
    return getOrCreateList(m_texturePacks, texturePacksDir());
}

ShaderPackFolderModel* MinecraftInstance::shaderPackList()
{
    return getOrCreateList(m_shaderPacks, shaderPacksDir());
}

DataPackFolderModel* MinecraftInstance::dataPackList()
{
    // The setting is read on each call, so the result is null while it is off, even if a list
    // exists.
    return settings()->get("GlobalDataPacksEnabled").toBool() ? getOrCreateList(m_dataPacks, dataPacksDir()) : nullptr;
}

/// Called when the folder of the data packs has changed. Deletes the list later, as a page may still show it.
void MinecraftInstance::forgetDataPackList()
{
    if (m_dataPacks)
        m_dataPacks.release()->deleteLater();
}

WorldList* MinecraftInstance::worldList()
{
    if (!m_worlds)
        m_worlds = std::make_unique<WorldList>(worldDir(), this);
    return m_worlds.get();
}

QList<ResourceFolderModel*> MinecraftInstance::resourceLists()
{
    return {loaderModList(),   coreModList(),    nilModList(),  resourcePackList(),
            texturePackList(), shaderPackList(), dataPackList()};
}
