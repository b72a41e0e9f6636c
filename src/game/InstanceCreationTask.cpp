// SPDX-License-Identifier: GPL-3.0-or-later
#include "game/InstanceCreationTask.h"

#include "core/DisabledName.h"
#include "core/FileSystem.h"
#include "core/INISettingsObject.h"
#include "core/StringUtils.h"
#include "game/GameFilesTask.h"
#include "game/MinecraftInstance.h"
#include "game/PackProfile.h"

// Creates or updates an instance in the staging folder and then has its game files downloaded.
// executeTask() first calls updateInstance(), and only if that neither finishes the work nor sets
// an error does it call createInstance(), whose result goes to a GameFilesTask. Subclasses report
// failure by returning null, with the reason in `m_errorMessage`. A request to abort is remembered
// and takes effect between these steps; once the download exists, it receives the request instead.
// As questions to the player can outlast the task, `alive` is checked after calls that may ask
// one.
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
    // If the task has already ended during the update, this is skipped, and endIfAborted() below
    // returns true.
    if (isDone && isRunning()) {
        emitSucceeded();
        return;
    }
    if (endIfAborted())
        return;

    // An error from updateInstance() rules out creating an instance, and leads straight to the
    // failure below.
    std::unique_ptr<MinecraftInstance> instance = m_errorMessage.isEmpty() ? createInstance() : nullptr;
    if (!alive || endIfAborted())
        return;
    if (instance) {
        fetchGameFiles(std::move(instance));
        return;
    }
    qWarning() << "Instance creation failed!";
    if (!m_errorMessage.isEmpty())
        qWarning() << "Reason:" << m_errorMessage;
    emitFailed(describeFailure());
}

QString InstanceCreationTask::describeFailure() const
{
    return m_errorMessage.isEmpty() ? tr("Error while creating new instance.")
                                    : tr("Error while creating new instance:\n%1").arg(m_errorMessage);
}

// Suspends saving of the settings, so that the changes made while building the instance are not
// written one by one.
std::unique_ptr<MinecraftInstance> InstanceCreationTask::createEmptyInstance() const
{
    auto settings = std::make_unique<INISettingsObject>(FS::PathCombine(stagingFolder(), "instance.cfg"));
    settings->suspendSave();
    auto instance = std::make_unique<MinecraftInstance>(globalSettings(), std::move(settings), stagingFolder());
    instance->getPackProfile()->buildingFromScratch();
    instance->setName(name());
    return instance;
}

// Returns the same instance, or null with `m_errorMessage` set, in which case the instance is
// destroyed. The settings are saved only after the components have been.
std::unique_ptr<MinecraftInstance> InstanceCreationTask::saveInstance(std::unique_ptr<MinecraftInstance> instance)
{
    PackProfile& components = *instance->getPackProfile();
    components.saveNow();
    const bool areComponentsSaved = !components.saveIsScheduled();
    if (areComponentsSaved && saveSettings(*instance))
        return instance;
    m_errorMessage =
        StringUtils::withReason(areComponentsSaved ? tr("The settings of the instance could not be saved.")
                                                   : tr("The components of the instance could not be saved."),
                                FS::whyNotWritable(stagingFolder()));
    return nullptr;
}

/// Ends the task if the player has cancelled it. Returns whether it has ended, now or before.
bool InstanceCreationTask::endIfAborted()
{
    // A task that has already ended must not emit a second result.
    if (m_abortRequested && isRunning())
        emitAborted();
    return !isRunning();
}

void InstanceCreationTask::fetchGameFiles(std::unique_ptr<MinecraftInstance> instance)
{
    // From here on, abort() goes to this task, where it means "Skip" and leads to success.
    m_gameFiles = makeShared<GameFilesTask>(std::move(instance));
    connect(m_gameFiles.get(), &Task::succeeded, this, &InstanceCreationTask::emitSucceeded);
    // Not connected to emitFailed(), as a failed download need not fail the creation.
    connect(m_gameFiles.get(), &Task::failed, this, &InstanceCreationTask::failUpdateOrFinish);
    connect(m_gameFiles.get(), &Task::abortButtonTextChanged, this, &InstanceCreationTask::setAbortButtonText);
    propagateFromOther(m_gameFiles.get());
    setAbortable(true);
    m_gameFiles->start();
}

/// Keeps a new instance, as its first launch can download the files. An update fails.
void InstanceCreationTask::failUpdateOrFinish(const QString& reason)
{
    if (overridesExisting()) {
        emitFailed(reason);
        return;
    }
    logWarning(tr("%1\n\nThe instance has been created all the same. Launch it to try again. To choose other versions, "
                  "edit it and open its page \"Version\".")
                   .arg(reason));
    emitSucceeded();
}

bool InstanceCreationTask::abort()
{
    if (!canAbort())
        return false;
    // Set even if nothing can be stopped right now, as endIfAborted() looks at it after the
    // current step.
    m_abortRequested = true;
    return m_gameFiles ? m_gameFiles->abort() : Task::abort();
}

// Returns false only if this task was deleted during the question, so the caller must then return
// without touching it. Paths that are empty, kept or ignored give true.
bool InstanceCreationTask::scheduleToDelete(QWidget* parent, const QDir& dir, const QString& path,
                                            bool withDisabledTwin)
{
    if (path.isEmpty())
        return true;
    // Cleaned first, so that "mods/../saves/World" is also recognized as a save.
    if (QDir::cleanPath(path).startsWith("saves/")) {
        if (m_savesAnswer == SavesAnswer::NotAsked) {
            // The answer goes into a local variable first, as writing to the member of a deleted
            // task would corrupt memory. Once stored, it holds for all further saves, so the
            // player is asked once.
            const QPointer<InstanceCreationTask> alive(this);
            const SavesAnswer answer = InstanceQuestions::current().askIfShouldDeleteSaves(parent);
            if (!alive)
                return false;
            m_savesAnswer = answer;
        }
        if (m_savesAnswer == SavesAnswer::KeepSaves)
            return true;
    }

    qDebug() << "Scheduling" << path << "for removal";
    addObsoleteFile(dir, path);
    // The player may have enabled or disabled the file since, so it may now have the other name.
    if (withDisabledTwin)
        addObsoleteFile(dir, toggledName(path));
    return true;
}

void InstanceCreationTask::addObsoleteFile(const QDir& dir, const QString& path)
{
    // The list of old files is stored in the instance, so it may come from others.
    if (FS::isInside(dir.absolutePath(), path))
        addObsoleteFiles({QDir::cleanPath(dir.absoluteFilePath(path))}); // ".." leads elsewhere after a link
    else
        qWarning() << "Ignoring" << path << "that leads out of" << dir.absolutePath();
}
