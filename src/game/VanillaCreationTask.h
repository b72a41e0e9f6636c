// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "game/InstanceCreationTask.h"
#include "meta/BaseVersion.h"

/// Creates an instance with a version of the game, with or without a mod loader.
class VanillaCreationTask : public InstanceCreationTask
{
    Q_OBJECT

public:
    explicit VanillaCreationTask(BaseVersion::Ptr version) : m_version(std::move(version)) {}
    /// `loader` is the uid of the loader's component.
    VanillaCreationTask(BaseVersion::Ptr version, QString loader, BaseVersion::Ptr loaderVersion)
        : m_version(std::move(version)), m_loader(std::move(loader)), m_loaderVersion(std::move(loaderVersion))
    {
    }

protected:
    std::unique_ptr<MinecraftInstance> createInstance() override;

private:
    const BaseVersion::Ptr m_version;
    const QString m_loader;
    const BaseVersion::Ptr m_loaderVersion; ///< null without a loader
};
