// SPDX-License-Identifier: GPL-3.0-or-later
#include "game/InstanceCreationTask.h"

#include "core/FileSystem.h"
#include "game/MinecraftInstance.h"
#include "game/MinecraftLoadAndCheck.h"
#include "game/PackProfile.h"
#include "tasks/ConcurrentTask.h"

#include <utility>

namespace {

constexpr char disabledSuffix[] = ".disabled";

} // namespace

InstanceCreationTask::~InstanceCreationTask()
{
    if (m_gameFiles) {
        m_gameFiles->disconnect(this);
        m_gameFiles->abort();
    }
}

std::unique_ptr<MinecraftInstance> InstanceCreationTask::createInstance()
{
    return nullptr;
}

void InstanceCreationTask::executeTask()
{
    const QPointer<InstanceCreationTask> alive(this);
    setAbortable(true);
    const bool isDone = updateInstance();
    if (!alive)
        return;
    if (isDone && isRunning()) {
        emitSucceeded();
        return;
    }
    if (endIfAborted())
        return;

    std::unique_ptr<MinecraftInstance> instance = createInstance();
    if (!alive)
        return;
    m_instance.reset(instance.release());
    if (endIfAborted())
        return;
    if (!m_instance) {
        qWarning() << "Instance creation failed!";
        if (!m_errorMessage.isEmpty())
            qWarning() << "Reason:" << m_errorMessage;
        emitFailed(m_errorMessage.isEmpty() ? tr("Error while creating new instance.")
                                            : tr("Error while creating new instance:\n%1").arg(m_errorMessage));
        return;
    }

    downloadGameFiles();
}

/// Whether the task is over because the player has cancelled it. Whoever noticed that may have reported it already.
bool InstanceCreationTask::endIfAborted()
{
    if (m_abortRequested && isRunning())
        emitAborted();
    return !isRunning();
}

void InstanceCreationTask::downloadGameFiles()
{
    setAbortable(true);
    setAbortButtonText(tr("Skip"));
    qDebug() << "Downloading game files";

    const auto updates = m_instance->createUpdateTask();
    if (updates.isEmpty()) {
        finish();
        return;
    }
    const auto gameFiles = makeShared<SequentialTask>(QString());
    gameFiles->addTask(makeShared<MinecraftLoadAndCheck>(m_instance.get(), Net::Mode::Online));
    for (const Task::Ptr& update : updates)
        gameFiles->addTask(update);
    connect(gameFiles.get(), &Task::finished, this, &InstanceCreationTask::gameFilesFinished);
    propagateFromOther(gameFiles.get());
    setDetails(tr("Downloading game files"));
    m_gameFiles = gameFiles;
    m_gameFiles->start();
}

void InstanceCreationTask::gameFilesFinished()
{
    const Task::Ptr gameFiles = std::exchange(m_gameFiles, {});
    if (gameFiles->wasSuccessful() || m_abortRequested)
        finish();
    else
        emitFailed(tr("Could not download game files: %1").arg(gameFiles->failReason()));
}

void InstanceCreationTask::finish()
{
    // The components are saved some time after a change, when the folder will have moved.
    m_instance->saveNow();
    if (m_instance->getPackProfile()->saveIsScheduled())
        emitFailed(tr("The components of the instance could not be saved."));
    else
        emitSucceeded();
}

bool InstanceCreationTask::abort()
{
    if (!canAbort())
        return false;
    m_abortRequested = true;
    return m_gameFiles ? m_gameFiles->abort() : Task::abort();
}

void InstanceCreationTask::scheduleToDelete(QWidget* parent, const QDir& dir, const QString& path,
                                            bool withDisabledTwin)
{
    if (path.isEmpty())
        return;
    if (QDir::cleanPath(path).startsWith("saves/")) {
        if (m_savesAnswer == SavesAnswer::NotAsked)
            m_savesAnswer = InstanceQuestions::current().askIfShouldDeleteSaves(parent);
        if (m_savesAnswer == SavesAnswer::KeepSaves)
            return;
    }

    qDebug() << "Scheduling" << path << "for removal";
    schedule(dir, path);
    if (withDisabledTwin)
        schedule(dir, path.endsWith(disabledSuffix) ? path.chopped(qstrlen(disabledSuffix)) : path + disabledSuffix);
}

void InstanceCreationTask::schedule(const QDir& dir, const QString& path)
{
    // The list of old files lies in the instance, where anybody may have written it.
    if (FS::isInside(dir.absolutePath(), path))
        addObsoleteFiles({QDir::cleanPath(dir.absoluteFilePath(path))}); // ".." leads elsewhere behind a linked folder
    else
        qWarning() << "Ignoring" << path << "that leads out of" << dir.absolutePath();
}
