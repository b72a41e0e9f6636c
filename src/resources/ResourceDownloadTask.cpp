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
bool isOf(const V1::Mod& record, const ModPlatform::IndexedPack& project)
{
    return record.isValid() && record.provider == project.provider && record.projectId == project.projectId;
}

/// Locked while a file chooses and takes its name. Names that can become the same, such as "1.20.zip" and "1.20
/// (2).zip", share a mutex; most others don't, as writing metadata waits for the disk.
QMutex& mutexFor(const QString& fileName)
{
    static std::array<QMutex, 64> mutexes;
    return mutexes[qHash(fileName.section(" (", 0, 0).section('.', 0, 0).toLower()) % mutexes.size()];
}

} // namespace

/// Installs the downloaded file and its metadata. Runs on worker threads, as writing metadata waits for the disk, and
/// may outlive the task. Replaces the old version in one step, so that a killed launcher leaves the old or the new one.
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
        // The suffix tells how to read the file. Disabled, as no loader may load what a killed launcher has left.
        , m_hiddenName(disabledName(FS::nameForCopy() + '.' + QFileInfo(m_wantedName).suffix()))
        , m_hiddenPath(m_folder.filePath(m_hiddenName))
        , m_record(V1::createModFormat(project, version))
        , m_oldFileName(oldFileName)
    {
        m_announcement.emplace(m_folder.filePath(m_wantedName));
    }
    ~Installation() { QFile::remove(m_hiddenPath); }
    Installation(const Installation&) = delete;

    const QString& hiddenName() const { return m_hiddenName; }
    /// The temporary path of the download.
    const QString& hiddenPath() const { return m_hiddenPath; }
    /// The final file name.
    const QString& fileName() const { return m_record.filename; }
    /// The file name of the previous version; empty when there was none.
    const QString& oldFileName() const { return m_oldFileName; }

    // The steps. Each returns an error message, or an empty string.
    QString prepareRecord();
    QString waitForDisk() const;
    QString install(const ModIds& listedIds);

private:
    QString find(const QString& fileName) const;
    V1::Mod recordOf(const QString& fileName) const;
    QString findRecorded(const QString& fileName) const;
    bool isSame(const QString& fileName) const;
    QStringList findSameMods(const ModIds& listedIds) const;
    QString findOldVersion(const QStringList& sameMods = {}) const;
    QString writeRecord();
    QString putInPlace(const QString& path);

    const QDir m_folder;
    const QString m_indexPath;
    const ResourceRecords m_records;
    const ModPlatform::IndexedPack m_project;
    const std::optional<ManagedFiles> m_managed; ///< never replaced
    const bool m_isIndexed;
    const bool m_isUpdate; ///< whether a given file is replaced
    const QString m_wantedName;
    const QString m_hiddenName;
    const QString m_hiddenPath; ///< stored, as another thread may be using `m_folder`
    V1::Mod m_record;
    QString m_oldFileName;
    QList<V1::Mod> m_known;                  ///< the folder's metadata, read by each step
    std::optional<PSaveFile> m_announcement; ///< keeps folder scans from deleting metadata whose file is missing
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
    const auto found = std::ranges::find(m_known, fileName, &V1::Mod::filename);
    return found == m_known.end() ? V1::Mod() : *found;
}

/// Like `find`, but returns the file that the metadata belongs to: the player may have added an enabled file with the
/// name of a disabled one.
QString ResourceDownloadTask::Installation::findRecorded(const QString& fileName) const
{
    const QString name = find(fileName);
    const QString twin = disabledName(fileName);
    const auto isIt = [this, record = recordOf(fileName)](const QString& file) {
        return ResourceRecords::isAbout(record, m_folder.filePath(file));
    };
    return name == fileName && m_folder.exists(twin) && !isIt(name) && isIt(twin) ? twin : name;
}

/// Whether the file is the same resource as the download.
bool ResourceDownloadTask::Installation::isSame(const QString& fileName) const
{
    const QString name = find(fileName);
    return !name.isEmpty() && isSameResource(m_folder.filePath(name), m_hiddenPath);
}

/// Finds the files of the downloaded mod, whatever their names and origins. Does not read those that the list knows to
/// be other mods.
QStringList ResourceDownloadTask::Installation::findSameMods(const ModIds& listedIds) const
{
    const QSet<QString> ids = modIdsIn(m_hiddenPath);
    QStringList names;
    for (const QString& file : ids.isEmpty() ? QStringList() : m_folder.entryList(QDir::Files)) {
        const QString path = m_folder.filePath(file);
        const QString id = listedIds.value(enabledName(file));
        if ((!id.isEmpty() && !ids.contains(id)) || (m_managed && m_managed->isManaged(path)))
            continue;
        const QSet<QString> oldIds = modIdsIn(path);
        if (!oldIds.isEmpty() && ids.contains(oldIds))
            names.append(enabledName(file));
    }
    return names;
}

/// Finds an installed file of the same project, or the same mod from elsewhere. Of several, prefers an enabled one, as
/// the game uses that.
QString ResourceDownloadTask::Installation::findOldVersion(const QStringList& sameMods) const
{
    QStringList names = sameMods;
    for (const V1::Mod& record : m_isIndexed ? m_known : QList<V1::Mod>()) {
        const bool hasItsTitle = record.name.compare(m_project.name, Qt::CaseInsensitive) == 0;
        if (isOf(record, m_project) || (hasItsTitle && isSame(record.filename)))
            names.append(record.filename);
    }
    const auto rank = [this](const QString& name) {
        return std::tuple(m_folder.exists(name), !find(name).isEmpty(), isOf(recordOf(name), m_project),
                          name == m_wantedName);
    };
    const auto best = std::ranges::max_element(names, {}, rank);
    return best == names.end() ? QString() : *best;
}

/// Writes the metadata of a new file during the download. If the file replaces another, `putInPlace` does that.
QString ResourceDownloadTask::Installation::prepareRecord()
{
    if (m_isUpdate)
        return {};
    const QMutexLocker lock(&mutexFor(m_wantedName));
    m_known = m_records.all();
    if (!find(m_wantedName).isEmpty() || recordOf(m_wantedName).isValid() || !findOldVersion().isEmpty())
        return {};
    return writeRecord();
}

QString ResourceDownloadTask::Installation::writeRecord()
{
    const QString reason = m_records.write(m_record, m_oldFileName);
    return reason.isEmpty() ? reason : tr("Could not write into %1: %2").arg(m_indexPath, reason);
}

QString ResourceDownloadTask::Installation::waitForDisk() const
{
    QFile file(m_hiddenPath);
    const QString reason = file.open(QFile::ReadOnly) ? FS::waitForDisk(file.handle()) : file.errorString();
    return reason.isEmpty() ? reason : tr("Could not write into %1: %2").arg(m_folder.filePath(m_wantedName), reason);
}

/// Moves the download into place, and deletes the file that it replaces.
QString ResourceDownloadTask::Installation::install(const ModIds& listedIds)
{
    // An abort would end the comparison of files early, and leave the old version beside the new one.
    const QScopedValueRollback<const IsAborted*> notAborted(currentIsAborted, nullptr);
    const QMutexLocker lock(&mutexFor(m_wantedName));
    // Reset before the task ends, as its listeners scan the folder at once. The destructor may run later.
    const auto end = qScopeGuard([this] { m_announcement.reset(); });
    m_known = m_records.all();
    const QString missingFile = find(m_oldFileName).isEmpty() ? m_oldFileName : QString();
    if (!m_isUpdate || !missingFile.isEmpty())
        m_oldFileName = findOldVersion(findSameMods(listedIds));
    m_record.filename = freeFileName(m_wantedName, [this](const QString& name) {
        const bool isOldVersion = name == m_oldFileName || isOf(recordOf(name), m_project);
        return find(name).isEmpty() || (isOldVersion && findRecorded(name) == find(name)) || isSame(name);
    });
    if (fileName() != m_wantedName)
        m_announcement.emplace(m_folder.filePath(fileName()));

    const QString oldFile = findRecorded(m_oldFileName);
    const QString namesake = find(fileName());
    const bool staysDisabled = m_isUpdate && isDisabledName(oldFile) && namesake != fileName();
    const QString path = m_folder.filePath(staysDisabled ? disabledName(fileName()) : fileName());
    if (const QString failure = putInPlace(path); !failure.isEmpty())
        return failure;

    if (!missingFile.isEmpty() && missingFile != fileName())
        m_records.remove(missingFile);
    for (const QString& name : {oldFile, namesake}) {
        const QString oldPath = m_folder.filePath(name);
        std::error_code error;
        // On some disks, names that differ only in case are the same file.
        if (name.isEmpty() || std::filesystem::equivalent(FS::nativePath(oldPath), FS::nativePath(path), error))
            continue;
        const bool canBeDownloaded = recordOf(enabledName(name)).isValid();
        if (canBeDownloaded || !FS::trash(oldPath))
            FS::deletePath(oldPath);
    }
    return {};
}

/// Moves the file into place, and writes its metadata.
QString ResourceDownloadTask::Installation::putInPlace(const QString& path)
{
    // `prepareRecord` has written the metadata of a new file, unless another download has taken the name since.
    const bool isRecordDue =
        m_isIndexed && (m_oldFileName != fileName() || V1::toText(recordOf(fileName())) != V1::toText(m_record));
    if (const QString failure = isRecordDue ? writeRecord() : QString(); !failure.isEmpty())
        return failure;
    std::error_code error;
    std::filesystem::rename(FS::nativePath(m_hiddenPath), FS::nativePath(path), error);
    if (!error) {
        if (!m_isIndexed)
            m_records.remove(fileName()); // the metadata of the previous file
        return {};
    }
    if (isRecordDue) {
        m_records.remove(fileName());
        for (const QString& name : {m_oldFileName, fileName()}) {
            V1::Mod old = recordOf(name);
            m_records.write(old);
        }
    }
    return tr("Could not write into %1: %2").arg(path, QString::fromStdString(error.message()));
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
        return m_isIndexed && it.metadata() && isOf(*it.metadata(), *m_pack);
    });
}

const Resource* ResourceDownloadTask::findNamesake() const
{
    return findInstalled(
        [this](const Resource& it) { return it.enabledFileName() == m_version.fileName || isSimilar(it); });
}

bool ResourceDownloadTask::isSimilar(const Resource& installed) const
{
    const auto isTitle = [this](const QString& name) { return name.compare(m_pack->name, Qt::CaseInsensitive) == 0; };
    const auto record = installed.metadata();
    return (record && (isOf(*record, *m_pack) || isTitle(record->name))) ||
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
    if (const QString obstacle = findObstacle(); !obstacle.isEmpty()) {
        emitFailed(obstacle);
        return;
    }
    m_installation = std::make_shared<Installation>(*m_folder, *m_pack, m_version, m_isIndexed, m_oldFileName);
    if (m_isIndexed) {
        const auto prepare = [files = m_installation] { return files->prepareRecord(); };
        runStep(makeShared<FallibleTask>(prepare), &ResourceDownloadTask::install);
    }
    download();
}

ResourceDownloadTask::ModIds ResourceDownloadTask::listedIds() const
{
    ModIds ids;
    for (const Resource* resource : m_folder->installedResources()) {
        if (const auto* const mod = qobject_cast<const Mod*>(resource))
            ids.insert(mod->enabledFileName(), mod->details().mod_id);
    }
    return ids;
}

/// Returns the reason why the download cannot succeed, or an empty string.
QString ResourceDownloadTask::findObstacle() const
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
    const auto request = Net::ApiDownload::makeFile(QUrl(m_version.downloadUrl), m_installation->hiddenPath(),
                                                    Net::NetRequest::SkipSync, statistics());
    Hashing::addChecksum(*request, m_version.hashType, m_version.hash);
    const auto job = makeShared<NetJob>(tr("Resource download"), AppServices::instance()->network());
    job->setAskRetry(false); // there may be hundreds of these tasks, and each would ask
    job->addNetAction(request);
    connect(job.get(), &Task::progress, this, &Task::setProgress);
    connect(job.get(), &Task::details, this, &Task::setDetails);
    connect(job.get(), &Task::succeeded, this, [this] {
        m_isSettling = true;
        emit settling();
    });
    runStep(job, &ResourceDownloadTask::install);
}

/// The data for Modrinth's statistics. Empty unless this is an instance of the game.
Net::ModrinthDownloadMeta ResourceDownloadTask::statistics() const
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
    const auto install = [files = m_installation, ids = listedIds()](const IsAborted& isAborted) {
        const QString failure = files->waitForDisk();
        return !failure.isEmpty() || isAborted() ? failure : files->install(ids);
    };
    runStep(makeShared<FallibleTask>(install), &ResourceDownloadTask::finish);
}

void ResourceDownloadTask::finish()
{
    if (qobject_cast<ShaderPackFolderModel*>(m_folder) && !m_installation->oldFileName().isEmpty())
        carryShaderConfigOver();
    letGo();
    emitSucceeded();
}

/// Renames the settings of the shader pack, which the game stores in a file next to it.
void ResourceDownloadTask::carryShaderConfigOver()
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
        reason.replace(m_installation->hiddenName(), m_version.fileName);
    letGo();
    Task::emitFailed(reason);
}

void ResourceDownloadTask::emitAborted()
{
    letGo();
    Task::emitAborted();
}

void ResourceDownloadTask::letGo()
{
    m_installation.reset();
    m_isSettling = false;
    for (const Task::Ptr& step : std::exchange(m_steps, {})) {
        step->disconnect(this);
        step->abort();
    }
}
