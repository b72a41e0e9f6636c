// SPDX-License-Identifier: GPL-3.0-or-later
#include "instances/InstanceStaging.h"

#include "core/FileSystem.h"
#include "core/StringUtils.h"
#include "instances/InstanceList.h"
#include "instances/InstanceTask.h"
#include "instances/InstanceUpdate.h"
#include "tasks/WorkerTask.h"

// The initializers run in the order of the members in the header: the folder must exist before the
// lock on it is taken. The path is empty if the folder could not be created, which executeTask
// checks.
InstanceStaging::InstanceStaging(InstanceList* list, std::unique_ptr<InstanceTask> child,
                                 SettingsObject* globalSettings)
    : m_list(list), m_stagingFolder(list->getStagedInstancePath()), m_lock(m_stagingFolder), m_child(std::move(child))
{
    m_child->setStagingFolder(m_stagingFolder);
    m_child->setGlobalSettings(globalSettings);

    connect(m_child.get(), &Task::succeeded, this, &InstanceStaging::childSucceeded);
    connect(m_child.get(), &Task::failed, this, &InstanceStaging::childFailed);
    connect(m_child.get(), &Task::aborted, this, &InstanceStaging::childAborted);
    connect(m_child.get(), &Task::abortStatusChanged, this, &InstanceStaging::setAbortable);
    connect(m_child.get(), &Task::abortButtonTextChanged, this, &InstanceStaging::setAbortButtonText);
    propagateFromOther(m_child.get());

    m_backoffTimer.setSingleShot(true);
    // A retry runs childSucceeded again, so it decides anew how to put the instance in place, for
    // example after the player has changed the instances folder meanwhile.
    connect(&m_backoffTimer, &QTimer::timeout, this, &InstanceStaging::childSucceeded);
}

InstanceStaging::~InstanceStaging()
{
    if (isFinished())
        return;
    m_work.reset();
    // A worker of installUpdate or finalizeUpdate may still be changing files. Restoring the old
    // version at the same time would mix both.
    m_threads.waitForDone();
    // When this returns false, the staging folder is kept, just as tidyStagingArea does.
    const bool isCleanedUp = InstanceUpdate::cleanUpOrRestore(m_stagingFolder);
    m_child.reset(); // only now, as the child keeps players from launching half an update
    if (!isCleanedUp)
        return;
    // The child's own tasks write into the folder until the event loop deletes them. `last` is deleted after them.
    // Files that a worker thread writes even later are removed by `tidyStagingArea` at the next start.
    auto* const last = new QObject;
    // The folder is captured by value, as this task no longer exists when the lambda runs.
    connect(last, &QObject::destroyed, [folder = m_stagingFolder] { FS::deleteInBackground(folder); });
    last->deleteLater();
}

QStringList InstanceStaging::warnings() const
{
    return m_child->warnings();
}

// Only the child's work can be aborted. Once it has finished, putting the result in place runs to
// its end.
bool InstanceStaging::canAbort() const
{
    return !m_child->isFinished() && m_child->canAbort();
}

// Only passes the request on. This task ends later, when the child reports that it was aborted.
bool InstanceStaging::abort()
{
    return canAbort() && m_child->abort();
}

void InstanceStaging::executeTask()
{
    if (m_stagingFolder.isEmpty())
        emitFailed(
            StringUtils::withReason(tr("Could not create staging folder"), FS::whyNotWritable(m_list->folder())));
    else
        m_child->start();
}

// Runs once when the child succeeds and again for each retry. An update is not moved to a changed
// instances folder: saveExistingInstance then returns an empty path, and the attempt counts as
// failed.
void InstanceStaging::childSucceeded()
{
    setAbortable(false); // the child has ended
    if (m_child->overridesExisting())
        installUpdate();
    else if (m_list->isStagedHere(m_stagingFolder))
        finishCommitAttempt(commit());
    else
        moveStagingAndCommit();
}

void InstanceStaging::installUpdate()
{
    const QString root = m_list->saveExistingInstance(m_stagingFolder, *m_child);
    if (root.isEmpty()) {
        finishCommitAttempt(false);
        return;
    }
    resetProgress(tr("Putting the new version in place..."));
    // Runs on another thread, so it captures copies of all it needs and touches neither this task
    // nor the child.
    const auto place = [folder = m_stagingFolder, root,
                        obsolete = m_child->obsoleteFiles()](const IsAborted& isAborted, const ReportProgress& report) {
        return InstanceUpdate::place(folder, root, obsolete, isAborted, report);
    };
    const auto placing = makeShared<WorkerTask<InstanceUpdate::Placement>>(place, &m_threads);
    connect(placing.get(), &Task::progress, this, [this](qint64 done, qint64 all) {
        setDetails(tr("%1 out of %2 files").arg(done).arg(all));
        setProgress(done, all);
    });
    // The lambda holds a plain pointer. A shared one would be stored in the worker's own
    // connection and keep the worker alive.
    connect(placing.get(), &Task::succeeded, this, [this, placing = placing.get()] {
        const auto [isPlaced, blocker] = placing->result();
        // Something in the way won't vanish by waiting, so this ends the task at once, without
        // retries. Otherwise the update is committed only if all of it was placed, and
        // finalizeUpdate handles both outcomes.
        if (blocker.isEmpty())
            finalizeUpdate(isPlaced && commit());
        else
            childFailed(tr("Something that did not come with the pack is in the way of its new version:\n%1\n\n"
                           "Please move or rename it, then update again.")
                            .arg(QDir::toNativeSeparators(blocker)));
    });
    m_work = placing;
    placing->start();
}

/// Deletes the old version, or restores it if the update failed.
void InstanceStaging::finalizeUpdate(bool isCommitted)
{
    // The order matters: cleanUpOrRestore runs in both cases, and the folder is deleted only after
    // a commit, as a failed attempt needs it for the next one. The worker's result isn't read, so
    // a failed cleanup does not turn a commit into a failure.
    const auto cleanUp = [folder = m_stagingFolder, isCommitted] {
        // Delete the staging folder now. Its files are hard links to the instance's, which would count as shared.
        return InstanceUpdate::cleanUpOrRestore(folder) && isCommitted && FS::deletePath(folder);
    };
    m_work = makeShared<WorkerTask<bool>>(cleanUp, &m_threads);
    connect(m_work.get(), &Task::succeeded, this, [this, isCommitted] { finishCommitAttempt(isCommitted); });
    m_work->start();
}

/// Moves the staging folder after the player has changed the instances folder. Slow if that is on another disk.
void InstanceStaging::moveStagingAndCommit()
{
    const QString folder = m_list->getStagedInstancePath();
    if (folder.isEmpty()) {
        finishCommitAttempt(false);
        return;
    }
    resetProgress(tr("Moving the instance to the new folder..."));
    // The lambda owns a lock on the new folder, so tidyStagingArea in another launcher leaves it
    // alone while files arrive. The worker doesn't use m_threads, so the destructor does not wait
    // for it.
    const auto move = [from = m_stagingFolder, folder, lock = std::make_shared<StagingLock>(folder)] {
        return FS::move(from, folder);
    };
    const auto moving = makeShared<WorkerTask<bool>>(move);
    connect(moving.get(), &Task::succeeded, this, [this, folder, moving = moving.get()] {
        // After a failed move the old path stays, and the next attempt starts from there.
        if (moving->result())
            m_stagingFolder = folder;
        finishCommitAttempt(moving->result() && commit());
    });
    m_work = moving;
    moving->start();
}

/// Replaces the status and progress of the child.
void InstanceStaging::resetProgress(const QString& status)
{
    setStatus(status);
    setDetails({});
    setProgress(0, 0);
}

bool InstanceStaging::commit()
{
    // The child is passed twice, once as the InstanceName and once as the InstanceTask that it
    // also is.
    return m_list->commitStagedInstance(m_stagingFolder, *m_child, m_child->groupName(), *m_child);
}

void InstanceStaging::finishCommitAttempt(bool isCommitted)
{
    // The series gives 1, 2, 4, 8 and 16. The first four failures wait 0.5, 1, 2 and 4 seconds,
    // 7.5 in total, and the fifth failure gets the maximum and gives up.
    const quint32 sleepTime = m_backoff.next();
    if (isCommitted) {
        emit m_child->committed();
        emitSucceeded();
    } else if (sleepTime == s_maximumBackoff) {
        emitFailed(StringUtils::withReason(
            tr("Failed to commit instance, even after multiple retries. It is being blocked by something."),
            FS::whyNotWritable(m_stagingFolder)));
    } else {
        qDebug() << "Failed to commit instance" << m_child->name() << "Initiating backoff:" << sleepTime;
        m_backoffTimer.start(int(sleepTime) * 500);
    }
}

// Also called by installUpdate when something blocks the new version.
void InstanceStaging::childFailed(const QString& reason)
{
    FS::deleteInBackground(m_stagingFolder);
    emitFailed(reason);
}

void InstanceStaging::childAborted()
{
    FS::deleteInBackground(m_stagingFolder);
    emitAborted();
}
