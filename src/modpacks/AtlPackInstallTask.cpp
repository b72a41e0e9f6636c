// SPDX-License-Identifier: GPL-3.0-or-later
#include "modpacks/AtlPackInstallTask.h"

#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "core/FileSystem.h"
#include "core/StringUtils.h"
#include "formats/ArchiveReader.h"
#include "game/MinecraftInstance.h"
#include "game/PackProfile.h"
#include "meta/Version.h"
#include "modpacks/AtlPackList.h"
#include "modpacks/AtlUserInteractionSupport.h"
#include "modpacks/PackQuestions.h"
#include "net/Download.h"
#include "net/HttpMetaCache.h"
#include "net/NetJob.h"
#include "net/Sinks.h"
#include "tasks/WorkerTask.h"

#include <algorithm>

namespace ATLauncher {

namespace {

// Installs a pack in steps, each of which leaves its results in members for the later ones.
// `fetchVersion` must come first, as the other steps read `m_packVersion`. `downloadMods` then
// fills `m_files`, `m_jarMods` and `m_extraComponents`, `extractMods` puts the files into the
// staging folder on a worker thread, and `install` builds the instance from the components and jar
// mods. Downloads go through the cache, so the paths of files are known before they are there. A
// step that fails or is ended by the player stops the whole chain.
MetaEntryPtr cacheEntryOf(const QUrl& url)
{
    return AppServices::instance()->metacache()->entryOfLink("ATLauncherPacks", url);
}

// Without a digest the download is accepted unchecked. The algorithm is a parameter because the
// service gives SHA-1 for the configs but MD5 for mods.
Net::NetRequest::Ptr makeDownload(const QUrl& url, const MetaEntryPtr& entry, QCryptographicHash::Algorithm algorithm,
                                  const QString& digest)
{
    auto download = Net::ApiDownload::makeCached(url, entry);
    if (!digest.isEmpty())
        download->addValidator(new Net::ChecksumValidator(algorithm, digest));
    return download;
}

} // namespace

// `m_packSafeName` is made from the member, as the parameter has been moved from by then.
// `m_packName` must therefore stay declared before it.
PackInstallTask::PackInstallTask(UserInteractionSupport* support, QString packName, QString versionName,
                                 QWidget* parent)
    : ModpackTask(parent)
    , m_support(support)
    , m_packName(std::move(packName))
    , m_packSafeName(safePackName(m_packName))
    , m_versionName(std::move(versionName))
{
}

PackInstallTask::~PackInstallTask() = default;

std::unique_ptr<MinecraftInstance> PackInstallTask::createInstance()
{
    // The operators run the steps from left to right and stop at the first false. `fetchLibraries`
    // has to follow `downloadMods` and `loadComponents`, as it skips libraries that the components
    // found there already bring.
    if (!fetchVersion() || !installConfigs() || !downloadMods() || !extractMods() || !loadComponents() ||
        !fetchLibraries())
        return nullptr;
    return install();
}

QUrl PackInstallTask::versionUrl(const QString& file) const
{
    // The version is free text, so it is encoded to remain one part of the path: "1.0 beta/2"
    // becomes "1.0%20beta%2F2".
    const QString version = QUrl::toPercentEncoding(m_versionName);
    return QUrl(BuildConfig.atlDownloadBaseURL + "packs/" + m_packSafeName + "/versions/" + version + '/' + file);
}

bool PackInstallTask::fetchVersion()
{
    const auto read = [this](const QJsonObject& answer) { m_packVersion = loadVersion(answer); };
    if (!fetchJsonAndWait("ATLauncher::VersionFetch", versionUrl("Configs.json"), read))
        return false;

    const QString message = m_packVersion.messages.install;
    // The message needs no answer, but `ask` needs a result. Without one, the installation ends
    // here.
    const auto showMessage = [&] {
        m_support->displayMessage(message);
        return true;
    };
    if (!message.isEmpty() && !ask(showMessage))
        return false;
    // Null means that the installation has ended. A version whose data could not be loaded is
    // kept, and `fetchLibraries` copes with that.
    const VersionPtr game = loadComponent("net.minecraft", m_packVersion.minecraft);
    if (game)
        m_gameVersion = game;
    return game != nullptr;
}

bool PackInstallTask::installConfigs()
{
    if (m_packVersion.noConfigs)
        return true;
    setStatus(tr("Downloading configs..."));
    const QUrl url = versionUrl("Configs.zip");
    const MetaEntryPtr entry = cacheEntryOf(url);
    const auto job = makeShared<NetJob>(tr("Config download"), AppServices::instance()->network());
    job->addNetAction(makeDownload(url, entry, QCryptographicHash::Sha1, m_packVersion.configs.sha1));
    if (!runJob(job))
        return false;

    setStatus(tr("Extracting configs..."));
    const QString archive = entry->getFullPath();
    // The work runs on another thread, so it captures copies of the paths and not the task.
    const auto extraction =
        makeShared<WorkerTask<bool>>([archive, folder = gamePath()] { return unpack(archive, {}, folder); });
    if (!runPart(extraction, false))
        return false;
    // `runPart` tells whether the work ran to its end, `result()` whether the unpacking succeeded.
    // A failure here is only a warning, and the pack is installed without its configs, while
    // `extractMods` treats a failure as fatal.
    if (!extraction->result())
        logWarning(StringUtils::withReason(tr("The configuration of the pack could not be extracted."),
                                           BWRZip::whyUnreadable(archive)));
    return true;
}

bool PackInstallTask::downloadMods()
{
    const auto mods = chooseMods();
    // All types are checked before the first download, so that an unknown one costs no waiting.
    // The check stops at the first bad mod, whose message is the one shown.
    if (!mods || !std::all_of(mods->begin(), mods->end(), [this](const VersionMod& mod) { return checkTypes(mod); }))
        return false;
    setStatus(tr("Downloading mods..."));
    auto supplied = askForBlockedMods(*mods);
    if (!supplied)
        return false;
    const auto job = makeShared<NetJob>(tr("Mod download"), AppServices::instance()->network());
    for (const VersionMod& mod : *mods) { // in the pack's order, as later files replace earlier ones
        // `supplied` has one path for each browser mod, in the order of `mods`, so taking the
        // first keeps them paired. With A from the server and B and C from the browser, it is [B,
        // C]: A leaves it alone, then B and C take theirs.
        const QString path = mod.download == DownloadKind::Browser ? supplied->takeFirst() : addDownload(*job, mod);
        // An empty path means that the player did not find the mod, which is then left out. The
        // others are queued before their files exist, as the job only runs below.
        if (!path.isEmpty() && !queue(mod, path))
            return false;
    }
    return runJob(job);
}

std::optional<QList<VersionMod>> PackInstallTask::chooseMods()
{
    QList<VersionMod> mods = m_packVersion.mods;
    QList<VersionMod> optional = mods;
    optional.removeIf([](const VersionMod& mod) { return !mod.optional; });
    QStringList chosen;
    if (!optional.isEmpty()) {
        setStatus(tr("Selecting optional mods..."));
        // Copies the version, as the dialog can outlive this task.
        const auto answer =
            ask([&, version = m_packVersion] { return m_support->chooseOptionalMods(version, optional); });
        // No answer ends the installation. An empty answer is different: it installs the pack
        // without optional mods.
        if (!answer)
            return {};
        chosen = *answer;
    }
    // Required mods stay even though `chosen` does not name them. `isLeftOut` comes last, so its
    // warning appears only for mods that would otherwise be installed.
    mods.removeIf([&](const VersionMod& mod) {
        return !mod.client || (mod.optional && !chosen.contains(mod.name)) || isLeftOut(mod);
    });
    return mods;
}

/// Returns false and sets the error message when a type of the mod is unknown.
bool PackInstallTask::checkTypes(const VersionMod& mod)
{
    if (mod.download == DownloadKind::Unknown)
        m_errorMessage = tr("Unknown download type: %1").arg(mod.downloadText);
    else if (const auto type = findUnknownType(mod))
        m_errorMessage = tr("Unknown mod type: %1").arg(*type);
    // This relies on the message being empty beforehand. One left by an earlier step would make a
    // good mod fail.
    return m_errorMessage.isEmpty();
}

/// Returns the path of the file after the download.
QString PackInstallTask::addDownload(NetJob& job, const VersionMod& mod)
{
    // Links of the server kind are relative to the service's base address, others are complete.
    const QUrl url(mod.download == DownloadKind::Server ? BuildConfig.atlDownloadBaseURL + mod.url : mod.url);
    const MetaEntryPtr entry = cacheEntryOf(url);
    if (entry->md5sum != mod.md5) // the cached file is another one, so "not modified" would be wrong
        entry->markForRefetch();
    job.addNetAction(makeDownload(url, entry, QCryptographicHash::Md5, mod.md5));
    return entry->getFullPath();
}

/// Asks the player to download the mods that the service only offers in a browser. Returns the path of each, which is
/// empty if the player did not find the mod.
std::optional<QStringList> PackInstallTask::askForBlockedMods(const QList<VersionMod>& mods)
{
    QList<BlockedMod> blocked;
    for (const VersionMod& mod : mods) {
        if (mod.download == DownloadKind::Browser)
            blocked.append({.name = mod.file, .websiteUrl = mod.url, .hash = mod.md5});
    }
    // An empty list means that there is nothing to ask, whereas no value would end the
    // installation.
    if (blocked.isEmpty())
        return QStringList();
    qWarning() << "Blocked mods found, displaying mod list";
    const auto supplied = ask(
        [&] { return PackQuestions::current().askForBlockedMods(m_parent, tr("Blocked mods found"), blocked, "md5"); },
        tr("Unknown download type: %1").arg("browser"));
    if (!supplied)
        return {};
    qDebug() << "Post dialog blocked mods list:" << *supplied;
    QStringList paths;
    for (const BlockedMod& mod : *supplied) {
        if (!mod.matched)
            qDebug() << mod.name << "was not matched to a local file, skipping copy";
        // Unmatched mods must add an empty path and not be skipped, or `downloadMods` would give
        // the following mods the wrong files.
        paths += mod.matched ? mod.localPath : QString();
    }
    return paths;
}

/// Queues a downloaded mod. Forge is loaded as a component instead. Returns false to end the installation.
bool PackInstallTask::queue(const VersionMod& mod, const QString& localPath)
{
    // Forge returns before it reaches `m_files`, so its file is never placed. If a pack lists it
    // twice, the later version wins.
    if (mod.type == ModType::Forge) {
        const VersionPtr forge = loadComponent("net.minecraftforge", mod.version);
        if (forge)
            m_extraComponents["net.minecraftforge"] = forge;
        return forge != nullptr;
    }
    // The file is not there yet: `extractMods` copies it, and `install` then hands this path on.
    // The folder must match the one that `folderOf` returns for `Jar`.
    if (mod.type == ModType::Jar)
        m_jarMods += gamePath("jarmods/" + mod.file);
    m_files.append(toPackFile(mod, localPath, m_packVersion.minecraft));
    return true;
}

bool PackInstallTask::extractMods()
{
    if (m_files.isEmpty())
        return true;
    setStatus(tr("Extracting mods..."));
    // The worker gets its own copy of the list, so it shares no data with the task.
    const auto placing =
        makeShared<WorkerTask<bool>>([files = m_files, folder = gamePath()](const IsAborted& isAborted) {
            return placeFiles(files, folder, isAborted);
        });
    if (!runPart(placing, false))
        return false;
    // The reason is looked for in the staging folder, as a folder that cannot be written to also
    // makes the copying fail.
    if (!placing->result())
        m_errorMessage = StringUtils::withReason(tr("Failed to extract mods..."), FS::whyNotWritable(stagingFolder()));
    return placing->result();
}

std::unique_ptr<MinecraftInstance> PackInstallTask::install()
{
    auto instance = createEmptyInstance();
    PackProfile& components = *instance->getPackProfile();
    // This and `createPackComponent` set the error message themselves, so null is enough here.
    if (!createLibrariesComponent(components))
        return nullptr;
    components.setComponentVersion("net.minecraft", m_packVersion.minecraft, true);
    if (!m_loaderUid.isEmpty())
        components.setComponentVersion(m_loaderUid, m_loaderVersion);
    // These are set after the loader, so they win when both have the same uid. If the pack names a
    // Forge loader and also lists Forge as a mod, the mod's version stays.
    for (auto extra = m_extraComponents.cbegin(); extra != m_extraComponents.cend(); ++extra)
        components.setComponentVersion(extra.key(), (*extra)->descriptor());
    // In the pack's order, as files of later jar mods replace those of earlier ones.
    if (!m_jarMods.isEmpty() && !components.installJarMods(m_jarMods))
        logWarning(tr("Not all jar mods of the pack could be installed."));
    if (!createPackComponent(components))
        return nullptr;

    instance->setIconKey(iconKeyOr("default"));
    // The version's name is passed twice, as the service also addresses a version by its name.
    instance->setManagedPack("atlauncher", m_packSafeName, m_packName, m_versionName, m_versionName);
    return saveInstance(std::move(instance));
}

} // namespace ATLauncher
