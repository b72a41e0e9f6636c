// SPDX-License-Identifier: GPL-3.0-or-later
#include "game/GameFilesTask.h"

#include "core/FileSystem.h"
#include "core/INISettingsObject.h"
#include "core/StringUtils.h"
#include "game/InstanceCreationTask.h"
#include "game/MinecraftInstance.h"
#include "game/MinecraftLoadAndCheck.h"
#include "game/PackProfile.h"
#include "instances/InstanceQuestions.h"
#include "meta/VersionFile.h"
#include "tasks/ConcurrentTask.h"

#include <algorithm>
#include <utility>

namespace {

/// Whether the component has a version file in the instance that names something to download.
bool hasRemoteFiles(const ComponentPtr& component)
{
    // Other components count as having no such files, as only a version file inside the instance
    // is of interest here.
    const auto file = component->isCustom() && component->isEnabled() ? component->getVersionFile() : nullptr;
    if (!file)
        return false;
    // Adding the lists makes a new one, so appending to it below leaves the version file as it is.
    QList<LibraryPtr> libraries = file->libraries + file->mavenFiles + file->jarMods;
    for (const Agent& agent : file->agents)
        libraries += agent.library;
    // The main jar is optional, and a null entry would crash the check below.
    if (file->mainJar)
        libraries += file->mainJar;
    // An asset index is enough by itself. Without one, a single library that is not local decides;
    // with no libraries at all, the result is false.
    return file->assetIndex || !std::all_of(libraries.begin(), libraries.end(),
                                            [](const LibraryPtr& library) { return library->isLocal(); });
}

} // namespace

// Translations have the texts of this class under `InstanceCreationTask`.

GameFilesTask::GameFilesTask(std::unique_ptr<MinecraftInstance> instance) : m_instance(instance.release()) {}

std::unique_ptr<Task> GameFilesTask::forFolder(SettingsObject* globalSettings, const QString& instanceRoot)
{
    auto settings = std::make_unique<INISettingsObject>(instanceRoot + "/instance.cfg");
    auto task = std::make_unique<GameFilesTask>(
        std::make_unique<MinecraftInstance>(globalSettings, std::move(settings), instanceRoot));
    // Has to be set before the task starts, as executeTask() reads it when it connects the
    // question.
    task->m_isForeign = true;
    return task;
}

GameFilesTask::~GameFilesTask()
{
    // Disconnects first, as abort() could otherwise call downloadFinished() on an object that is
    // being destroyed.
    if (m_download) {
        m_download->disconnect(this);
        m_download->abort();
    }
}

void GameFilesTask::executeTask()
{
    setAbortable(true);
    setAbortButtonText(InstanceCreationTask::tr("Skip"));
    qDebug() << "Downloading game files";

    const auto updates = m_instance->createUpdateTask();
    if (updates.isEmpty()) {
        saveInstanceAndEnd();
        return;
    }
    const auto download = makeShared<SequentialTask>(QString());
    const auto components = makeShared<MinecraftLoadAndCheck>(m_instance.get(), Net::Mode::Online);
    // The question needs the loaded version files, so it waits for the components. It comes before
    // the updates, which are queued after them.
    if (m_isForeign)
        connect(components.get(), &Task::succeeded, this, &GameFilesTask::confirmForeignDownloads);
    download->addTask(components);
    for (const Task::Ptr& update : updates)
        download->addTask(update);
    connect(download.get(), &Task::finished, this, &GameFilesTask::downloadFinished);
    propagateFromOther(download.get());
    setDetails(InstanceCreationTask::tr("Downloading game files"));
    // Set before the start, as the download may finish within start(), and both downloadFinished()
    // and abort() need the pointer.
    m_download = download;
    m_download->start();
}

void GameFilesTask::confirmForeignDownloads()
{
    const QList<ComponentPtr>& components = m_instance->getPackProfile()->components();
    if (std::none_of(components.begin(), components.end(), hasRemoteFiles))
        return;
    // The player may take long to answer, and this task may be deleted meanwhile. Then abort()
    // must not be called on it.
    const QPointer<GameFilesTask> alive(this);
    if (!InstanceQuestions::current().askIfShouldFetchForeignFiles() && alive)
        abort();
}

bool GameFilesTask::abort()
{
    // Set before the download is aborted, as downloadFinished() may run within that call and has
    // to see that this was a skip. Without a running download, the result is false.
    m_isSkipped = m_download && canAbort();
    return m_isSkipped && m_download->abort();
}

void GameFilesTask::downloadFinished()
{
    // Keeps the download alive until its result has been read, while the member is already null
    // again.
    const Task::Ptr download = std::exchange(m_download, {});
    // A skipped download also ends in success, but only after the instance has been saved.
    if (download->wasSuccessful() || m_isSkipped)
        saveInstanceAndEnd();
    else
        emitFailed(InstanceCreationTask::tr("Could not download game files: %1").arg(download->failReason()));
}

void GameFilesTask::saveInstanceAndEnd()
{
    m_instance->saveNow();
    // A save that is still scheduled right after saveNow() shows that writing the components has
    // failed.
    if (m_instance->getPackProfile()->saveIsScheduled())
        emitFailed(
            StringUtils::withReason(InstanceCreationTask::tr("The components of the instance could not be saved."),
                                    FS::whyNotWritable(m_instance->instanceRoot())));
    else
        emitSucceeded();
}
