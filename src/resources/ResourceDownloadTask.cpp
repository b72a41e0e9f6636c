// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/ResourceDownloadTask.h"

#include "core/AppServices.h"
#include "core/FileCopy.h"
#include "instances/BaseInstance.h"
#include "instances/ModTarget.h"
#include "modplatform/Hashing.h"
#include "modplatform/LocalResourceUpdateTask.h"
#include "net/Download.h"
#include "net/NetJob.h"
#include "net/Sinks.h"
#include "resources/PackFolderModels.h"

namespace V1 = Packwiz::V1;

namespace {

/// Platforms name files as they like.
ModPlatform::IndexedVersion withoutFolder(ModPlatform::IndexedVersion version)
{
    version.fileName = version.fileName.section('/', -1);
    return version;
}

/// Puts it in the place of the one that the project has now.
void restoreRecord(const QDir& indexFolder, const V1::Mod& old, const QString& slug)
{
    if (!indexFolder.exists()) // nor shall a deleted instance come back
        return;
    if (V1::updateModIndex(indexFolder, old) && !slug.isEmpty() && !V1::isSameRecord(slug, old.slug))
        V1::deleteModIndex(indexFolder, slug);
}

/// On another thread, as each record waits for the disk. The result tells what failed.
class WriteRecordTask : public WorkerTask<QString>
{
public:
    WriteRecordTask(const QDir& indexFolder, const ModPlatform::IndexedPack& project,
                    const ModPlatform::IndexedVersion& version, const V1::Mod& old)
        : WorkerTask([=, indexPath = indexFolder.path()](const IsAborted& isAborted) {
            LocalResourceUpdateTask task(QDir(indexPath), project, version, old);
            task.start();
            if (old.isValid() && isAborted())
                restoreRecord(QDir(indexPath), old, project.slug);
            return task.failReason();
        })
    {
    }

protected:
    void finishWork() override { result().isEmpty() ? emitSucceeded() : emitFailed(result()); }
};

} // namespace

ResourceDownloadTask::ResourceDownloadTask(ModPlatform::IndexedPack::Ptr pack,
                                           const ModPlatform::IndexedVersion& version, ResourceFolderModel* folder,
                                           bool isIndexed, const QString& reason)
    : m_pack(std::move(pack))
    , m_version(withoutFolder(version))
    , m_folder(folder)
    , m_indexFolder(folder->indexDir())
    , m_isIndexed(isIndexed)
    , m_reason(reason)
{
    connect(folder, &QObject::destroyed, this, &Task::abort);
}

ResourceDownloadTask::~ResourceDownloadTask()
{
    giveUp();
}

bool ResourceDownloadTask::abort()
{
    m_isAborted = true;
    return !m_step || m_step->abort();
}

void ResourceDownloadTask::executeTask()
{
    m_isAborted = false;
    m_oldFileName.clear();
    setStatus(tr("Downloading resource:\n%1").arg(m_version.downloadUrl));
    if (m_isAborted || !m_folder) {
        emitAborted();
        return;
    }
    if (!FS::isFileName(m_version.fileName)) {
        emitFailed(tr("\"%1\" cannot be the name of a file.").arg(m_version.fileName));
        return;
    }
    const QDir folder = m_folder->dir();
    if (!folder.exists() && !QDir().mkdir(folder.path())) { // without those above it, the instance was deleted
        emitFailed(tr("Could not create the folder %1.").arg(folder.path()));
        return;
    }
    m_announcement.emplace(folder.filePath(m_version.fileName));
    m_isIndexed ? writeRecord() : download();
}

void ResourceDownloadTask::runStep(const Task::Ptr& step, const std::function<void()>& next)
{
    m_step = step;
    connect(step.get(), &Task::succeeded, this, next);
    connect(step.get(), &Task::failed, this, &ResourceDownloadTask::emitFailed);
    connect(step.get(), &Task::aborted, this, &ResourceDownloadTask::emitAborted);
    step->start();
}

/// What the new record will replace. The list knows, and to look through all records takes long in a large folder.
V1::Mod ResourceDownloadTask::findOldRecord() const
{
    V1::Mod sameName;
    for (const Resource* resource : m_folder->allResources()) {
        const auto record = resource->metadata();
        if (!record)
            continue;
        if (record->provider == m_pack->provider && record->projectId == m_pack->projectId)
            return *record;
        if (record->slug == m_pack->slug) // of the other platform
            sameName = *record;
    }
    return sameName;
}

void ResourceDownloadTask::writeRecord()
{
    m_oldRecord = findOldRecord();
    if (m_oldRecord.projectId == m_pack->projectId && FS::isFileName(m_oldRecord.filename))
        m_oldFileName = m_oldRecord.filename;
    runStep(makeShared<WriteRecordTask>(m_indexFolder, *m_pack, m_version, m_oldRecord),
            [this] { m_isAborted ? emitAborted() : download(); });
}

void ResourceDownloadTask::download()
{
    const QDir folder = m_folder->dir();
    const bool isDisabled =
        !m_oldFileName.isEmpty() && !folder.exists(m_oldFileName) && folder.exists(m_oldFileName + ".disabled");
    m_ending = isDisabled ? ".disabled" : "";

    const QString path = folder.filePath(m_version.fileName + m_ending);
    const auto request = Net::ApiDownload::makeFile(QUrl(m_version.downloadUrl), path, {}, statistics());
    const auto algorithm = Hashing::cryptographicHash(Hashing::algorithmFromString(m_version.hashType));
    if (algorithm && !m_version.hash.isEmpty())
        request->addValidator(new Net::ChecksumValidator(*algorithm, m_version.hash));
    const auto job = makeShared<NetJob>(tr("Resource download"), AppServices::instance()->network());
    job->addNetAction(request);
    connect(job.get(), &Task::progress, this, &Task::setProgress);
    connect(job.get(), &Task::details, this, &Task::setDetails);
    runStep(job, [this] { finish(); });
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

void ResourceDownloadTask::finish()
{
    m_oldRecord = {};
    if (!m_oldFileName.isEmpty() && m_oldFileName != m_version.fileName) {
        removeOldFile();
        carryShaderConfigOver();
    }
    m_announcement.reset();
    m_step.reset();
    emitSucceeded();
}

void ResourceDownloadTask::removeOldFile()
{
    // Some disks take names that differ only in case for the same.
    const auto pathOf = [this](const QString& name) {
        return FS::nativePath(m_folder->dir().filePath(name + m_ending));
    };
    std::error_code error;
    if (!std::filesystem::equivalent(pathOf(m_oldFileName), pathOf(m_version.fileName), error))
        m_folder->uninstallResource(m_oldFileName, true);
}

/// The game keeps the settings of a shader pack beside it.
void ResourceDownloadTask::carryShaderConfigOver()
{
    if (!qobject_cast<ShaderPackFolderModel*>(m_folder))
        return;
    const QString oldName = m_oldFileName + ".txt";
    const QString newName = m_version.fileName + ".txt";
    const QDir folder = m_folder->dir();
    if (folder.exists(oldName) && !folder.exists(newName) &&
        !FS::move(folder.filePath(oldName), folder.filePath(newName)))
        logWarning(tr("Failed to rename shader config from '%1' to '%2'").arg(oldName, newName));
}

void ResourceDownloadTask::emitFailed(QString reason)
{
    giveUp();
    Task::emitFailed(reason);
}

void ResourceDownloadTask::emitAborted()
{
    giveUp();
    Task::emitAborted();
}

/// Leaves what is installed as it was.
void ResourceDownloadTask::giveUp()
{
    if (m_oldRecord.isValid())
        restoreRecord(m_indexFolder, std::exchange(m_oldRecord, {}), m_pack->slug);
    m_announcement.reset();
    m_step.reset();
}
