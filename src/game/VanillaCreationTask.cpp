// SPDX-License-Identifier: GPL-3.0-or-later
#include "game/VanillaCreationTask.h"

#include "game/MinecraftInstance.h"
#include "game/PackProfile.h"

// Builds an instance from an empty one by setting the game's version, then the loader's if there
// is one.
std::unique_ptr<MinecraftInstance> VanillaCreationTask::createInstance()
{
    setStatus(tr("Creating instance from version %1").arg(m_version->name()));

    auto instance = createEmptyInstance();
    PackProfile* const components = instance->getPackProfile();
    components->setComponentVersion("net.minecraft", m_version->descriptor(), true);
    if (m_loaderVersion)
        components->setComponentVersion(m_loader, m_loaderVersion->descriptor());
    instance->setIconKey(iconKey());
    // Hands the instance over, so its components and icon have to be set by now.
    return saveInstance(std::move(instance));
}
