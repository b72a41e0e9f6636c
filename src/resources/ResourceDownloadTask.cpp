// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/ResourceDownloadTask.h"

#include "core/AppServices.h"
#include "core/FileCopy.h"
#include "instances/BaseInstance.h"
#include "instances/ModTarget.h"
#include "modplatform/Hashing.h"
#include "modplatform/Packwiz.h"
#include "net/Download.h"
#include "net/NetJob.h"
#include "resources/PackFolderModels.h"

namespace V1 = Packwiz::V1;

namespace {

/// Platforms name files as they like.
ModPlatform::IndexedVersion withoutFolder(ModPlatform::IndexedVersion version)
{
    version.fileName = version.fileName.section('/', -1);
    return version;
}

/// Makes no folders above it: without them, the instance was deleted. Another download may make it at the same time.
bool makeFolder(const QString& path)
{
    return QDir().mkdir(path) || QFileInfo(path).isDir();
}

/// Whether the record is about this project: each platform has its own ids.
bool isOf(const V1::Mod& record, const ModPlatform::IndexedPack& project)
{
    return record.isValid() && record.provider == project.provider && record.projectId == project.projectId;
}

} // namespace

/// Puts the files of the project in place. Works on other threads, as each record waits for the disk, and also without
/// the task. The folder changes within a moment, so that a killed launcher leaves the old version or the new one.
class ResourceDownloadTask::Installation
{
public:
    Installation(const ResourceFolderModel& folder, const ModPlatform::IndexedPack& project,
                 const ModPlatform::IndexedVersion& version, const QString& oldFileName)
        : m_folder(folder.dir().path())
        , m_indexFolder(folder.indexDir().path())
        , m_project(project)
        , m_fileName(version.fileName)
        , m_hiddenName(FS::nameForCopy())
        , m_hiddenPath(m_folder.filePath(m_hiddenName))
        , m_record(V1::createModFormat(project, version))
        , m_oldFileName(oldFileName)
    {
    }
    ~Installation() { QFile::remove(m_hiddenPath); }
    Installation(const Installation&) = delete;

    const QString& hiddenName() const { return m_hiddenName; }
    /// Where the download goes.
    const QString& hiddenPath() const { return m_hiddenPath; }
    /// Of the version that was installed before; empty when there was none.
    const QString& oldFileName() const { return m_oldFileName; }

    // The steps. Each returns why it has failed.
    QString prepareRecord();
    QString waitForDisk() const;
    QString install();

private:
    bool exists(const QString& name) const { return m_folder.exists(name) || m_folder.exists(name + ".disabled"); }
    void chooseRecordName();
    QString writeRecord();
    void takeRecordBack();
    QString findOldFile() const;

    const QDir m_folder;
    const QDir m_indexFolder;
    const ModPlatform::IndexedPack m_project;
    const QString m_fileName;
    const QString m_hiddenName;
    const QString m_hiddenPath; ///< asked for while another thread uses the folder
    V1::Mod m_record;
    QString m_oldFileName;
    V1::Mod m_old;              ///< the record that the project had before
    bool m_isRecordDue = false; ///< together with the file
};

/// Writes the record of a new file at once. For one that replaces another, that is done together with the file.
QString ResourceDownloadTask::Installation::prepareRecord()
{
    m_old = V1::getIndexForMod(m_indexFolder, m_project.projectId);
    if (!isOf(m_old, m_project))
        m_old = {};
    chooseRecordName();
    const bool isHidden = m_old.filename.startsWith('.'); // such as the folder of the records
    if (m_oldFileName.isEmpty() && FS::isFileName(m_old.filename) && !isHidden)
        m_oldFileName = m_old.filename;
    if (!m_record.isValid())
        return tr("Invalid metadata");
    m_isRecordDue = m_old.isValid() || exists(m_fileName) || !findOldFile().isEmpty();
    return m_isRecordDue ? QString() : writeRecord();
}

/// Two platforms may have given one name to different projects, or may both have the same file.
void ResourceDownloadTask::Installation::chooseRecordName()
{
    if (m_record.slug.isEmpty())
        m_record.slug = m_old.slug;
    if (!m_indexFolder.exists(m_record.slug + ".pw.toml"))
        return;
    const V1::Mod other = V1::getIndexForMod(m_indexFolder, m_record.slug);
    if (!other.isValid() || isOf(other, m_project))
        return;
    if (!m_old.isValid() && other.filename == m_fileName)
        m_old = other;
    else
        m_record.slug.append('-').append(ModPlatform::ProviderCapabilities::name(m_project.provider));
}

QString ResourceDownloadTask::Installation::writeRecord()
{
    const QString path = m_indexFolder.path();
    if (!makeFolder(path))
        return tr("Could not create the folder %1.").arg(path);
    if (V1::updateModIndex(m_indexFolder, m_record))
        return {};
    const QString reason = FS::whyNotWritable(path);
    return reason.isEmpty() ? tr("Invalid metadata") : tr("Could not write into %1: %2").arg(path, reason);
}

QString ResourceDownloadTask::Installation::waitForDisk() const
{
    QFile file(m_hiddenPath);
    const QString reason = file.open(QFile::ReadOnly) ? FS::waitForDisk(file.handle()) : file.errorString();
    return reason.isEmpty() ? reason : tr("Could not write into %1: %2").arg(m_folder.filePath(m_fileName), reason);
}

/// Puts the download in place.
QString ResourceDownloadTask::Installation::install()
{
    const QString oldFile = findOldFile();
    const bool isDisabled = oldFile.endsWith(".disabled") && !m_folder.exists(m_fileName);
    const QString path = m_folder.filePath(isDisabled ? m_fileName + ".disabled" : m_fileName);

    if (const QString failure = m_isRecordDue ? writeRecord() : QString(); !failure.isEmpty())
        return failure;
    std::error_code error;
    std::filesystem::rename(FS::nativePath(m_hiddenPath), FS::nativePath(path), error);
    if (error) {
        if (m_isRecordDue)
            takeRecordBack();
        return tr("Could not write into %1: %2").arg(path, QString::fromStdString(error.message()));
    }
    if (m_old.isValid() && !V1::isSameRecord(m_old.slug, m_record.slug))
        V1::deleteModIndex(m_indexFolder, m_old.slug);
    // Some disks take names that differ only in case for the same.
    const QString oldPath = m_folder.filePath(oldFile);
    if (!oldFile.isEmpty() && !std::filesystem::equivalent(FS::nativePath(oldPath), FS::nativePath(path), error))
        FS::deletePath(oldPath);
    return {};
}

/// The version that was installed before, enabled or disabled. Empty when there is none.
QString ResourceDownloadTask::Installation::findOldFile() const
{
    for (const QString& name : {m_oldFileName, m_oldFileName + ".disabled"}) {
        if (!m_oldFileName.isEmpty() && m_folder.exists(name))
            return name;
    }
    return {};
}

void ResourceDownloadTask::Installation::takeRecordBack()
{
    if (m_old.isValid() && V1::isSameRecord(m_old.slug, m_record.slug))
        V1::updateModIndex(m_indexFolder, m_old);
    else
        V1::deleteModIndex(m_indexFolder, m_record.slug);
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
    return findInstalled([this](const Resource& it) {
        const auto record = m_isIndexed ? it.metadata() : nullptr;
        return it.enabledFileName() == m_version.fileName ||
               (record && record->name.compare(m_pack->name, Qt::CaseInsensitive) == 0);
    });
}

/// Players may have several. The game uses those that are enabled.
const Resource* ResourceDownloadTask::findInstalled(const std::function<bool(const Resource&)>& isMeant) const
{
    QList<Resource*> found = m_folder ? m_folder->allResources() : QList<Resource*>();
    found.removeIf(
        [&isMeant](const Resource* it) { return it->status() == ResourceStatus::NOT_INSTALLED || !isMeant(*it); });
    const auto rank = [this](const Resource* it) {
        return std::pair(it->enabled(), it->enabledFileName() == m_version.fileName);
    };
    const auto best = std::ranges::max_element(found, {}, rank);
    return best == found.end() ? nullptr : *best;
}

bool ResourceDownloadTask::abort()
{
    if (!m_steps.isEmpty())
        return m_steps.last()->abort(); // which ends the others
    if (isRunning())
        emitAborted();
    return true;
}

void ResourceDownloadTask::executeTask()
{
    setStatus(tr("Downloading resource:\n%1").arg(m_version.downloadUrl));
    if (!isRunning()) // a receiver may have aborted it
        return;
    if (!m_folder) {
        emitAborted();
        return;
    }
    if (const QString obstacle = findObstacle(); !obstacle.isEmpty()) {
        emitFailed(obstacle);
        return;
    }
    m_installation = std::make_shared<Installation>(*m_folder, *m_pack, m_version, m_oldFileName);
    m_announcement.emplace(m_folder->dir().filePath(m_version.fileName));
    if (m_isIndexed) {
        const auto prepare = [files = m_installation] { return files->prepareRecord(); };
        runStep(makeShared<FallibleTask>(prepare), &ResourceDownloadTask::install);
    }
    download();
}

/// Why there is no use in trying.
QString ResourceDownloadTask::findObstacle() const
{
    if (m_version.downloadUrl.isEmpty()) { // only players may fetch it, but other mods can need it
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
    job->setAskRetry(false); // there may be hundreds, each with a job of its own
    job->addNetAction(request);
    connect(job.get(), &Task::progress, this, &Task::setProgress);
    connect(job.get(), &Task::details, this, &Task::setDetails);
    connect(job.get(), &Task::succeeded, this, [this] {
        m_isSettling = true;
        emit settling();
    });
    runStep(job, &ResourceDownloadTask::install);
}

/// Only for instances of the game.
Net::ModrinthDownloadMeta ResourceDownloadTask::statistics() const
{
    const auto* game = dynamic_cast<const ModTarget*>(m_folder->instance());
    if (!game)
        return {};
    const auto loaders = game->modLoaders();
    return {m_reason, game->gameVersion().value_or(QString()),
            loaders.isEmpty() ? QString() : ModPlatform::getModLoaderAsString(loaders.first())};
}

/// An abort comes in time only before the first change.
void ResourceDownloadTask::install()
{
    const auto install = [files = m_installation](const IsAborted& isAborted) {
        const QString failure = files->waitForDisk();
        return !failure.isEmpty() || isAborted() ? failure : files->install();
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

/// The game keeps the settings of a shader pack beside it.
void ResourceDownloadTask::carryShaderConfigOver()
{
    const QString oldName = m_installation->oldFileName() + ".txt";
    const QString newName = m_version.fileName + ".txt";
    const QDir folder = m_folder->dir();
    if (folder.exists(oldName) && !folder.exists(newName) &&
        !FS::move(folder.filePath(oldName), folder.filePath(newName)))
        logWarning(tr("Failed to rename shader config from '%1' to '%2'").arg(oldName, newName));
}

void ResourceDownloadTask::emitFailed(QString reason)
{
    if (m_installation) // players know the file by its name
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
    m_announcement.reset();
    m_isSettling = false;
    for (const Task::Ptr& step : std::exchange(m_steps, {})) {
        step->disconnect(this);
        step->abort();
    }
}
