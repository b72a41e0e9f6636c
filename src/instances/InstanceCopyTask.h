// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/Filter.h"
#include "instances/InstanceCopyPrefs.h"
#include "instances/InstanceTask.h"
#include "tasks/WorkerTask.h"

/// Creates a copy of an instance, with files of its own or links to the source. The source may be deleted meanwhile, so
/// the task only keeps copies of its data.
class InstanceCopyTask : public InstanceTask
{
    Q_OBJECT

public:
    InstanceCopyTask(BaseInstance* source, const InstanceCopyPrefs& prefs);

    /// Asks the worker thread to stop, which it soon does, even within a large file. The task ends after that.
    bool abort() override { return m_work && m_work->abort(); }

protected:
    void executeTask() override;

private:
    void copyFinished();
    void copyAborted();
    bool writeSettings() const;
    void writeAllowedSymlinks() const;

    const QString m_sourceId;
    const QString m_sourceName;
    const QString m_sourceRoot;
    const QString m_sourceGameRoot;
    const InstanceCopyPrefs m_prefs;
    Filter m_excluded; ///< for paths relative to the instance folder
    std::unique_ptr<WorkerTask<std::error_code>> m_work;
};
