// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/ResourceDownloadTask.h"

#include "core/AppServices.h"
#include "core/DisabledName.h"
#include "core/FileCopy.h"
#include "instances/BaseInstance.h"
#include "instances/ModTarget.h"
#include "modplatform/Hashing.h"
#include "modplatform/ResourceRecords.h"
#include "net/Download.h"
#include "net/NetJob.h"
#include "resources/ManagedFiles.h"
#include "resources/Mod.h"
#include "resources/PackFolderModels.h"
#include "resources/SameResource.h"

#include <QScopeGuard>

#include <map>
#include <sys/stat.h>

namespace V1 = Packwiz::V1;

namespace {

/// Removes folders from the file name, which the platforms don't check.
ModPlatform::IndexedVersion withoutFolder(ModPlatform::IndexedVersion version)
{
    version.fileName = version.fileName.section('/', -1);
    return version;
}

/// Creates a folder, but not its parents: if they are missing, the instance was deleted. Can be called in parallel.
bool makeFolder(const QString& path)
{
    return QDir().mkdir(path) || QFileInfo(path).isDir();
}

/// Whether the metadata belongs to this project. Ids are only unique on each platform.
bool isFromProject(const V1::Mod& record, const ModPlatform::IndexedPack& project)
{
    return record.isValid() && record.provider == project.provider && record.projectId == project.projectId;
}

/// Returns the mutex to hold while a file gets its final name. Names that can collide, such as "1.20.zip" and "1.20
/// (2).zip", share a mutex. Most others don't, so that downloads rarely wait for each other.
QMutex& mutexFor(const QString& fileName)
{
    static std::array<QMutex, 64> mutexes;
    return mutexes[qHash(fileName.section(" (", 0, 0).section('.', 0, 0).toLower()) % mutexes.size()];
}

/// Like `modIdsIn`, but reads each file only once, also when it is renamed. Each new mod is compared with all others
/// that are being installed at the same time.
QSet<QString> modIdsReadOnce(const QString& path)
{
    struct stat file = {};
    ::stat(FS::toFilesystemPath(path).c_str(), &file);
    const std::tuple key(file.st_dev, file.st_ino, file.st_size, file.st_mtim.tv_sec, file.st_mtim.tv_nsec);
    static std::map<decltype(key), QSet<QString>> knownIds;
    static QMutex mutex;
    {
        const QMutexLocker lock(&mutex);
        if (const auto known = knownIds.find(key); known != knownIds.end())
            return known->second;
    }
    const QSet<QString> ids = modIdsIn(path);
    const QMutexLocker lock(&mutex);
    return knownIds[key] = ids;
}

} // namespace

/// Installs the downloaded file and its metadata. Runs on worker threads, as writing metadata waits for the disk, and
/// may outlive the task. Replaces the old version in one step, so that a killed launcher leaves the old or the new one.
/// Files that the player has added or edited go to the trash immediately before that step.
///
/// File names in this class do not contain ".disabled", except for those that `find` returns.
class ResourceDownloadTask::Installation
{
public:
    Installation(const ResourceFolderModel& folder, const ModPlatform::IndexedPack& project,
                 const ModPlatform::IndexedVersion& version, bool isIndexed, const QString& oldFileName)
        : m_folder(folder.dir().path())
        , m_indexPath(folder.indexDir().path())
        , m_records(m_indexPath)
        , m_project(project)
        , m_managed(folder.instance() ? ManagedFiles::ofOfficialPack(*folder.instance()) : std::nullopt)
        , m_isIndexed(isIndexed)
        , m_isUpdate(!oldFileName.isEmpty())
        , m_wantedName(version.fileName)
        // Keeps the suffix, as readers need it. Disabled, so that no loader loads a file left by a killed launcher.
        , m_temporaryName(disabledName(FS::temporaryCopyName() + '.' + QFileInfo(m_wantedName).suffix()))
        , m_temporaryPath(m_folder.filePath(m_temporaryName))
        , m_record(V1::createModFormat(project, version))
        , m_oldFileName(oldFileName)
    {
        m_placeholder.emplace(m_folder.filePath(m_wantedName));
    }
    ~Installation() { QFile::remove(m_temporaryPath); }
    Installation(const Installation&) = delete;

    const QString& temporaryName() const { return m_temporaryName; }
    const QString& temporaryPath() const { return m_temporaryPath; }
    /// The final file name.
    const QString& fileName() const { return m_record.filename; }
    /// The file name of the previous version; empty when there was none.
    const QString& oldFileName() const { return m_oldFileName; }

    // The steps. Each returns an error message, or an empty string.
    QString writeRecordIfNew();
    QString syncToDisk() const;
    QString install(const ModIds& allInstalledModIds);

private:
    QString find(const QString& fileName) const;
    V1::Mod recordOf(const QString& fileName) const;
    QString findFileOfRecord(const QString& fileName) const;
    bool canReplace(const QString& fileName) const;
    QStringList findInstalledVersions(const ModIds& allInstalledModIds) const;
    QString findOldVersion(const QStringList& installedVersions = {}) const;
    QString writeRecord();
    QString putInPlaceWithRecord(const QString& path, const QStringList& oldFiles);
    QString replaceFiles(const QStringList& oldFiles, const QString& path) const;

    const QDir m_folder;
    const QString m_indexPath;
    const ResourceRecords m_records;
    const ModPlatform::IndexedPack m_project;
    const std::optional<ManagedFiles> m_managed; ///< files of the official pack, which are never replaced
    const bool m_isIndexed;
    const bool m_isUpdate; ///< whether the caller has named the file to replace
    const QString m_wantedName;
    const QString m_temporaryName;
    const QString m_temporaryPath; ///< stored, as another thread may be using `m_folder`
    V1::Mod m_record;
    QString m_oldFileName;
    QList<V1::Mod> m_folderRecords;         ///< the folder's metadata, read by each step
    std::optional<PSaveFile> m_placeholder; ///< keeps folder scans from deleting metadata whose file is missing
};

/// Returns the name on the disk, with ".disabled" if the file is disabled. Empty when there is no such file.
QString ResourceDownloadTask::Installation::find(const QString& fileName) const
{
    for (const QString& name : {fileName, disabledName(fileName)}) {
        if (!fileName.isEmpty() && m_folder.exists(name))
            return name;
    }
    return {};
}

/// Returns an invalid record when the file has no metadata.
V1::Mod ResourceDownloadTask::Installation::recordOf(const QString& fileName) const
{
    const auto found = std::ranges::find(m_folderRecords, fileName, &V1::Mod::filename);
    return found == m_folderRecords.end() ? V1::Mod() : *found;
}

/// Like `find`, but returns the file that the metadata belongs to: the player may have added an enabled file with the
/// name of a disabled one.
QString ResourceDownloadTask::Installation::findFileOfRecord(const QString& fileName) const
{
    const QString name = find(fileName);
    const QString twin = disabledName(fileName);
    const auto isIt = [this, record = recordOf(fileName)](const QString& file) {
        return ResourceRecords::hasRecordedHash(record, m_folder.filePath(file));
    };
    return name == fileName && m_folder.exists(twin) && !isIt(name) && isIt(twin) ? twin : name;
}

/// Whether the file is the same resource as the download.
bool ResourceDownloadTask::Installation::canReplace(const QString& fileName) const
{
    const QString name = find(fileName);
    return !name.isEmpty() && hasSameContentOrMods(m_folder.filePath(name), m_temporaryPath);
}

/// Returns the names of all installed files of the downloaded mod, whatever their origin. Skips files that the list has
/// already identified as other mods.
QStringList ResourceDownloadTask::Installation::findInstalledVersions(const ModIds& allInstalledModIds) const
{
    const QSet<QString> ids = modIdsReadOnce(m_temporaryPath);
    QStringList names;
    for (const QString& file : ids.isEmpty() ? QStringList() : m_folder.entryList(QDir::Files)) {
        const QString path = m_folder.filePath(file);
        const QString id = allInstalledModIds.value(enabledName(file));
        if ((!id.isEmpty() && !ids.contains(id)) || (m_managed && m_managed->isManaged(path)))
            continue;
        const QSet<QString> oldIds = modIdsReadOnce(path);
        if (!oldIds.isEmpty() && ids.contains(oldIds))
            names.append(enabledName(file));
    }
    return names;
}

/// Finds an installed file of the same project, or the same mod from elsewhere. Of several, prefers an enabled one, as
/// the game uses that.
QString ResourceDownloadTask::Installation::findOldVersion(const QStringList& installedVersions) const
{
    QStringList names = installedVersions;
    for (const V1::Mod& record : m_isIndexed ? m_folderRecords : QList<V1::Mod>()) {
        const bool hasItsTitle = record.name.compare(m_project.name, Qt::CaseInsensitive) == 0;
        if (isFromProject(record, m_project) || (hasItsTitle && canReplace(record.filename)))
            names.append(record.filename);
    }
    const auto rank = [this](const QString& name) {
        return std::tuple(m_folder.exists(name), !find(name).isEmpty(), isFromProject(recordOf(name), m_project),
                          name == m_wantedName);
    };
    const auto best = std::ranges::max_element(names, {}, rank);
    return best == names.end() ? QString() : *best;
}

/// Writes the metadata during the download. If the file replaces another, `putInPlaceWithRecord` writes it later.
QString ResourceDownloadTask::Installation::writeRecordIfNew()
{
    if (m_isUpdate)
        return {};
    const QMutexLocker lock(&mutexFor(m_wantedName));
    m_folderRecords = m_records.all();
    if (!find(m_wantedName).isEmpty() || recordOf(m_wantedName).isValid() || !findOldVersion().isEmpty())
        return {};
    return writeRecord();
}

QString ResourceDownloadTask::Installation::writeRecord()
{
    const QString reason = m_records.write(m_record, m_oldFileName);
    return reason.isEmpty() ? reason : tr("Could not write into %1: %2").arg(m_indexPath, reason);
}

QString ResourceDownloadTask::Installation::syncToDisk() const
{
    QFile file(m_temporaryPath);
    const QString reason = file.open(QFile::ReadOnly) ? FS::syncToDisk(file.handle()) : file.errorString();
    return reason.isEmpty() ? reason : tr("Could not write into %1: %2").arg(m_folder.filePath(m_wantedName), reason);
}

/// Moves the download into place, and deletes the file that it replaces.
QString ResourceDownloadTask::Installation::install(const ModIds& allInstalledModIds)
{
    // An abort would end the comparison of files early, and leave the old version beside the new one.
    const QScopedValueRollback<const IsAborted*> notAborted(currentIsAborted, nullptr);
    const QMutexLocker lock(&mutexFor(m_wantedName));
    // Reset before the task ends, as its listeners scan the folder at once. The destructor may run later.
    const auto end = qScopeGuard([this] { m_placeholder.reset(); });
    m_folderRecords = m_records.all();
    const QString missingFile = find(m_oldFileName).isEmpty() ? m_oldFileName : QString();
    if (!m_isUpdate || !missingFile.isEmpty())
        m_oldFileName = findOldVersion(findInstalledVersions(allInstalledModIds));
    m_record.filename = freeFileName(m_wantedName, [this](const QString& name) {
        const bool isOldVersion = name == m_oldFileName || isFromProject(recordOf(name), m_project);
        return find(name).isEmpty() || (isOldVersion && findFileOfRecord(name) == find(name)) || canReplace(name);
    });
    if (fileName() != m_wantedName)
        m_placeholder.emplace(m_folder.filePath(fileName()));

    const QString oldFile = findFileOfRecord(m_oldFileName);
    const QString namesake = find(fileName());
    const bool staysDisabled = m_isUpdate && isDisabledName(oldFile) && namesake != fileName();
    const QString path = m_folder.filePath(staysDisabled ? disabledName(fileName()) : fileName());
    if (const QString failure = putInPlaceWithRecord(path, {oldFile, namesake}); !failure.isEmpty())
        return failure;

    if (!missingFile.isEmpty() && missingFile != fileName())
        m_records.remove(missingFile);
    for (const QString& name : {oldFile, namesake}) {
        const QString oldPath = m_folder.filePath(name);
        std::error_code error;
        // On some disks, names that differ only in case are the same file.
        if (!name.isEmpty() &&
            !std::filesystem::equivalent(FS::toFilesystemPath(oldPath), FS::toFilesystemPath(path), error))
            QFile::remove(oldPath); // keeps folders, as players may have unpacked them there
    }
    return {};
}

/// Moves the file into place, and writes its metadata. On errors, changes nothing.
QString ResourceDownloadTask::Installation::putInPlaceWithRecord(const QString& path, const QStringList& oldFiles)
{
    // `writeRecordIfNew` has written the metadata of a new file, unless another download has taken the name since.
    const bool isRecordDue =
        m_isIndexed && (m_oldFileName != fileName() || V1::toText(recordOf(fileName())) != V1::toText(m_record));
    if (const QString failure = isRecordDue ? writeRecord() : QString(); !failure.isEmpty())
        return failure;
    const QString failure = replaceFiles(oldFiles, path);
    if (failure.isEmpty()) {
        if (!m_isIndexed)
            m_records.remove(fileName()); // the metadata of the previous file
    } else if (isRecordDue) {
        m_records.remove(fileName());
        for (const QString& name : {m_oldFileName, fileName()}) {
            V1::Mod old = recordOf(name);
            m_records.write(old);
        }
    }
    return failure;
}

/// Moves the file into place. Before that, moves those of the old files to the trash that the launcher cannot download
/// again, as the player has added or edited them. On errors, moves them back.
QString ResourceDownloadTask::Installation::replaceFiles(const QStringList& oldFiles, const QString& path) const
{
    QHash<QString, QString> trashed; // the paths in the trash, by the old ones
    QString failure;
    for (const QString& name : oldFiles) {
        const QString oldPath = m_folder.filePath(name);
        if (!QFileInfo(oldPath).isFile() || FS::haveSameContent(oldPath, m_temporaryPath) ||
            ResourceRecords::hasRecordedHash(recordOf(enabledName(name)), oldPath))
            continue;
        QString pathInTrash;
        if (FS::trash(oldPath, &pathInTrash)) {
            trashed.insert(oldPath, pathInTrash);
        } else if (QFileInfo::exists(oldPath)) { // otherwise another download has just replaced it
            failure = tr("Could not move %1 to the trash. Move or delete it yourself, and try again.").arg(oldPath);
            break;
        }
    }
    std::error_code error;
    if (failure.isEmpty())
        std::filesystem::rename(FS::toFilesystemPath(m_temporaryPath), FS::toFilesystemPath(path), error);
    if (error)
        failure = tr("Could not write into %1: %2").arg(path, QString::fromStdString(error.message()));
    if (!failure.isEmpty()) {
        for (auto file = trashed.cbegin(); file != trashed.cend(); ++file)
            FS::restoreFromTrash(file.value(), file.key());
    }
    return failure;
}

ResourceDownloadTask::ResourceDownloadTask(ModPlatform::IndexedPack::Ptr pack,
                                           const ModPlatform::IndexedVersion& version, ResourceFolderModel* folder,
                                           bool isIndexed, const QString& reason, const QString& oldFileName)
    : m_pack(std::move(pack))
    , m_version(withoutFolder(version))
    , m_folder(folder)
    , m_isIndexed(isIndexed)
    , m_reason(reason)
    , m_oldFileName(oldFileName)
{
    connect(folder, &QObject::destroyed, this, &Task::abort);
}

ResourceDownloadTask::~ResourceDownloadTask() = default;

const Resource* ResourceDownloadTask::findOldVersion() const
{
    return findInstalled([this](const Resource& it) {
        if (!m_oldFileName.isEmpty())
            return it.enabledFileName() == m_oldFileName;
        return m_isIndexed && it.metadata() && isFromProject(*it.metadata(), *m_pack);
    });
}

const Resource* ResourceDownloadTask::findSimilar() const
{
    return findInstalled(
        [this](const Resource& it) { return it.enabledFileName() == m_version.fileName || isSimilar(it); });
}

bool ResourceDownloadTask::isSimilar(const Resource& installed) const
{
    const auto isTitle = [this](const QString& name) { return name.compare(m_pack->name, Qt::CaseInsensitive) == 0; };
    const auto record = installed.metadata();
    return (record && (isFromProject(*record, *m_pack) || isTitle(record->name))) ||
           (qobject_cast<const Mod*>(&installed) && isTitle(installed.name()));
}

/// Finds an installed resource. Of several, prefers an enabled one, as the game uses that.
const Resource* ResourceDownloadTask::findInstalled(const std::function<bool(const Resource&)>& isMeant) const
{
    QList<Resource*> found = m_folder ? m_folder->installedResources() : QList<Resource*>();
    found.removeIf([&isMeant](const Resource* it) { return !isMeant(*it); });
    const auto rank = [this](const Resource* it) {
        return std::pair(it->enabled(), it->enabledFileName() == m_version.fileName);
    };
    const auto best = std::ranges::max_element(found, {}, rank);
    return best == found.end() ? nullptr : *best;
}

bool ResourceDownloadTask::abort()
{
    if (!m_steps.isEmpty())
        return m_steps.last()->abort(); // the other steps are then aborted, too
    if (isRunning())
        emitAborted();
    return true;
}

void ResourceDownloadTask::executeTask()
{
    setStatus(tr("Downloading resource:\n%1").arg(m_version.downloadUrl));
    if (!isRunning()) // a receiver may have aborted this task
        return;
    if (!m_folder) {
        emitAborted();
        return;
    }
    if (const QString failure = checkVersionAndCreateFolder(); !failure.isEmpty()) {
        emitFailed(failure);
        return;
    }
    m_installation = std::make_shared<Installation>(*m_folder, *m_pack, m_version, m_isIndexed, m_oldFileName);
    if (m_isIndexed) {
        const auto prepare = [files = m_installation] { return files->writeRecordIfNew(); };
        runStep(makeShared<FallibleTask>(prepare), &ResourceDownloadTask::install);
    }
    download();
}

ResourceDownloadTask::ModIds ResourceDownloadTask::allInstalledModIds() const
{
    ModIds ids;
    for (const Resource* resource : m_folder->installedResources()) {
        if (const auto* const mod = qobject_cast<const Mod*>(resource))
            ids.insert(mod->enabledFileName(), mod->details().mod_id);
    }
    return ids;
}

/// Returns the reason why the download cannot succeed, or an empty string.
QString ResourceDownloadTask::checkVersionAndCreateFolder() const
{
    if (m_version.downloadUrl.isEmpty()) { // only players may download it, but other mods can need it
        const QString text =
            tr("The author of %1 has blocked third-party launchers. You can download it yourself:\n%2");
        return text.arg(m_pack->name, m_pack->websiteUrl + "/download/" + m_version.fileId.toString());
    }
    if (!FS::isFileName(m_version.fileName))
        return tr("\"%1\" cannot be the name of a file.").arg(m_version.fileName);
    const QString folder = m_folder->dir().path();
    return makeFolder(folder) ? QString() : tr("Could not create the folder %1.").arg(folder);
}

void ResourceDownloadTask::runStep(const Task::Ptr& step, void (ResourceDownloadTask::*next)())
{
    m_steps.append(step);
    connect(step.get(), &Task::succeeded, this, [this, ended = step.get(), next] {
        m_steps.removeIf([ended](const Task::Ptr& it) { return it.get() == ended; });
        if (m_steps.isEmpty())
            (this->*next)();
    });
    connect(step.get(), &Task::failed, this, &ResourceDownloadTask::emitFailed);
    connect(step.get(), &Task::aborted, this, &ResourceDownloadTask::emitAborted);
    step->start();
}

void ResourceDownloadTask::download()
{
    const auto request = Net::ApiDownload::makeFile(QUrl(m_version.downloadUrl), m_installation->temporaryPath(),
                                                    Net::NetRequest::SkipSync, statisticsForModrinth());
    Hashing::addChecksum(*request, m_version.hashType, m_version.hash);
    const auto job = makeShared<NetJob>(tr("Resource download"), AppServices::instance()->network());
    job->setAskRetry(false); // there may be hundreds of these tasks, and each would ask
    job->addNetAction(request);
    connect(job.get(), &Task::progress, this, &Task::setProgress);
    connect(job.get(), &Task::details, this, &Task::setDetails);
    connect(job.get(), &Task::succeeded, this, [this] {
        m_isSyncing = true;
        emit diskSyncStarted();
    });
    runStep(job, &ResourceDownloadTask::install);
}

/// The data for Modrinth's statistics. Empty unless this is an instance of the game.
Net::ModrinthDownloadMeta ResourceDownloadTask::statisticsForModrinth() const
{
    const auto* game = dynamic_cast<const ModTarget*>(m_folder->instance());
    if (!game)
        return {};
    const auto loaders = game->modLoaders();
    return {m_reason, game->gameVersion().value_or(QString()),
            loaders.isEmpty() ? QString() : ModPlatform::getModLoaderAsString(loaders.first())};
}

/// Installs the file. An abort only takes effect before the first change.
void ResourceDownloadTask::install()
{
    const auto install = [files = m_installation, ids = allInstalledModIds()](const IsAborted& isAborted) {
        const QString failure = files->syncToDisk();
        return !failure.isEmpty() || isAborted() ? failure : files->install(ids);
    };
    runStep(makeShared<FallibleTask>(install), &ResourceDownloadTask::finish);
}

void ResourceDownloadTask::finish()
{
    if (qobject_cast<ShaderPackFolderModel*>(m_folder) && !m_installation->oldFileName().isEmpty())
        renameShaderConfig();
    abortStepsAndCleanUp();
    emitSucceeded();
}

/// Renames the settings of the shader pack, which the game stores in a file next to it.
void ResourceDownloadTask::renameShaderConfig()
{
    const QString oldName = m_installation->oldFileName() + ".txt";
    const QString newName = m_installation->fileName() + ".txt";
    const QDir folder = m_folder->dir();
    if (folder.exists(oldName) && !folder.exists(newName) &&
        !FS::move(folder.filePath(oldName), folder.filePath(newName)))
        logWarning(tr("Failed to rename shader config from '%1' to '%2'").arg(oldName, newName));
}

void ResourceDownloadTask::emitFailed(QString reason)
{
    if (m_installation) // players don't know the temporary name
        reason.replace(m_installation->temporaryName(), m_version.fileName);
    abortStepsAndCleanUp();
    Task::emitFailed(reason);
}

void ResourceDownloadTask::emitAborted()
{
    abortStepsAndCleanUp();
    Task::emitAborted();
}

void ResourceDownloadTask::abortStepsAndCleanUp()
{
    m_installation.reset();
    m_isSyncing = false;
    for (const Task::Ptr& step : std::exchange(m_steps, {})) {
        step->disconnect(this);
        step->abort();
    }
}
