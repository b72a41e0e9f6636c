// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/Filter.h"
#include "instances/InstanceCopyPrefs.h"
#include "instances/InstanceTask.h"
#include "tasks/WorkerTask.h"

/// Makes a new instance of an existing one: with files of its own, or with links to those of the source.
/// The source may vanish meanwhile, so the task keeps what it needs to know of it.
class InstanceCopyTask : public InstanceTask
{
    Q_OBJECT

public:
    InstanceCopyTask(BaseInstance* source, const InstanceCopyPrefs& prefs);

    /// The work stops soon, also within a large file, and the task ends after that.
    bool abort() override { return m_work && m_work->abort(); }

protected:
    void executeTask() override;

private:
    void copyFinished();
    void copyAborted();
    bool writeSettings() const;
    void allowLinks() const;

    const QString m_sourceId;
    const QString m_sourceName;
    const QString m_sourceRoot;
    const QString m_sourceGameRoot;
    const InstanceCopyPrefs m_prefs;
    Filter m_leftOut; ///< sees paths relative to the instance folder
    std::unique_ptr<WorkerTask<std::error_code>> m_work;
};
