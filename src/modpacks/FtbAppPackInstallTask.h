// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modpacks/FtbAppInstance.h"
#include "modpacks/ModpackTask.h"

namespace FTBImportAPP {

/// Makes an instance from a copy of one of the FTB App.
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
