// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/CheckUpdateTask.h"

#include "core/AppServices.h"
#include "core/InheritedText.h"
#include "core/SettingsObject.h"
#include "resources/Mod.h"
#include "tasks/ConcurrentTask.h"

// Provides the steps from which a platform's update check is put together. The constructor pairs
// each resource with its metadata. Requests go through `runAll`, which queues them as one step of
// `runStep`; its continuation can then sort the answers into `addNewest` or `report` and end with
// `finish`. Signals may lead a receiver to abort midway, so `runStep`, `report` and `finish` do
// nothing once the task has stopped.
CheckUpdateTask::CheckUpdateTask(const QList<ResourcePtr>& resources, const QList<Version>& gameVersions,
                                 const QList<ModPlatform::ModLoaderType>& loaders, ResourceFolderModel* folder)
    : m_gameVersions(gameVersions), m_loaders(loaders), m_folder(folder)
{
    for (const ResourcePtr& resource : resources)
        m_installed.append({resource, resource->metadata()});
}

bool CheckUpdateTask::Installed::isFileMissing() const
{
    // The metadata is still there, but its file is not. `createVersionCriteria` and `addNewest`
    // treat such a resource differently.
    return resource->status() == ResourceStatus::NOT_INSTALLED;
}

bool CheckUpdateTask::abort()
{
    if (!isRunning())
        return true;
    if (m_currentTask) {
        // Disconnect first. Otherwise the `finished` signal of the aborted step would run its
        // continuation.
        m_currentTask->disconnect(this);
        m_currentTask->abort();
        m_currentTask.reset();
    }
    emitAborted();
    return true;
}

void CheckUpdateTask::runStep(const Task::Ptr& task, const std::function<void()>& next)
{
    if (!isRunning()) // a receiver of the status may have aborted this task
        return;
    m_currentTask = task;
    connect(task.get(), &Task::finished, this, [this, next] {
        // Clears the member so that `next` can start another step, while `kept` holds the finished
        // one alive until `next` returns.
        const Task::Ptr kept = std::exchange(m_currentTask, {});
        next();
    });
    task->start();
}

void CheckUpdateTask::runAll(const QString& name, const QList<Net::JsonRequest::Ptr>& requests,
                             const std::function<void(const QStringList& failures)>& next)
{
    // A missing or zero setting gives 1. With a width of 0, the test below would hold after any
    // request, even an answered one, and clear the queue.
    const int width = std::max(1, AppServices::instance()->settings()->get("NumberOfConcurrentDownloads").toInt());
    const auto all = makeShared<ConcurrentTask>(name, width);
    for (const Net::JsonRequest::Ptr& request : requests) {
        request->setAskRetry(false); // players see all failures together after the check
        all->addTask(request);
        connect(request.get(), &Task::finished, this, [this, width, asked = request.get(), queue = all.get()] {
            // A status code of 0 means that no HTTP answer came. An error such as 404 is an answer
            // and resets the count. With a width of 6, six requests in a row without an answer
            // clear the queue, which is as many as can time out together.
            m_unanswered = asked->statusCode() == 0 ? m_unanswered + 1 : 0;
            if (m_unanswered >= width)
                queue->clear();
        });
    }
    connect(all.get(), &Task::progress, this, &Task::setProgress);
    connect(all.get(), &Task::stepProgress, this, &CheckUpdateTask::propagateStepProgress);
    connect(all.get(), &Task::details, this, &Task::setDetails);
    runStep(all, [requests, next] {
        QStringList failures;
        QString reason;
        for (const Net::JsonRequest::Ptr& request : requests) {
            // Skipped requests have no reason of their own, so they take the last one found before
            // them. If the first 6 of 20 requests time out and the rest are dropped, entries 7 to
            // 20 repeat the reason of the sixth.
            if (request->isFinished() && !request->wasSuccessful())
                reason = request->failReason();
            failures.append(request->wasSuccessful() ? QString() : reason);
        }
        next(failures);
    });
}

ModPlatform::IndexedPack::Ptr CheckUpdateTask::createPack(const Installed& installed)
{
    const auto pack = std::make_shared<ModPlatform::IndexedPack>();
    pack->name = installed.resource->name();
    pack->slug = installed.record->slug;
    pack->projectId = installed.record->projectId;
    pack->provider = installed.record->provider;
    return pack;
}

ModPlatform::VersionCriteria CheckUpdateTask::createVersionCriteria(const Installed& installed) const
{
    ModPlatform::IndexedVersion version = toIndexedVersion(*installed.record);
    if (installed.isFileMissing()) {
        // Without these values, the version no longer passes for an installed file, so nothing is
        // held back as being already there.
        version.fileId.clear();
        version.hash.clear();
        version.gameVersions.clear();
    }
    ModPlatform::VersionCriteria criteria{.loaders = m_loaders, .installed = version};
    criteria.loaders.removeAll(ModPlatform::DataPack); // versions never name this loader
    for (const Version& game : m_gameVersions)
        criteria.games.append(game.toString());
    return criteria;
}

void CheckUpdateTask::addNewest(const Installed& installed, const ModPlatform::IndexedVersion& newest, bool isUpdate)
{
    const auto pack = createPack(installed);
    // Dependencies are recorded before the early return, so resources that are up to date are
    // listed too. An update also needs the folder, which may have been deleted during the check.
    m_dependencies.append(std::make_shared<PackDependency>(PackDependency{.pack = pack, .version = newest}));
    if (!isUpdate || !m_folder)
        return;

    QString oldVersion = installed.record->versionNumber;
    if (oldVersion.isEmpty())
        oldVersion = installed.isFileMissing() ? inheritedText("Not installed", metaObject())
                                               : inheritedText("Unknown", metaObject());
    m_updates.append({.name = pack->name,
                      .oldVersion = oldVersion,
                      .newVersion = versionNumberOrName(newest),
                      .newVersionType = newest.versionType,
                      .changelog = newest.changelog,
                      .provider = pack->provider,
                      .download = makeShared<ResourceDownloadTask>(pack, newest, m_folder, true, "update",
                                                                   installed.resource->enabledFileName()),
                      .enabled = installed.resource->enabled()});
}

void CheckUpdateTask::report(const Installed& installed, const QString& reason, const QUrl& address)
{
    if (isRunning()) // a receiver may have aborted this task
        emit checkFailed(installed.resource.get(), reason, address);
}

void CheckUpdateTask::reportNoValidVersion(const Installed& installed)
{
    const bool isMod = qobject_cast<Mod*>(installed.resource.get());
    // Only mods depend on a loader, so the text for other resources leaves it out. The macro
    // merely marks the text for translation; `inheritedText` looks it up.
    const char* const text =
        isMod ? QT_TR_NOOP("No valid version found for this resource. It's probably unavailable for the "
                           "current game version / mod loader.")
              : QT_TR_NOOP("No valid version found for this resource. It's probably unavailable for the "
                           "current game version.");
    report(installed, inheritedText(text, metaObject()));
}

void CheckUpdateTask::finish()
{
    // After an abort the task has already ended, and it must not report a second result.
    if (isRunning())
        emitSucceeded();
}
