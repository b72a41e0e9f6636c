// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modpacks/FtbAppInstance.h"
#include "modpacks/ModpackTask.h"

namespace FTBImportAPP {

/// Imports an instance of the FTB App, by copying it.
class PackInstallTask : public ModpackTask
{
    Q_OBJECT

public:
    explicit PackInstallTask(Modpack pack) : m_pack(std::move(pack)) {}

protected:
    std::unique_ptr<MinecraftInstance> createInstance() override;

private:
    std::unique_ptr<MinecraftInstance> copySettings();

    const Modpack m_pack;
};

} // namespace FTBImportAPP
