// SPDX-License-Identifier: GPL-3.0-or-later
#include "game/InstanceCreationTask.h"

#include "core/FileSystem.h"
#include "game/GameFilesTask.h"
#include "game/MinecraftInstance.h"

namespace {

constexpr char disabledSuffix[] = ".disabled";

} // namespace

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
    if (!alive || endIfAborted())
        return;
    if (!instance) {
        qWarning() << "Instance creation failed!";
        if (!m_errorMessage.isEmpty())
            qWarning() << "Reason:" << m_errorMessage;
        emitFailed(m_errorMessage.isEmpty() ? tr("Error while creating new instance.")
                                            : tr("Error while creating new instance:\n%1").arg(m_errorMessage));
        return;
    }
    fetchGameFiles(std::move(instance));
}

/// Whether the task is over because the player has cancelled it. Whoever noticed that may have reported it already.
bool InstanceCreationTask::endIfAborted()
{
    if (m_abortRequested && isRunning())
        emitAborted();
    return !isRunning();
}

void InstanceCreationTask::fetchGameFiles(std::unique_ptr<MinecraftInstance> instance)
{
    m_gameFiles = makeShared<GameFilesTask>(std::move(instance));
    connect(m_gameFiles.get(), &Task::succeeded, this, &InstanceCreationTask::emitSucceeded);
    connect(m_gameFiles.get(), &Task::failed, this, &InstanceCreationTask::emitFailed);
    connect(m_gameFiles.get(), &Task::abortButtonTextChanged, this, &InstanceCreationTask::setAbortButtonText);
    propagateFromOther(m_gameFiles.get());
    setAbortable(true);
    m_gameFiles->start();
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
