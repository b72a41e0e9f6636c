// SPDX-License-Identifier: GPL-3.0-or-later
#include "game/LegacyFMLLibrariesTask.h"

#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "core/FileCopy.h"
#include "core/FileSystem.h"
#include "core/SettingsObject.h"
#include "core/StringUtils.h"
#include "formats/ArchiveReader.h"
#include "game/MinecraftInstance.h"
#include "game/PackProfile.h"
#include "game/VersionFilterData.h"
#include "meta/LaunchProfile.h"
#include "net/Download.h"
#include "net/HttpMetaCache.h"

QString LegacyFMLLibrariesTask::baseUrl()
{
    const QString chosen = AppServices::instance()->settings()->get("LegacyFMLLibsURLOverride").toString();
    return chosen.isEmpty() ? BuildConfig.legacyFMLLibsURL : chosen;
}

void LegacyFMLLibrariesTask::executeTask()
{
    const PackProfile& components = *m_instance->getPackProfile();
    const QStringList files = g_VersionFilterData.fmlLibraries.value(components.getComponentVersion("net.minecraft"));
    if (!m_instance->launchProfile()->hasTrait("legacyFML") || files.isEmpty()) {
        emitSucceeded();
        return;
    }

    setStatus(tr("Checking for FML libraries..."));
    m_missing.clear();
    if (components.getComponent("net.minecraftforge")) {
        for (const QString& file : files) {
            if (!Library::isIntact(FS::PathCombine(m_instance->libDir(), file)))
                m_missing.append(file);
        }
    }
    if (m_missing.isEmpty()) {
        emitSucceeded();
        return;
    }

    setStatus(tr("Downloading FML libraries..."));
    const auto* app = AppServices::instance();
    const auto job = makeShared<NetJob>("FML libraries", app->network());
    const QString base = baseUrl();
    for (const QString& file : std::as_const(m_missing)) {
        const MetaEntryPtr entry = app->metacache()->resolveEntry("fmllibs", file);
        if (!Library::isIntact(entry->getFullPath()))
            entry->markForRefetch();
        if (entry->stale && base.isEmpty()) {
            emitFailed(
                tr("This version of Forge needs more files, and there is no address to download them from:\n%1\n\n"
                   "Enter an address in the settings, or put the files into this folder:\n%2")
                    .arg(m_missing.join('\n'), m_instance->libDir()));
            return;
        }
        const auto request = Net::ApiDownload::makeCached(QUrl(base + file), entry, Net::NetRequest::MakeEternal);
        request->setFileCheck(&BWRZip::ArchiveReader::canOpen);
        job->addNetAction(request);
    }
    connect(job.get(), &Task::succeeded, this, &LegacyFMLLibrariesTask::fmllibsFinished);
    connect(job.get(), &Task::failed, this, &LegacyFMLLibrariesTask::fmllibsFailed);
    startJob(job);
}

void LegacyFMLLibrariesTask::fmllibsFinished()
{
    m_job.reset();
    setStatus(tr("Copying FML libraries into the instance..."));
    for (qsizetype i = 0; i < m_missing.size(); ++i) {
        setProgress(i, m_missing.size());
        const QString& file = m_missing[i];
        const QString target = FS::PathCombine(m_instance->libDir(), file);
        if (!FS::ensureFilePathExists(target)) {
            emitFailed(tr("Failed creating FML library folder inside the instance."));
            return;
        }
        const MetaEntryPtr entry = AppServices::instance()->metacache()->resolveEntry("fmllibs", file);
        if (const std::error_code error = FS::copyFile(entry->getFullPath(), target, {.overwrite = true})) {
            emitFailed(StringUtils::withReason(tr("Failed copying Forge/FML library: %1.").arg(file),
                                               qt_error_string(error.value())));
            return;
        }
    }
    setProgress(m_missing.size(), m_missing.size());
    emitSucceeded();
}

void LegacyFMLLibrariesTask::fmllibsFailed(const QString& reason)
{
    emitFailed(tr("Failed to download the following files:\n%1\n\nReason:%2\nPlease try again.")
                   .arg(m_job->getFailedFiles().join('\n'), reason));
}
