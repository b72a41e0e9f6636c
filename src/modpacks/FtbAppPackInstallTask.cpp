// SPDX-License-Identifier: GPL-3.0-or-later
#include "modpacks/FtbAppPackInstallTask.h"

#include "core/FileTree.h"
#include "core/StringUtils.h"
#include "game/MinecraftInstance.h"
#include "game/PackProfile.h"
#include "tasks/WorkerTask.h"

namespace FTBImportAPP {

// Imports an instance in two stages: its whole folder is copied into the new game folder by a
// worker, then `copySettings()` carries over the play time, Java arguments and component versions
// from `m_pack`. The settings are written only if the copy succeeded, and a null result means that
// the import failed or was stopped.
std::unique_ptr<MinecraftInstance> PackInstallTask::createInstance()
{
    setStatus(tr("Copying files..."));
    setProgress(1, 2);
    // The worker gets its own copies of both paths, so it does not touch this task's members.
    const auto copying =
        makeShared<WorkerTask<std::error_code>>([from = m_pack.path, to = gamePath()](const IsAborted& isAborted) {
            FS::copy copy(from, to);
            copy.setLinkedFolderHandling(FS::LinkedFolders::Enter).setFilesMayVanish(true).setAbort(isAborted)();
            return copy.osError();
        });
    if (!runPart(copying, false))
        return nullptr;
    if (const std::error_code error = copying->result()) {
        m_errorMessage =
            StringUtils::withReason(tr("Instance folder copy failed."), QString::fromStdString(error.message()));
        return nullptr;
    }
    return copySettings();
}

std::unique_ptr<MinecraftInstance> PackInstallTask::copySettings()
{
    setStatus(tr("Copying settings..."));
    setProgress(2, 2);
    auto instance = createEmptyInstance();
    SettingsObject& settings = *instance->settings();
    // From milliseconds to whole seconds: 90500 becomes 90.
    settings.set("totalTimePlayed", m_pack.totalPlayTime / 1000);
    // Without arguments of its own, the instance keeps following the global setting.
    if (!m_pack.jvmArgs.isEmpty()) {
        settings.set("OverrideJavaArgs", true);
        settings.set("JvmArgs", m_pack.jvmArgs);
    }

    PackProfile* const components = instance->getPackProfile();
    components->setComponentVersion("net.minecraft", m_pack.mcVersion, true);
    if (m_pack.loader)
        components->setComponentVersion(m_pack.loader->uid, m_pack.loaderVersion, true);
    instance->setIconKey(iconKeyOr("ftb_logo"));
    return saveInstance(std::move(instance));
}

} // namespace FTBImportAPP
