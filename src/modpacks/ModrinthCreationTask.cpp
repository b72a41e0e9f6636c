// SPDX-License-Identifier: GPL-3.0-or-later
#include "modpacks/ModrinthCreationTask.h"

#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "core/DisabledName.h"
#include "core/StringUtils.h"
#include "game/PackProfile.h"
#include "modpacks/PackLoaders.h"
#include "modpacks/PackQuestions.h"
#include "net/Download.h"
#include "net/NetJob.h"
#include "net/Sinks.h"
#include "resources/EnsureMetadataTask.h"
#include "resources/Mod.h"

namespace {

// Installs a Modrinth pack from its index: the listed files are downloaded, and the override
// folders come from the archive. In an update, `keepUnchangedFiles` first drops from `m_pack` what
// the old version already installed, and `createInstance` then works on the rest.
// `chooseOptionalFiles` writes the final paths into `m_pack`, so it has to run before the
// downloads are created and before duplicates and metadata are handled. Steps that ask or wait can
// end the installation and leave this task deleted, so a false result is passed up at once.
bool isModrinthCdnUrl(const QUrl& address)
{
    return address.scheme() == "https" && address.host(QUrl::FullyDecoded) == BuildConfig.modrinthCDNHost;
}

/// Returns the project id from a URL of Modrinth, "/data/<project>/versions/<version>", or an empty text.
QString projectOf(const ModrinthIndex::File& file)
{
    // The path begins with a slash, so section 0 is empty: "/data/AB/versions/CD" splits into "",
    // "data", "AB", and section 2 is the project. Without any download, `value(0)` gives an empty
    // URL and so an empty text.
    const QString address = file.downloads.value(0).path();
    return address.startsWith("/data/") ? address.section('/', 2, 2) : QString();
}

/// Whether the installed file can stay. False if it was optional and is now required: the player may have left it out.
bool isUnchanged(const ModrinthIndex::File& installed, const ModrinthIndex::File& next)
{
    // The path counts too, because the same content at a new path still has to be put there. A
    // file that was required and is now optional stays; one that was optional and is now required
    // is installed again.
    return installed.hash == next.hash && installed.path == next.path && (!installed.isOptional || next.isOptional);
}

/// If the download fails, tries the second URL.
Net::Download::Ptr createDownloadWithFallback(NetJob* job, const ModrinthIndex::File& file, const QString& path,
                                              const Net::ModrinthDownloadMeta& statistics)
{
    qDebug() << "Will try to download" << file.downloads.first() << "to" << path;
    const auto download = Net::ApiDownload::makeFile(file.downloads.first(), path, {}, statistics);
    download->addValidator(new Net::ChecksumValidator(QCryptographicHash::Sha512, file.hash.toHex()));
    if (file.downloads.size() == 1)
        return download;
    // The copy holds a single URL, so the download created in the handler returns before it
    // connects a fallback of its own. With three URLs, the third is not tried.
    ModrinthIndex::File second = file;
    second.downloads = {file.downloads[1]};
    // The job is the context object, so the handler is gone when the job is, and the plain pointer
    // to it suffices. The replacement is added before the failed download reports success, so the
    // job still has work left at that moment.
    QObject::connect(download.get(), &Task::failed, job, [=, failed = download.get()] {
        job->addNetAction(createDownloadWithFallback(job, second, path, statistics));
        emit failed->succeeded(); // otherwise the job would retry the first URL
    });
    return download;
}

} // namespace

ModrinthCreationTask::ModrinthCreationTask(const ExtractedPack& pack)
    : PlatformPackTask(pack, "modrinth", "modrinth.index.json", "mrpack")
{
}

// These match the list names that `unpackOverrides` passes for its two folders. Change both
// together.
QStringList ModrinthCreationTask::overrideListNames() const
{
    return {"overrides", "client-overrides"};
}

// Reads the loaders of a recorded index without touching `m_pack`. An index that cannot be read
// only causes a log entry and yields no components.
AddedComponents::Pack ModrinthCreationTask::readPackComponents(const QString& recordsPath) const
{
    try {
        return {ModrinthIndex::load(recordsPath + "/modrinth.index.json").loaderVersions.keys(), {}};
    } catch (const Exception& e) {
        qWarning() << e.what();
        return {};
    }
}

bool ModrinthCreationTask::readIndex()
{
    try {
        // `load` either returns a complete index or throws, so after a failure `m_pack` still has
        // its former content.
        m_pack = ModrinthIndex::load(stagedIndex());
        return true;
    } catch (const Exception& e) {
        m_errorMessage = tr("Could not understand pack index:\n%1").arg(e.what());
        return false;
    }
}

// Returns the projects of the files to be installed, except those that also have a file that
// stays. It needs the new index in `m_pack` already. If the old index is unreadable, the list of
// installed files is empty, nothing is left out, and the update goes on with a warning.
std::optional<QSet<QString>> ModrinthCreationTask::keepUnchangedFiles(const QString& installedIndex)
{
    QList<ModrinthIndex::File> installedFiles;
    try {
        installedFiles = ModrinthIndex::load(installedIndex).files;
    } catch (const Exception& e) {
        logWarning(StringUtils::withReason(
            tr("Some files of the old version could not be looked up. They stay beside the new ones."), e.what()));
    }

    // This has to come before the loop over `m_pack.files`, which should see only the files that
    // will be installed.
    const QSet<QString> unchanged = leaveOutUnchanged(installedFiles);
    QSet<QString> replacedProjects;
    for (const ModrinthIndex::File& file : std::as_const(m_pack.files))
        replacedProjects += projectOf(file);
    for (const ModrinthIndex::File& file : std::as_const(installedFiles)) {
        const bool isKept = unchanged.contains(file.path);
        // An optional file is recorded under its disabled name, the one that `chooseOptionalFiles`
        // gives to a file that is not enabled.
        const QString place = file.isOptional ? disabledName(file.path) : file.path;
        m_installedFiles.add(place, projectOf(file),
                             isKept ? InstalledFiles::Next::Unchanged : InstalledFiles::Next::Unknown);
        // A project can have several files in a pack. If one stays and another is new, the project
        // must not count as replaced, or the file that stays would be affected as well.
        if (isKept)
            replacedProjects -= projectOf(file);
    }
    replacedProjects -= QString(); // files from elsewhere have no project, like some of the player's mods
    return replacedProjects;
}

/// Removes unchanged files from `m_pack`, and returns their paths. If all are unchanged, removes none.
QSet<QString> ModrinthCreationTask::leaveOutUnchanged(const QList<ModrinthIndex::File>& installedFiles)
{
    QSet<QString> unchanged;
    // Works on a copy, so that `m_pack` still has the full list if it turns out that nothing has
    // changed.
    QList<ModrinthIndex::File> changed = m_pack.files;
    for (const ModrinthIndex::File& file : installedFiles) {
        if (changed.removeIf([&file](const ModrinthIndex::File& next) { return isUnchanged(file, next); }) > 0)
            unchanged += file.path;
    }
    // With files A and B installed and the same two in the new index, `changed` ends up empty: the
    // list keeps both, the result is empty, and `createInstance` asks about optional files again.
    // If only B differs, the list becomes B and the result holds the path of A.
    m_isRepair = changed.isEmpty();
    if (m_isRepair)
        return {};
    m_pack.files = changed;
    return unchanged;
}

// Runs the steps in order and returns null as soon as one of them ends the installation. A new
// instance reads its index here; for an update, `m_pack` must be filled before, since reading it
// again would bring back the unchanged files.
std::unique_ptr<MinecraftInstance> ModrinthCreationTask::createInstance()
{
    const bool isNew = !overridesExisting();
    if ((isNew && !readIndex()) || !chooseOptionalFiles(isNew || m_isRepair))
        return nullptr;
    const Task::Ptr downloads = createDownloads(); // first, as a missing file would make the questions pointless
    if (!downloads || !unpackOverrides() || !promptForUntrustedMods(untrustedFiles()) || !confirmNameChange())
        return nullptr;
    // Comes after the overrides are unpacked and the player has agreed, and uses the paths that
    // `chooseOptionalFiles` has settled.
    for (const ModrinthIndex::File& file : std::as_const(m_pack.files))
        removeDuplicateOverride(file.path);
    setStatus(tr("Downloading mods..."));
    // The `&&` chain is the condition of the `?:`, so the instance is built only if all three
    // steps return true.
    return runJob(downloads) && ensureMetadata() && collectObsoleteFiles() ? buildInstance() : nullptr;
}

/// If `askPlayer` is false, optional files are only enabled if they are in the old version.
bool ModrinthCreationTask::chooseOptionalFiles(bool askPlayer)
{
    QStringList optional;
    for (const ModrinthIndex::File& file : std::as_const(m_pack.files)) {
        if (file.isOptional)
            optional += file.path;
    }
    // An empty list is an answer, while an empty optional means that the installation is over.
    // Starting with a list lets the function go on when no question is needed.
    std::optional<QStringList> chosen = QStringList();
    if (askPlayer && !optional.isEmpty())
        chosen = ask([&] { return PackQuestions::current().chooseOptionalFiles(m_parent, optional); });
    if (!chosen)
        return false;
    // Changes the entries in place, since later steps take the paths from `m_pack`. If the player
    // was asked and chose only "mods/a.jar", an optional "mods/b.jar" gets its disabled name and
    // is still downloaded.
    for (ModrinthIndex::File& file : m_pack.files) {
        const QString project = projectOf(file);
        if (!file.isOptional)
            file.path = m_installedFiles.installPathFor(file.path, project);
        else if (askPlayer ? !chosen->contains(file.path) : !m_installedFiles.isEnabled(file.path, project))
            file.path = disabledName(file.path);
    }
    return true;
}

/// Returns null, and sets an error message, if a file has an invalid path or no URL.
Task::Ptr ModrinthCreationTask::createDownloads()
{
    const Net::ModrinthDownloadMeta statistics{installed() ? "update" : "modpack", m_pack.gameVersion, loaderName()};
    const auto job = makeShared<NetJob>(tr("Mod Download Modrinth"), AppServices::instance()->network());
    for (const ModrinthIndex::File& file : std::as_const(m_pack.files)) {
        // Checked before `gamePath` turns the path into a download target. `checkGamePath` sets
        // the error message itself.
        if (!checkGamePath(file.path))
            return {};
        // `createDownloadWithFallback` takes the first URL without checking, so a file without one
        // has to be turned away here.
        if (file.downloads.isEmpty()) {
            m_errorMessage =
                tr("The file '%1' is missing a download link. This is invalid in the pack format.").arg(file.path);
            return {};
        }
        job->addNetAction(createDownloadWithFallback(job.get(), file, gamePath(file.path), statistics));
    }
    return job;
}

/// The name of the loader in the platform's download statistics.
QString ModrinthCreationTask::loaderName() const
{
    // If a pack names several loaders, the one that comes first in `packLoaders` is reported.
    // Without a loader the name is empty.
    const auto* const loader = std::find_if(std::begin(packLoaders), std::end(packLoaders),
                                            [this](const auto& it) { return m_pack.loaderVersions.contains(it.uid); });
    return loader == std::end(packLoaders) ? QString() : loader->name;
}

bool ModrinthCreationTask::unpackOverrides()
{
    const QDir staging(stagingFolder());
    // A folder that the archive lacks is passed as an empty text.
    const auto folder = [&staging](const char* name) { return staging.exists(name) ? name : QString(); };
    return unpack(
        {{folder("overrides"), "overrides", tr("Could not rename the overrides folder:\n%1").arg("overrides")},
         {folder("client-overrides"), "client-overrides",
          tr("Could not rename the client overrides folder:\n%1").arg("client overrides")}});
}

QStringList ModrinthCreationTask::untrustedFiles() const
{
    QStringList files;
    for (const ModrinthIndex::File& file : m_pack.files) {
        // One URL from elsewhere is enough to list the file, even if it is only the fallback,
        // since the download may end up there. A file without URLs would pass this test, but
        // `createDownloads` has already rejected it.
        if (!std::all_of(file.downloads.begin(), file.downloads.end(), &isModrinthCdnUrl))
            files += file.path;
    }
    return files;
}

/// An update keeps the name of the instance, except for a version in it, which the player may update.
bool ModrinthCreationTask::confirmNameChange()
{
    m_instanceName = name();
    // For a new instance both names are the same, so the function returns before it uses
    // `installed()` again.
    const QString oldName = installed() ? installed()->name() : m_instanceName;
    if (oldName == m_instanceName)
        return true;
    // This default applies when the old name does not contain the version: the instance keeps its
    // name and the player is not asked.
    std::optional<NameAnswer> answer = NameAnswer::KeepName;
    if (containsVersion(oldName, installed()->getManagedPackVersionName()))
        answer = ask([&]() -> std::optional<NameAnswer> {
            return InstanceQuestions::current().askForChangingInstanceName(m_parent, oldName, m_instanceName);
        });
    if (!answer)
        return false;
    if (answer == NameAnswer::KeepName)
        m_instanceName = oldName;
    return true;
}

/// Writes metadata files, with which single mods can be updated.
bool ModrinthCreationTask::ensureMetadata()
{
    // Owns the mods, while `modsByHash` only points to them. The pointers stay valid as the vector
    // grows, and the vector lives until the awaited task has ended.
    std::vector<std::unique_ptr<Mod>> mods;
    QHash<QString, Resource*> modsByHash;
    for (const ModrinthIndex::File& file : std::as_const(m_pack.files)) {
        if (!file.path.startsWith("mods/"))
            continue;
        mods.push_back(std::make_unique<Mod>(QFileInfo(gamePath(file.path))));
        mods.back()->setDetails({.mod_id = file.path}); // a file without an id would count as no mod
        modsByHash.insert(file.hash.toHex(), mods.back().get());
    }
    if (mods.empty())
        return true;
    // A failed lookup does not undo the installation; the result is false only when the
    // installation has to end.
    return runPartAllowingFailure(
        makeShared<EnsureMetadataTask>(modsByHash, gamePath("mods/.index"), ModPlatform::ResourceProvider::Modrinth));
}

std::unique_ptr<MinecraftInstance> ModrinthCreationTask::buildInstance()
{
    auto instance = createEmptyInstance();
    instance->setName(m_instanceName);
    PackProfile* const components = instance->getPackProfile();
    components->setComponentVersion("net.minecraft", m_pack.gameVersion, true);
    for (const PackLoader& loader : packLoaders) {
        if (const QString version = m_pack.loaderVersions.value(loader.uid); !version.isEmpty())
            components->setComponentVersion(loader.uid, version);
    }
    // Without a project id the pack is recorded under the instance's name and without ids.
    const bool isOnPlatform = !m_packId.isEmpty();
    instance->setIconKey(iconKeyOr(isOnPlatform ? "modrinth" : "default"));
    if (isOnPlatform)
        instance->setManagedPack("modrinth", m_packId, m_pack.name,
                                 m_versionId.isEmpty() ? m_pack.versionId : m_versionId, version());
    else
        instance->setManagedPack("modrinth", {}, name(), {}, {});
    // `components` belongs to the instance, so it has to be used before the instance is moved
    // away. If this step fails, nothing is saved.
    return keepAddedComponents(*components) ? saveInstance(std::move(instance)) : nullptr;
}
