// SPDX-License-Identifier: GPL-3.0-or-later
#include "game/LibrariesTask.h"

#include "core/AppServices.h"
#include "game/MinecraftInstance.h"
#include "meta/LaunchProfile.h"

namespace {

/// All libraries in the order of their download. The last one is the main jar, or null when there is none.
QList<LibraryPtr> librariesOf(const LaunchProfile& profile)
{
    QList<LibraryPtr> libraries = profile.getLibraries() + profile.getNativeLibraries() + profile.getMavenFiles();
    for (const Agent& agent : profile.getAgents())
        libraries.append(agent.library);
    libraries.append(profile.getMainJar());
    return libraries;
}

/// Whether the files of a library are there. True for null: without a main jar, the game can be in another library.
bool hasAllFiles(const LibraryPtr& library, const RuntimeContext& context, const QString& localFolder)
{
    QStringList files;
    if (library)
        library->getApplicableFiles(context, files, files, files, files, localFolder);
    return std::all_of(files.begin(), files.end(), &Library::isIntact);
}

} // namespace

void FoldersTask::executeTask()
{
    if (QDir().mkpath(m_instance->gameRoot()))
        emitSucceeded();
    else
        emitFailed(tr("Failed to create folder for Minecraft binaries."));
}

void LibrariesTask::executeTask()
{
    setStatus(tr("Downloading required library files..."));
    qDebug() << m_instance->name() + ": downloading libraries";

    const auto* app = AppServices::instance();
    const RuntimeContext& context = m_instance->runtimeContext();
    const auto job = makeShared<NetJob>(tr("Libraries for instance %1").arg(m_instance->name()), app->network());
    QStringList missing;
    const auto addDownloads = [&](const QList<LibraryPtr>& libraries, const QString& localFolder) {
        for (const LibraryPtr& library : libraries) {
            if (m_mode == Net::Mode::Offline && hasAllFiles(library, context, localFolder))
                continue;
            if (!library)
                return false;
            for (const auto& request : library->getDownloads(context, app->metacache(), missing, localFolder))
                job->addNetAction(request);
        }
        return true;
    };

    const auto profile = m_instance->launchProfile();
    if (!addDownloads(librariesOf(*profile), m_instance->getLocalLibraryPath()) ||
        !addDownloads(profile->getJarMods(), m_instance->jarModsDir())) {
        emitFailed(tr("Null jar is specified in the metadata, aborting."));
        return;
    }
    if (!missing.isEmpty()) {
        emitFailed(
            tr("Some artifacts marked as 'local' are missing their files:\n%1\n\nYou need to either add the "
               "files, or removed the packages that require them.\nYou'll have to correct this problem manually.")
                .arg(missing.join('\n')));
        return;
    }

    connect(job.get(), &Task::succeeded, this, &LibrariesTask::emitSucceeded);
    connect(job.get(), &Task::failed, this, &LibrariesTask::jarlibFailed);
    startJob(job);
}

void LibrariesTask::jarlibFailed(const QString& reason)
{
    emitFailed(tr("Game update failed: it was impossible to fetch the required libraries.\nReason:\n%1").arg(reason));
}
