// SPDX-License-Identifier: GPL-3.0-or-later
#include "game/VanillaCreationTask.h"

#include "core/FileSystem.h"
#include "core/INISettingsObject.h"
#include "game/MinecraftInstance.h"
#include "game/PackProfile.h"

std::unique_ptr<MinecraftInstance> VanillaCreationTask::createInstance()
{
    setStatus(tr("Creating instance from version %1").arg(m_version->name()));

    auto settings = std::make_unique<INISettingsObject>(FS::PathCombine(stagingFolder(), "instance.cfg"));
    settings->suspendSave();
    auto instance = std::make_unique<MinecraftInstance>(globalSettings(), std::move(settings), stagingFolder());

    PackProfile* const components = instance->getPackProfile();
    components->buildingFromScratch();
    components->setComponentVersion("net.minecraft", m_version->descriptor(), true);
    if (m_loaderVersion)
        components->setComponentVersion(m_loader, m_loaderVersion->descriptor());

    instance->setName(name());
    instance->setIconKey(iconKey());
    if (saveSettings(*instance))
        return instance;
    m_errorMessage = tr("The settings of the instance could not be saved.");
    return nullptr;
}
