// SPDX-License-Identifier: GPL-3.0-or-later
#include "instances/InstanceStaging.h"

#include "core/FileSystem.h"
#include "core/StringUtils.h"
#include "instances/InstanceList.h"
#include "instances/InstanceTask.h"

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
    connect(&m_backoffTimer, &QTimer::timeout, this, &InstanceStaging::childSucceeded);
}

InstanceStaging::~InstanceStaging()
{
    if (isFinished())
        return;
    m_child.reset();
    // The child's own tasks write into the folder until the event loop deletes them. `last` is deleted after them. When
    // a worker thread ends its last file even later, `tidyStagingArea` removes that at the next start.
    auto* const last = new QObject;
    connect(last, &QObject::destroyed, [folder = m_stagingFolder] { FS::deleteInBackground(folder); });
    last->deleteLater();
}

QStringList InstanceStaging::warnings() const
{
    return m_child->warnings();
}

bool InstanceStaging::canAbort() const
{
    return !m_child->isFinished() && m_child->canAbort();
}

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

void InstanceStaging::childSucceeded()
{
    const quint32 sleepTime = m_backoff.next();
    if (m_list->commitStagedInstance(m_stagingFolder, *m_child, m_child->groupName(), *m_child)) {
        emit m_child->committed();
        emitSucceeded();
    } else if (sleepTime == s_maximumBackoff) {
        emitFailed(StringUtils::withReason(
            tr("Failed to commit instance, even after multiple retries. It is being blocked by something."),
            FS::whyNotWritable(m_stagingFolder)));
    } else {
        qDebug() << "Failed to commit instance" << m_child->name() << "Initiating backoff:" << sleepTime;
        setAbortable(false); // there is no child left that could stop
        m_backoffTimer.start(int(sleepTime) * 500);
    }
}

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
