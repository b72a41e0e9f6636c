// SPDX-License-Identifier: GPL-3.0-or-later
#include "modpacks/ModrinthCreationTask.h"

#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "game/PackProfile.h"
#include "modpacks/PackLoaders.h"
#include "modpacks/PackQuestions.h"
#include "net/Download.h"
#include "net/NetJob.h"
#include "net/Sinks.h"
#include "resources/EnsureMetadataTask.h"
#include "resources/Mod.h"

namespace {

bool isOfModrinth(const QUrl& address)
{
    return address.scheme() == "https" && address.host(QUrl::FullyDecoded) == BuildConfig.modrinthCDNHost;
}

/// The id of the project, if the file lies at Modrinth: in "/data/<project>/versions/<version>".
QString projectOf(const ModrinthIndex::File& file)
{
    const QString path = file.downloads.value(0).path();
    return path.startsWith("/data/") ? path.section('/', 2, 2) : path;
}

QSet<QString> projectsOf(const QList<ModrinthIndex::File>& files)
{
    QSet<QString> projects;
    for (const ModrinthIndex::File& file : files)
        projects += projectOf(file);
    return projects;
}

/// One that fails gives way to a download from the second address.
Net::Download::Ptr createDownload(NetJob* job, const ModrinthIndex::File& file, const QString& path,
                                  const Net::ModrinthDownloadMeta& statistics)
{
    qDebug() << "Will try to download" << file.downloads.first() << "to" << path;
    const auto download = Net::ApiDownload::makeFile(file.downloads.first(), path, {}, statistics);
    download->addValidator(new Net::ChecksumValidator(QCryptographicHash::Sha512, file.hash.toHex()));
    if (file.downloads.size() == 1)
        return download;
    ModrinthIndex::File second = file;
    second.downloads = {file.downloads[1]};
    QObject::connect(download.get(), &Task::failed, job, [=, failed = download.get()] {
        job->addNetAction(createDownload(job, second, path, statistics));
        emit failed->succeeded(); // else the job tries it again
    });
    return download;
}

} // namespace

ModrinthCreationTask::ModrinthCreationTask(const ExtractedPack& pack)
    : PlatformPackTask(pack, "modrinth.index.json", "mrpack")
{
}

QStringList ModrinthCreationTask::overrideLists() const
{
    return {"overrides", "client-overrides"};
}

bool ModrinthCreationTask::readIndex()
{
    try {
        m_pack = ModrinthIndex::load(stagedIndex());
        return true;
    } catch (const Exception& e) {
        m_errorMessage = tr("Could not understand pack index:\n%1").arg(QString(e.what()));
        return false;
    }
}

bool ModrinthCreationTask::compareWithInstalled(const QString& installedIndex, const QDir& game)
{
    QList<ModrinthIndex::File> installedFiles;
    try {
        installedFiles = ModrinthIndex::load(installedIndex).files;
    } catch (const Exception& e) {
        logWarning(tr("Some files of the old version could not be looked up. They stay beside the new ones.\n%1")
                       .arg(QString(e.what())));
    }
    QSet<QString> installedVersions;
    for (const ModrinthIndex::File& file : std::as_const(installedFiles)) {
        installedVersions += file.downloads.value(0).path().section('/', 4, 4);
        if (!file.isOptional && hasDisabled(file.path))
            m_disabledProjects += projectOf(file);
    }
    const QSet<QString> allProjects = projectsOf(m_pack.files);
    const QList<ModrinthIndex::File> replaced = leaveOutUnchanged(installedFiles);
    const QSet<QString> newProjects = m_pack.files.isEmpty() ? allProjects : projectsOf(m_pack.files);
    if (!scheduleModsOfPlayer(game, newProjects, installedVersions))
        return false;
    for (const ModrinthIndex::File& file : m_pack.files.isEmpty() ? installedFiles : replaced) {
        if (!scheduleToDelete(m_parent, game, file.path, true))
            return false;
    }
    return true;
}

/// Such a file has the same content, and stays where it is, also when the pack has it elsewhere now. Returns the other
/// files of the old version.
QList<ModrinthIndex::File> ModrinthCreationTask::leaveOutUnchanged(QList<ModrinthIndex::File> installedFiles)
{
    m_pack.files.removeIf([&installedFiles](const ModrinthIndex::File& file) {
        const auto same = std::find_if(installedFiles.begin(), installedFiles.end(),
                                       [&file](const ModrinthIndex::File& old) { return old.hash == file.hash; });
        if (same == installedFiles.end())
            return false;
        qDebug() << "Removed file at" << file.path << "from list of downloads";
        installedFiles.erase(same);
        return true;
    });
    return installedFiles;
}

std::unique_ptr<MinecraftInstance> ModrinthCreationTask::createInstance()
{
    // An update that finds no file changed installs all of them anew.
    const bool isWhole = !overridesExisting() || m_pack.files.isEmpty();
    if ((isWhole && !readIndex()) || !settleOptionalFiles(isWhole))
        return nullptr;
    const Task::Ptr downloads = createDownloads(); // before anything is asked that would be in vain
    if (!downloads || !unpackOverrides() || !promptForUntrustedMods(untrustedFiles(), {"mods"}) || !chooseName())
        return nullptr;
    setStatus(tr("Downloading mods..."));
    return runJob(downloads) && ensureMetadata() ? setUpInstance() : nullptr;
}

/// An update brings them disabled, unless it brings all files. What the player has disabled stays so.
bool ModrinthCreationTask::settleOptionalFiles(bool asks)
{
    QStringList optional;
    for (const ModrinthIndex::File& file : std::as_const(m_pack.files)) {
        if (file.isOptional)
            optional += file.path;
    }
    std::optional<QStringList> chosen = QStringList();
    if (asks && !optional.isEmpty())
        chosen = ask([&] { return PackQuestions::current().chooseOptionalFiles(m_parent, optional); });
    if (!chosen)
        return false;
    for (ModrinthIndex::File& file : m_pack.files) {
        if (file.isOptional ? !chosen->contains(file.path) : m_disabledProjects.contains(projectOf(file)))
            file.path += ".disabled";
    }
    return true;
}

/// Null, with an error message, when a file cannot be had.
Task::Ptr ModrinthCreationTask::createDownloads()
{
    const Net::ModrinthDownloadMeta statistics{installed() ? "update" : "modpack", m_pack.gameVersion, loaderName()};
    const auto job = makeShared<NetJob>(tr("Mod Download Modrinth"), AppServices::instance()->network());
    for (const ModrinthIndex::File& file : std::as_const(m_pack.files)) {
        if (!isInGame(gamePath(), file.path))
            return {};
        if (file.downloads.isEmpty()) {
            m_errorMessage =
                tr("The file '%1' is missing a download link. This is invalid in the pack format.").arg(file.path);
            return {};
        }
        job->addNetAction(createDownload(job.get(), file, gamePath(file.path), statistics));
    }
    return job;
}

/// As the platform's statistics want it.
QString ModrinthCreationTask::loaderName() const
{
    const auto* const loader = std::find_if(std::begin(packLoaders), std::end(packLoaders),
                                            [this](const auto& it) { return m_pack.loaderVersions.contains(it.uid); });
    return loader == std::end(packLoaders) ? QString() : loader->name;
}

bool ModrinthCreationTask::unpackOverrides()
{
    const QDir staging(stagingFolder());
    QList<Overrides> overrides;
    if (staging.exists("overrides"))
        overrides += {"overrides", "overrides", tr("Could not rename the overrides folder:\n%1").arg("overrides")};
    if (staging.exists("client-overrides"))
        overrides += {"client-overrides", "client-overrides",
                      tr("Could not rename the client overrides folder:\n%1").arg("client overrides")};
    return unpack(overrides);
}

QStringList ModrinthCreationTask::untrustedFiles() const
{
    QStringList files;
    for (const ModrinthIndex::File& file : m_pack.files) {
        if (!std::all_of(file.downloads.begin(), file.downloads.end(), &isOfModrinth))
            files += file.path;
    }
    return files;
}

/// An update keeps the name of the instance, but for the version in it.
bool ModrinthCreationTask::chooseName()
{
    m_instanceName = name();
    const QString oldName = installed() ? installed()->name() : m_instanceName;
    if (oldName == m_instanceName)
        return true;
    std::optional<NameAnswer> answer = NameAnswer::KeepName;
    if (oldName.contains(installed()->getManagedPackVersionName()))
        answer = ask([&]() -> std::optional<NameAnswer> {
            return InstanceQuestions::current().askForChangingInstanceName(m_parent, oldName, m_instanceName);
        });
    if (!answer)
        return false;
    if (answer == NameAnswer::KeepName)
        m_instanceName = oldName;
    return true;
}

/// Where the mods came from, so that they can be updated one by one.
bool ModrinthCreationTask::ensureMetadata()
{
    std::vector<std::unique_ptr<Mod>> mods;
    QHash<QString, Resource*> modsByHash;
    for (const ModrinthIndex::File& file : std::as_const(m_pack.files)) {
        if (!file.path.startsWith("mods/"))
            continue;
        mods.push_back(std::make_unique<Mod>(QFileInfo(gamePath(file.path))));
        mods.back()->setDetails({.mod_id = file.path}); // without one it would count as no mod
        modsByHash.insert(file.hash.toHex(), mods.back().get());
    }
    return mods.empty() || tryToRun(makeShared<EnsureMetadataTask>(modsByHash, gamePath("mods/.index"),
                                                                   ModPlatform::ResourceProvider::Modrinth));
}

std::unique_ptr<MinecraftInstance> ModrinthCreationTask::setUpInstance()
{
    auto instance = beginInstance();
    instance->setName(m_instanceName);
    PackProfile* const components = instance->getPackProfile();
    components->setComponentVersion("net.minecraft", m_pack.gameVersion, true);
    for (const PackLoader& loader : packLoaders) {
        if (const QString version = m_pack.loaderVersions.value(loader.uid); !version.isEmpty())
            components->setComponentVersion(loader.uid, version);
    }
    const bool isOnPlatform = !m_packId.isEmpty();
    instance->setIconKey(iconKeyOr(isOnPlatform ? "modrinth" : "default"));
    if (isOnPlatform)
        instance->setManagedPack("modrinth", m_packId, m_pack.name,
                                 m_versionId.isEmpty() ? m_pack.versionId : m_versionId, version());
    else
        instance->setManagedPack("modrinth", {}, name(), {}, {});
    return endInstance(std::move(instance));
}
