// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/EnsureMetadataTask.h"

#include "core/AppServices.h"
#include "core/Json.h"
#include "core/SettingsObject.h"
#include "modplatform/FlameAPI.h"
#include "modplatform/FlameMod.h"
#include "modplatform/Hashing.h"
#include "modplatform/LocalResourceUpdateTask.h"
#include "modplatform/Modrinth.h"
#include "modplatform/ModrinthAPI.h"
#include "resources/Resource.h"
#include "tasks/ConcurrentTask.h"

using ModPlatform::ResourceProvider;

namespace {

// Finds the platform's project and version for installed files by their hashes, and writes them as
// metadata files. `m_resources` maps hashes to resources and shrinks as outcomes are reported, so
// `finish` can report what is left as not found. `executeTask` asks for the versions, which are
// grouped by project in `m_matches`. `requestProjects` then sends batches through
// `onProjectsRequestFinished` and `updateMetadata` until none remain. Receivers of signals may
// abort the task or delete resources in between, hence the repeated checks of `isRunning()` and of
// the pointers.
int taskLimit()
{
    return AppServices::instance()->settings()->get("NumberOfConcurrentTasks").toInt();
}

/// Succeeds even if some files could not be hashed, so that the others are looked up.
class MakeHashesTask : public ConcurrentTask
{
public:
    MakeHashesTask() : ConcurrentTask("MakeHashesTask", taskLimit()) {}

protected:
    void subTaskFailed(Task::Ptr task, const QString& reason) override
    {
        // The base class has to record the failure first; then the entry is taken out again, so
        // that it does not count against the whole task.
        ConcurrentTask::subTaskFailed(task, reason);
        m_failed.remove(task.get());
    }
};

} // namespace

EnsureMetadataTask::EnsureMetadataTask(const QList<Resource*>& resources, const QDir& indexFolder,
                                       ResourceProvider provider)
    : m_indexFolder(indexFolder), m_provider(provider)
{
    // The hashers are only collected here, and `executeTask` does not start them. `m_hashingTask`
    // has to finish before this task starts, or `m_resources` lacks entries.
    const auto hashing = makeShared<MakeHashesTask>();
    for (Resource* resource : resources) {
        // Folders have no single file to hash. They and invalid resources are left out without a
        // signal.
        if (resource && resource->valid() && resource->type() != ResourceType::FOLDER)
            hashing->addTask(createHasher(resource));
    }
    m_hashingTask = hashing;
}

// For callers that already know the hashes, which are the keys. No hashing task is created.
EnsureMetadataTask::EnsureMetadataTask(const QHash<QString, Resource*>& resources, const QDir& indexFolder,
                                       ResourceProvider provider)
    : m_indexFolder(indexFolder), m_provider(provider), m_resources(resources.begin(), resources.end())
{
}

Task::Ptr EnsureMetadataTask::createHasher(Resource* resource)
{
    const auto hasher = Hashing::createHasher(resource->fileInfo().absoluteFilePath(), m_provider);
    // The resource may be deleted while its file is being hashed. The pointer then becomes null,
    // and later steps pass over it.
    const QPointer<Resource> file = resource;
    connect(hasher.get(), &Hashing::Hasher::resultsReady, this,
            [this, file](const QString& hash) { m_resources.insert(hash, file); });
    connect(hasher.get(), &Task::failed, this, [this, file] { emitFail(file); });
    return hasher;
}

bool EnsureMetadataTask::abort()
{
    if (!isRunning())
        return true;
    // With the map empty, code that is still in the middle of a loop finds no resource to report
    // after the abort.
    m_resources.clear();
    if (m_currentTask) {
        // Disconnect first, or the `finished` signal of the aborted step would carry on with the
        // next one.
        m_currentTask->disconnect(this);
        m_currentTask->abort();
        m_currentTask.reset();
    }
    emitAborted();
    return true;
}

void EnsureMetadataTask::executeTask()
{
    setStatus(tr("Checking if resources have metadata..."));
    m_matches.clear();
    // `keys()` returns a copy, so the called method can take entries out of the map during the
    // loop.
    for (const QString& hash : m_resources.keys())
        reportIfNoLookupNeeded(hash);
    m_resources.removeIf([](const auto& entry) { return !entry.value(); }); // resources may have been deleted

    const QStringList hashes = m_resources.keys();
    const QString platform = ModPlatform::ProviderCapabilities::readableName(m_provider);
    if (hashes.size() == 1)
        setStatus(tr("Requesting metadata information from %1 for '%2'...")
                      .arg(platform, m_resources.value(hashes.first())->name()));
    else if (!hashes.isEmpty())
        setStatus(tr("Requesting metadata information from %1...").arg(platform));

    if (m_provider == ResourceProvider::Modrinth) {
        const QString algorithm = ModPlatform::ProviderCapabilities::hashType(m_provider).first();
        ask(ModrinthAPI::currentVersions(hashes, algorithm), &EnsureMetadataTask::onVersionsRequestFinished);
        return;
    }
    QList<uint> fingerprints;
    // The map holds the fingerprints as decimal text, but the request takes numbers: "123456"
    // becomes 123456.
    for (const QString& hash : hashes)
        fingerprints.append(hash.toUInt());
    ask(FlameAPI::matchFingerprints(fingerprints), &EnsureMetadataTask::onVersionsRequestFinished);
}

void EnsureMetadataTask::reportIfNoLookupNeeded(const QString& hash)
{
    const QPointer<Resource> resource = m_resources.value(hash);
    if (!resource)
        return;
    if (!resource->valid()) {
        qDebug() << "Resource" << resource->name() << "is invalid!";
        // Taking the entry out before the signal ensures that `finish` does not report the
        // resource again.
        emitFail(m_resources.take(hash));
    } else if (const auto record = resource->metadata();
               record && record->provider == m_provider && resource->status() != ResourceStatus::NO_METADATA) {
        // Metadata of the other platform does not count, so such a resource stays in the map and
        // is looked up.
        qDebug() << "Resource" << resource->name() << "already has metadata!";
        emitReady(m_resources.take(hash));
    } else if (resource->type() == ResourceType::FOLDER) {
        // There is no file to look up for a folder, so it counts as ready even without a record.
        emitReady(m_resources.take(hash));
    }
}

void EnsureMetadataTask::ask(const Net::JsonRequest::Ptr& request,
                             void (EnsureMetadataTask::*onFinished)(const Net::JsonRequest& answered))
{
    if (!isRunning()) // a receiver of the status may have aborted this task
        return;
    request->setAskRetry(false); // the caller reports the failure
    // Makes the request reachable for `abort`.
    m_currentTask = request;
    connect(request.get(), &Net::JsonRequest::paused, this, &EnsureMetadataTask::setStatus);
    // Captures a plain pointer, as a shared one, stored in the request's own connection, would
    // keep the request alive forever.
    connect(request.get(), &Task::finished, this, [this, onFinished, answered = request.get()] {
        // Frees the member for the request that the handler may start, while `kept` holds this
        // one, whose answer the handler still reads.
        const Task::Ptr kept = std::exchange(m_currentTask, {});
        (this->*onFinished)(*answered);
    });
    request->start();
}

void EnsureMetadataTask::onVersionsRequestFinished(const Net::JsonRequest& answered)
{
    // An unreadable answer fails the whole task. Other failures only leave a warning: no matches
    // are added, `requestProjects` finds nothing to ask for, and `finish` reports the remaining
    // resources as failed while the task itself succeeds.
    if (answered.isUnreadable()) {
        failAndFinish(answered.failReason());
        return;
    }
    if (answered.wasSuccessful() && m_provider == ResourceProvider::Modrinth)
        readModrinthVersions(answered.answer().object());
    else if (answered.wasSuccessful())
        readFlameMatches(answered.answer());
    else
        logWarning(answered.failReason());
    if (m_matches.isEmpty())
        qWarning() << "No addonId found!";
    if (isRunning())
        requestProjects();
}

void EnsureMetadataTask::readModrinthVersions(const QJsonObject& versions)
{
    for (const QString& hash : m_resources.keys()) {
        const QPointer<Resource> resource = m_resources.value(hash);
        if (!resource)
            continue;
        QJsonObject object;
        try {
            // The answer is an object with the hashes as keys. A hash that is missing there
            // throws, and its resource is reported as failed at once.
            object = Json::requireIsType<QJsonObject>(versions, hash);
            qDebug() << "Getting version for" << resource->name() << "from Modrinth";
            showParsing(*resource);
            const ModPlatform::IndexedVersion version =
                Modrinth::loadIndexedPackVersion(Modrinth::withFileOfHash(object, "sha512", hash));
            // Versions are grouped by project, so two files of one project need a single project
            // entry. A version with another hash is not used; its resource stays in the map for
            // `finish` to report.
            if (version.hash == hash)
                m_matches[version.projectId.toString()].append({hash, version});
            else
                qWarning() << "Invalid project id from the API response.";
        } catch (const Json::JsonException& e) {
            qDebug() << e.what() << object;
            emitFail(m_resources.take(hash));
        }
    }
}

void EnsureMetadataTask::readFlameMatches(const QJsonDocument& answer)
{
    QSet<QString> matched; // several projects may contain the same file
    FlameMod::readMatches(answer, [this, &matched](const QString& hash, const QJsonObject& file) {
        const QPointer<Resource> resource = m_resources.value(hash);
        if (!resource)
            return false;
        // The first project that lists the file wins. Later matches are acknowledged but not
        // stored, or the same resource would be written twice.
        if (matched.contains(hash))
            return true;
        matched.insert(hash);
        showParsing(*resource);
        const ModPlatform::IndexedVersion version = FlameMod::loadIndexedPackVersion(file);
        m_matches[version.projectId.toString()].append({hash, version});
        return true;
    });
}

/// Requests the projects in batches, as Modrinth gets the ids in the URL, and servers reject long ones.
void EnsureMetadataTask::requestProjects()
{
    constexpr int batchSize = 200;
    // With 450 projects, the batches have 200, 200 and 50 ids. The fourth call finds none left and
    // finishes.
    const QStringList ids = m_matches.keys().mid(0, batchSize);
    if (ids.isEmpty()) {
        finish();
        return;
    }
    // Matches left from the previous batch belong to projects that the answer did not contain.
    // Their resources are still in `m_resources`, so `finish` reports them.
    m_requestedMatches.clear();
    // `take` removes the ids from `m_matches`, which is what makes the next call move on to the
    // next batch.
    for (const QString& id : ids)
        m_requestedMatches.insert(id, m_matches.take(id));
    const ResourceAPI& api = ResourceAPI::of(m_provider);
    ask(ids.size() == 1 ? api.getProject(ids.first(), true) : api.getProjects(ids),
        &EnsureMetadataTask::onProjectsRequestFinished);
}

void EnsureMetadataTask::onProjectsRequestFinished(const Net::JsonRequest& answered)
{
    if (!answered.wasSuccessful()) {
        // Ends the task even if earlier batches succeeded; their resources have already been
        // reported and left the map.
        failAndFinish(answered.failReason());
        return;
    }
    QList<ModPlatform::IndexedPack> projects;
    for (const QJsonValue& value : ResourceAPI::entriesOf(answered.answer())) {
        try {
            ModPlatform::IndexedPack project;
            ResourceAPI::of(m_provider).loadIndexedPack(project, Json::requireIsType<QJsonObject>(value));
            projects.append(project);
        } catch (const Json::JsonException& e) {
            // One unreadable project costs only its own resources. The others in the batch go on.
            qDebug() << e.what() << value;
        }
    }
    updateMetadata(projects);
}

/// Writes the metadata files in parallel, as each one waits for the disk.
void EnsureMetadataTask::updateMetadata(const QList<ModPlatform::IndexedPack>& projects)
{
    const auto writers = makeShared<ConcurrentTask>("WriteMetadataTask", taskLimit());
    for (const ModPlatform::IndexedPack& project : projects) {
        // `take` also ensures that a project listed twice in the answer is written once.
        for (const Match& match : m_requestedMatches.take(project.projectId.toString())) {
            if (m_resources.value(match.hash))
                writers->addTask(createWriter(project, match));
        }
    }
    m_currentTask = writers;
    connect(writers.get(), &Task::finished, this, [this] {
        const Task::Ptr kept = std::exchange(m_currentTask, {});
        // Starts the next batch once this one is written, so `m_requestedMatches` never mixes two
        // batches.
        requestProjects();
    });
    writers->start();
}

Task::Ptr EnsureMetadataTask::createWriter(const ModPlatform::IndexedPack& project, Match match)
{
    const QPointer<Resource> resource = m_resources.value(match.hash);
    // The record has to name the file as it is installed, which may differ from the name on the
    // platform. The caller has checked that the resource exists.
    match.version.fileName = resource->enabledFileName();
    // Capture a path, as threads must not share a `QDir`.
    const auto write = [=, indexPath = m_indexFolder.absolutePath()] {
        LocalResourceUpdateTask task(QDir(indexPath), project, match.version);
        // The result is read right after this call, so the task has to complete within `start()`.
        // The function works on copies and touches no member of this object.
        task.start();
        return WrittenRecord{task.record(), task.failReason()};
    };
    const auto writer = makeShared<WorkerTask<WrittenRecord>>(write);
    connect(writer.get(), &Task::started, this, [this, resource] {
        if (resource)
            showParsing(*resource);
    });
    // The writer is captured as a plain pointer, because a shared one in its own connection would
    // never be released.
    connect(writer.get(), &Task::succeeded, this,
            [this, hash = match.hash, writer = writer.get()] { updateMetadataCallback(hash, writer->result()); });
    return writer;
}

void EnsureMetadataTask::updateMetadataCallback(const QString& hash, const WrittenRecord& written)
{
    // Removes the entry whatever the outcome, so that it is reported once. The pointer is null if
    // the resource was deleted or the task aborted meanwhile.
    const QPointer<Resource> resource = m_resources.take(hash);
    if (!written.failure.isEmpty()) {
        const QString warning = tr("Could not write into %1: %2").arg(m_indexFolder.absolutePath(), written.failure);
        // When the folder cannot be written, each file fails for the same reason, so a repeated
        // message is logged once.
        if (!warnings().contains(warning))
            logWarning(warning);
        emitFail(resource);
    } else if (resource) {
        // Set the record before the signal, so that receivers already find it in the resource.
        resource->setMetadata(written.record);
        emitReady(resource);
    }
}

void EnsureMetadataTask::showParsing(const Resource& resource)
{
    const QString platform = ModPlatform::ProviderCapabilities::readableName(m_provider);
    // A receiver of this status may abort the task, so callers have to expect an empty
    // `m_resources` afterwards.
    setStatus(tr("Parsing API response from %1 for '%2'...").arg(platform, resource.name()));
}

void EnsureMetadataTask::emitReady(const QPointer<Resource>& resource)
{
    if (!resource)
        return;
    qDebug().noquote() << QString("Generated metadata for %1").arg(resource->name());
    emit metadataReady(resource);
}

void EnsureMetadataTask::emitFail(const QPointer<Resource>& resource)
{
    if (!resource)
        return;
    qDebug().noquote() << QString("Failed to generate metadata for %1").arg(resource->name());
    emit metadataFailed(resource);
}

/// Reports the remaining resources, which were not found.
void EnsureMetadataTask::finish()
{
    for (const QString& hash : m_resources.keys())
        emitFail(m_resources.take(hash));
    // False after `emitFailed`, so `failAndFinish` can use this method to report the remaining
    // resources without a second result.
    if (isRunning())
        emitSucceeded();
}

void EnsureMetadataTask::failAndFinish(const QString& reason)
{
    const QPointer<EnsureMetadataTask> alive(this); // a receiver may run an event loop and delete this task
    emitFailed(reason);
    if (alive)
        finish();
}
