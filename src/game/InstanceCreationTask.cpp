// SPDX-License-Identifier: GPL-3.0-or-later
#include "game/InstanceCreationTask.h"

#include "core/FileSystem.h"
#include "core/Json.h"
#include "game/MinecraftInstance.h"
#include "game/MinecraftLoadAndCheck.h"
#include "game/PackProfile.h"
#include "tasks/ConcurrentTask.h"

#include <utility>

namespace {

constexpr char disabledSuffix[] = ".disabled";
constexpr char recordSuffix[] = ".old-files";

/// Beside the file, so that it is renamed on its own disk.
QString asideOf(const QString& path)
{
    return path + ".before-update";
}

void putBack(const QStringList& paths)
{
    for (const QString& path : paths) {
        if (QFileInfo::exists(asideOf(path)) && !FS::move(asideOf(path), path))
            qCritical() << "Could not put back" << path;
    }
}

} // namespace

InstanceCreationTask::~InstanceCreationTask()
{
    if (m_gameFiles) {
        m_gameFiles->disconnect(this);
        m_gameFiles->abort();
    }
    // The new files come to their place after this task has succeeded. The staging folder stays if that fails.
    if (wasSuccessful() && !QFileInfo::exists(stagingFolder()))
        dropOldFiles();
    else
        putOldFilesBack();
    if (overridesExisting())
        QFile::remove(stagingFolder() + recordSuffix);
}

void InstanceCreationTask::recoverOldFiles(const QString& stagingArea)
{
    for (const QFileInfo& record : QDir(stagingArea).entryInfoList({QString('*') + recordSuffix}, QDir::Files)) {
        QFile file(record.filePath());
        const bool wasUnderWay = QFileInfo::exists(file.fileName().chopped(qstrlen(recordSuffix)));
        if (wasUnderWay && file.open(QIODevice::ReadOnly))
            putBack(Json::toStringList(file.readAll()));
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
        fail(m_errorMessage.isEmpty() ? tr("Error while creating new instance.")
                                      : tr("Error while creating new instance:\n%1").arg(m_errorMessage));
        return;
    }

    if (overridesExisting() && !setOldFilesAside()) {
        fail(tr("Failed to remove old conflicting files."));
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
        fail(tr("Could not download game files: %1").arg(gameFiles->failReason()));
}

void InstanceCreationTask::finish()
{
    // The components are saved some time after a change, when the folder will have moved.
    m_instance->saveNow();
    if (m_instance->getPackProfile()->saveIsScheduled())
        fail(tr("The components of the instance could not be saved."));
    else
        emitSucceeded();
}

void InstanceCreationTask::fail(const QString& reason)
{
    putOldFilesBack();
    emitFailed(reason);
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
        m_scheduled += QDir::cleanPath(dir.absoluteFilePath(path)); // ".." leads elsewhere behind a linked folder
    else
        qWarning() << "Ignoring" << path << "that leads out of" << dir.absolutePath();
}

/// Tries all of them, and tells whether none is left.
bool InstanceCreationTask::setOldFilesAside()
{
    setAbortable(false);
    setStatus(tr("Removing old conflicting files..."));
    qDebug() << "Removing old files";

    m_scheduled.removeDuplicates();
    try {
        FS::write(stagingFolder() + recordSuffix, Json::fromStringList(m_scheduled).toUtf8());
    } catch (const Exception& e) {
        qCritical() << e.what();
        return false;
    }

    bool isComplete = true;
    for (const QString& path : std::as_const(m_scheduled)) {
        const QFileInfo file(path);
        if (!file.exists()) {
            if (QFileInfo::exists(asideOf(path))) // an earlier update was cut off here
                m_setAside += path;
            continue;
        }
        qDebug() << "Removing" << path;
        const bool isFolder = file.isDir() && !file.isSymLink();
        if (!isFolder && FS::move(path, asideOf(path))) {
            m_setAside += path;
        } else {
            qCritical() << "Could not remove" << path;
            isComplete = false;
        }
    }
    return isComplete;
}

void InstanceCreationTask::putOldFilesBack()
{
    putBack(std::exchange(m_setAside, {}));
}

void InstanceCreationTask::dropOldFiles()
{
    for (const QString& path : std::exchange(m_setAside, {}))
        FS::deletePath(asideOf(path));
}
