// SPDX-License-Identifier: GPL-3.0-or-later
#include "modpacks/FlameFileResolvingTask.h"

#include "core/AppServices.h"
#include "core/Json.h"
#include "core/SettingsObject.h"
#include "modplatform/FlameAPI.h"
#include "modplatform/FlameMod.h"
#include "modplatform/Modrinth.h"
#include "modplatform/ModrinthAPI.h"

namespace Flame {

namespace {

/// Whether Modrinth may know the blocked file, by its SHA-1.
bool canBeFoundElsewhere(const ManifestFile& file)
{
    // A file that has got a URL in the meantime no longer qualifies. The same test chooses the
    // hashes for the request and the files that take an address from its answer.
    return FileResolvingTask::isBlocked(file) && file.version.hashType == "sha1" && !file.version.hash.isEmpty();
}

} // namespace

// Starts a chain in which each handler sends the next request: first the files, then the
// alternatives on Modrinth if they are needed, and last the projects. The progress counts these
// three steps.
void FileResolvingTask::executeTask()
{
    // This is the case when an update has kept all files of the pack.
    if (m_manifest.files.isEmpty()) {
        emitSucceeded();
        return;
    }
    setStatus(tr("Resolving mod IDs..."));
    setProgress(0, 3);
    ask(FlameAPI::getFiles(idsOfFiles(&ManifestFile::fileId)), &FileResolvingTask::onFilesRequestFinished);
}

// The check makes another call after the end of the task harmless, as the task must not end twice.
bool FileResolvingTask::abort()
{
    m_request.reset(); // aborts the request
    if (isRunning())
        emitAborted();
    return true;
}

// Sends one request of the chain and calls `onFinished` when it ends, whether it succeeded or not.
// The handlers therefore look at the outcome themselves.
void FileResolvingTask::ask(const Net::JsonRequest::Ptr& request,
                            void (FileResolvingTask::*onFinished)(const Net::JsonRequest&))
{
    if (!isRunning()) // a slot for the progress may have aborted the task
        return;
    m_request = request;
    propagateAsStep(request.get());
    connect(request.get(), &Task::finished, this, [this, onFinished] {
        // `finished` keeps the request alive while its handler reads the answer. `m_request` has
        // to be empty before that, because the handler may call `ask`, which stores the next
        // request there.
        const Net::JsonRequest::Ptr finished = std::exchange(m_request, {});
        (this->*onFinished)(*finished);
    });
    // Starts after the connection was made, so that even a request that ends at once reaches its
    // handler.
    request->start();
}

void FileResolvingTask::onFilesRequestFinished(const Net::JsonRequest& request)
{
    if (!request.wasSuccessful()) {
        emitFailed(request.failReason());
        return;
    }
    setProgress(1, 3);
    try {
        for (const QJsonValue& value : Json::requireIsType<QJsonArray>(Json::requireObject(request.answer()), "data")) {
            const auto version = FlameMod::loadIndexedPackVersion(Json::requireIsType<QJsonObject>(value));
            // The answer is matched by id, not by position, and unknown ids are ignored. A file
            // that the answer lacks keeps its empty name, by which
            // `FlameCreationTask::resolveFiles` drops it.
            if (const auto file = m_manifest.files.find(version.fileId.toInt()); file != m_manifest.files.end())
                file->version = version;
        }
    } catch (const Json::JsonException& e) {
        qCritical() << "CurseForge sent an unreadable list of files:" << e.what();
        // Unlike the later answers, this one is indispensable: without it the files have no names.
        emitFailed(tr("Invalid data returned from the API."));
        return;
    }

    QStringList hashes;
    for (const ManifestFile& file : std::as_const(m_manifest.files)) {
        if (canBeFoundElsewhere(file))
            hashes.append(file.version.hash);
    }
    // Without hashes the second request is left out, and the progress goes straight on to the last
    // step.
    if (hashes.isEmpty())
        requestProjects();
    else
        ask(ModrinthAPI::currentVersions(hashes, "sha1"), &FileResolvingTask::onAlternativesRequestFinished);
}

/// Files that Modrinth does not know stay blocked.
void FileResolvingTask::onAlternativesRequestFinished(const Net::JsonRequest& request)
{
    // If the answer is not an object, `versions` is empty, and the loop then leaves the files
    // blocked.
    const QJsonObject versions = request.answer().object();
    const bool isWanted = AppServices::instance()->settings()->get("FallbackMRBlockedMods").toBool();
    for (ManifestFile& file : m_manifest.files) {
        // The answer has the versions by hash. A hash that is missing gives an empty object and is
        // skipped below.
        const QJsonObject version = versions[file.version.hash].toObject();
        if (!isWanted || !canBeFoundElsewhere(file) || version.isEmpty())
            continue;
        try {
            // Only the address is replaced. The name and the hash stay those from CurseForge, so
            // the download is still checked against the file that the pack asked for.
            file.version.downloadUrl =
                Modrinth::loadIndexedPackVersion(Modrinth::withFileOfHash(version, "sha1", file.version.hash))
                    .downloadUrl;
            qDebug() << "Found alternative on modrinth" << file.version.fileName;
        } catch (const Json::JsonException& e) {
            qWarning() << "Modrinth sent an unreadable version with" << file.version.fileName << e.what();
        }
    }
    requestProjects();
}

// Both ways through the chain meet here, with or without a request to Modrinth.
void FileResolvingTask::requestProjects()
{
    setProgress(2, 3);
    const ResourceAPI& api = ResourceAPI::of(ModPlatform::ResourceProvider::CurseForge);
    ask(api.getProjects(idsOfFiles(&ManifestFile::projectId)), &FileResolvingTask::onProjectsRequestFinished);
}

/// Ignores an unreadable answer, as the files can be downloaded without it.
void FileResolvingTask::onProjectsRequestFinished(const Net::JsonRequest& request)
{
    // An answer that arrived but can't be read goes on to the loop, which then finds no projects.
    // Other failures end the task.
    if (!request.wasSuccessful() && !request.isUnreadable()) {
        emitFailed(request.failReason());
        return;
    }
    for (const QJsonValue& value : request.answer()["data"].toArray()) {
        // Each project has its own try block, so an unreadable one does not cost the others their
        // data.
        try {
            readProject(Json::requireIsType<QJsonObject>(value));
        } catch (const Json::JsonException& e) {
            qWarning() << "CurseForge sent an unreadable project:" << e.what() << value;
        }
    }
    // `readProject` sets the status, and a slot for that may have aborted the task.
    if (isRunning())
        emitSucceeded();
}

/// Only the first file of a project gets its data, as an instance has one metadata file for each project.
void FileResolvingTask::readProject(const QJsonObject& project)
{
    const int id = Json::requireIsType<int>(project, "id");
    // The pointers stay valid, as nothing is added to or removed from the manifest while they are
    // in use.
    QList<ManifestFile*> files;
    for (ManifestFile& file : m_manifest.files) {
        if (file.projectId == id)
            files.append(&file);
    }
    if (files.isEmpty())
        return;

    ManifestFile& first = *files.first();
    setStatus(tr("Parsing API response from CurseForge for '%1'...").arg(first.version.fileName));
    // Fills the data of the first file alone. The others keep an empty project id, by which
    // `writeModMetadata` recognises and skips them.
    FlameMod::loadIndexedPack(first.pack, project);
    for (ManifestFile* file : std::as_const(files))
        file->pack.websiteUrl = first.pack.websiteUrl; // where players download blocked files

    // Read last, because it throws if the class is missing. The data and the website of the
    // project are then already stored.
    const int classId = Json::requireIsType<int>(project, "classId");
    // For other classes the type stays as it was, and `validateOtherResources` finds it by the
    // contents.
    if (classId == 6) {
        first.resourceType = ModPlatform::ResourceType::Mod;
    } else if (classId == 17) {
        first.resourceType = ModPlatform::ResourceType::WorldSave;
        first.targetFolder = "saves";
    }
}

// Adds "/download/" and the file id to the page of the project, so file 123 gets an address that
// ends with "/download/123". The player is asked for files by SHA-1, so a hash of another type is
// left out.
BlockedMod FileResolvingTask::toBlockedMod(const ManifestFile& file)
{
    return {.name = file.version.fileName,
            .websiteUrl = file.pack.websiteUrl + "/download/" + QString::number(file.fileId),
            .hash = file.version.hashType == "sha1" ? file.version.hash : QString(),
            .destinationFolder = file.targetFolder};
}

// `id` chooses the field to collect, `fileId` or `projectId`. A project with several files appears
// once for each of them.
QStringList FileResolvingTask::idsOfFiles(int ManifestFile::* id) const
{
    QStringList ids;
    for (const ManifestFile& file : m_manifest.files)
        ids.append(QString::number(file.*id));
    return ids;
}

} // namespace Flame
