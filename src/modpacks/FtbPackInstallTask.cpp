// SPDX-License-Identifier: GPL-3.0-or-later
#include "modpacks/FtbPackInstallTask.h"

#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "core/FileSystem.h"
#include "game/MinecraftInstance.h"
#include "game/PackProfile.h"
#include "modpacks/FlameFileResolvingTask.h"
#include "modpacks/PackLoaders.h"
#include "modpacks/PackQuestions.h"
#include "net/Download.h"
#include "net/NetJob.h"
#include "net/NetLogging.h"
#include "net/Sinks.h"

#include <algorithm>

namespace FTB {

namespace {

// Installs a pack version in a fixed order: fetch its manifest, find the missing URLs, have the
// player supply blocked files, download the rest, and build the instance. The steps share
// `m_version`, whose files get their URLs filled in along the way, and `m_blockedMods`. A file
// without a URL after resolving is either blocked or gone, and the download passes over it. This
// test selects the files to resolve, and must give the same answer when the request is made and
// when its results are read.
bool mustBeResolved(const PackFile& file)
{
    return !file.serveronly && file.url.isEmpty();
}

} // namespace

PackInstallTask::PackInstallTask(const Modpack& pack, QString versionName, QWidget* parent)
    : ModpackTask(parent), m_pack(pack), m_versionName(std::move(versionName))
{
    m_gameFolder = ".minecraft";
}

std::unique_ptr<MinecraftInstance> PackInstallTask::createInstance()
{
    // `&&` stops at the first step that fails, and each step relies on what the ones before it
    // stored. Blocked files are copied last, after the download has run.
    const bool isComplete =
        fetchManifest() && resolveMods() && askForBlockedMods() && downloadPack() && copyBlockedMods(m_blockedMods);
    return isComplete ? buildInstance() : nullptr;
}

bool PackInstallTask::fetchManifest()
{
    setStatus(tr("Getting the manifest..."));
    // The player's choice is known by name, but the address needs the id, so the name is looked up
    // in the summaries of the pack.
    const auto chosen = std::find_if(m_pack.versions.begin(), m_pack.versions.end(),
                                     [this](const VersionSummary& version) { return version.name == m_versionName; });
    if (chosen == m_pack.versions.end()) {
        m_errorMessage = tr("Failed to find pack version %1").arg(m_versionName);
        return false;
    }
    const QUrl url(BuildConfig.ftbAPIBaseURL + QString("/modpack/%1/%2").arg(m_pack.id).arg(chosen->id));
    return fetchJsonAndWait("FTB::VersionFetch", url,
                            [this](const QJsonObject& answer) { m_version = loadVersion(answer); });
}

/// Requests the missing URLs from CurseForge.
bool PackInstallTask::resolveMods()
{
    setStatus(tr("Resolving mods..."));
    Flame::Manifest wanted;
    for (const PackFile& file : std::as_const(m_version.files)) {
        if (!mustBeResolved(file))
            continue;
        const auto [project, id] = file.curseforge;
        // Ids that the service left out were read as 0, so this also catches files that have
        // neither a URL nor ids.
        if (id < 1) {
            m_errorMessage =
                tr("Invalid manifest: There's no information available to download the file '%1'!").arg(file.name);
            return false;
        }
        // The map is keyed by file id, so a file that the pack lists twice is requested once, and
        // both entries find the same result below.
        wanted.files[id].projectId = project;
        wanted.files[id].fileId = id;
    }
    const auto resolver = makeShared<Flame::FileResolvingTask>(wanted);
    if (!runPart(resolver))
        return false;

    const Flame::Manifest& resolved = resolver->resolvedManifest();
    for (PackFile& file : m_version.files) {
        if (!mustBeResolved(file))
            continue;
        // On a const map, `[]` returns a default record for an unknown id instead of inserting
        // one. Its empty file name leads to the warning below.
        const Flame::ManifestFile found = resolved.files[file.curseforge.file];
        // A file that is gone does not fail the installation; its URL stays empty, and
        // `downloadPack()` leaves it out.
        if (found.version.fileName.isEmpty())
            logWarning(tr("CurseForge does not have \"%1\" any more. The pack comes without it.").arg(file.name));
        else if (Flame::FileResolvingTask::isBlocked(found))
            addBlockedMod(found, file);
        else
            file.url = found.version.downloadUrl;
    }
    return true;
}

void PackInstallTask::addBlockedMod(const Flame::ManifestFile& found, const PackFile& file)
{
    BlockedMod mod = Flame::FileResolvingTask::toBlockedMod(found);
    mod.destinationFolder = file.path; // CurseForge does not tell where a resource pack goes
    // The hash from CurseForge is preferred, and the one in the pack's manifest is the fallback.
    if (mod.hash.isEmpty())
        mod.hash = file.sha1;
    m_blockedMods.append(mod);
}

bool PackInstallTask::askForBlockedMods()
{
    if (m_blockedMods.isEmpty())
        return true;
    qDebug() << "Blocked files found, displaying file list";
    const auto supplied = ask([this] {
        return PackQuestions::current().askForBlockedMods(m_parent, tr("Blocked files found"), m_blockedMods, "sha1");
    });
    // No value means that the question was not answered with a list, which ends the installation.
    if (!supplied)
        return false;
    m_blockedMods = *supplied;
    // Cleared for every entry, whatever the returned list had.
    for (BlockedMod& mod : m_blockedMods)
        mod.moveFromDownloads = false;
    qDebug() << "Post dialog blocked mods list:" << m_blockedMods;
    return true;
}

bool PackInstallTask::downloadPack()
{
    setStatus(tr("Downloading mods..."));
    QDir().mkpath(gamePath()); // otherwise the instance would use another game folder
    const auto job = makeShared<NetJob>(tr("Mod download"), AppServices::instance()->network(), 1);
    for (const PackFile& file : std::as_const(m_version.files)) {
        // An empty URL here belongs to a file that is blocked or gone, since `resolveMods()`
        // filled in the others.
        if (file.serveronly || file.url.isEmpty())
            continue;
        const QString place = FS::PathCombine(file.path, file.name);
        // The path comes from the manifest and is checked before use. The job starts only after
        // the loop, so a refused path stops the installation before any file is downloaded.
        if (!checkGamePath(place))
            return false;
        const QString path = gamePath(place);
        qDebug() << "Will try to download" << Net::loggableAddress(QUrl(file.url)) << "to" << path;
        const auto download = Net::Download::makeFile(QUrl(file.url), path, Net::NetRequest::AutoRetry);
        // Files without a checksum in the manifest are accepted as they arrive.
        if (!file.sha1.isEmpty())
            download->addValidator(new Net::ChecksumValidator(QCryptographicHash::Sha1, file.sha1));
        job->addNetAction(download);
    }
    return runJob(job);
}

std::unique_ptr<MinecraftInstance> PackInstallTask::buildInstance()
{
    setStatus(tr("Creating the instance..."));
    auto instance = createEmptyInstance();
    PackProfile* const components = instance->getPackProfile();
    const auto game = std::find_if(m_version.targets.begin(), m_version.targets.end(), [](const PackTarget& target) {
        return target.type == "game" && target.name == "minecraft";
    });
    // A manifest without a game target sets no game version here.
    if (game != m_version.targets.end())
        components->setComponentVersion("net.minecraft", game->version, true);
    for (const PackTarget& target : std::as_const(m_version.targets)) {
        // Targets of other types and loaders that are not known are ignored, so the instance is
        // then created without them.
        const PackLoader* const loader = target.type == "modloader" ? findPackLoader(target.name) : nullptr;
        if (loader)
            components->setComponentVersion(loader->uid, target.version);
    }
    // Files that the pack places in this folder have been downloaded by now, because
    // `createInstance()` builds the instance last.
    installJarMods(*components, gamePath("jarmods"));

    instance->setIconKey(iconKeyOr("default"));
    // Stores the ids of the pack and of the version, with their names, so that the instance stays
    // linked to both.
    instance->setManagedPack("ftb", QString::number(m_pack.id), m_pack.name, QString::number(m_version.id),
                             m_versionName);
    return saveInstance(std::move(instance));
}

} // namespace FTB
