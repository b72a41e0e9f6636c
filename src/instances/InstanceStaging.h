// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/StagingLock.h"
#include "tasks/Task.h"

#include <QThreadPool>
#include <QTimer>

#include <algorithm>
#include <utility>

class InstanceList;
class InstanceTask;
class SettingsObject;

/// Waiting times that grow by a factor, up to a maximum.
class BackoffSeries
{
public:
    BackoffSeries(quint32 minimum, quint32 maximum, quint32 factor = 2)
        : m_current(minimum), m_minimum(minimum), m_maximum(maximum), m_factor(factor)
    {
    }

    quint32 next() { return std::exchange(m_current, std::clamp(m_current * m_factor, m_minimum, m_maximum)); }

private:
    quint32 m_current;
    quint32 m_minimum;
    quint32 m_maximum;
    quint32 m_factor;
};

/// Runs an instance task in a staging folder, then puts the finished instance into the list in one step, so that it is
/// never incomplete there. Repeats this step for some seconds, as another program may block the files. The child must
/// keep players from using an instance that it updates, until this task is deleted.
///
/// If that step fails for good, the folder stays until the next start of the launcher.
class InstanceStaging : public Task
{
    Q_OBJECT

public:
    InstanceStaging(InstanceList* list, std::unique_ptr<InstanceTask> child, SettingsObject* globalSettings);
    ~InstanceStaging() override;

    QStringList warnings() const override;
    bool canAbort() const override;

public slots:
    bool abort() override;

protected:
    void executeTask() override;

private slots:
    void childSucceeded();
    void childFailed(const QString& reason);
    void childAborted();

private:
    void installUpdate();
    void finalizeUpdate(bool isCommitted);
    void moveStagingAndCommit();
    void resetProgress(const QString& status);
    bool commit();
    void finishCommitAttempt(bool isCommitted);

    static constexpr quint32 s_minimumBackoff = 1;
    static constexpr quint32 s_maximumBackoff = 16;

    InstanceList* m_list;
    BackoffSeries m_backoff{s_minimumBackoff, s_maximumBackoff};
    QString m_stagingFolder;
    StagingLock m_lock;
    std::unique_ptr<InstanceTask> m_child;
    QTimer m_backoffTimer;
    QThreadPool m_threads; ///< for updates; the destructor waits until they are complete or undone
    Task::Ptr m_work;      ///< the running step after the child has succeeded
};
