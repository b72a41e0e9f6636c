// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/Filter.h"
#include "instances/InstanceTask.h"

#include <QFutureWatcher>
#include <QPromise>

class BaseInstance;
class InstanceCopyPrefs;

/// Makes a new instance of an existing one: with files of its own, or with links to those of the source.
/// The source may vanish meanwhile, so the task keeps what it needs to know of it.
class InstanceCopyTask : public InstanceTask
{
    Q_OBJECT

public:
    InstanceCopyTask(BaseInstance* source, const InstanceCopyPrefs& prefs);
    ~InstanceCopyTask() override;

    /// The work ends before its next file, and the task after it.
    bool abort() override;

protected:
    void executeTask() override;

private:
    using Promise = QPromise<std::error_code>;

    // On a worker thread.
    std::error_code copyFiles(Promise& promise) const;
    std::error_code linkFiles(Promise& promise) const;
    std::error_code cloneFiles(Promise& promise) const;

    void copyFinished();
    void copyAborted();
    bool writeSettings() const;
    void allowLinks() const;

    const QString m_sourceId;
    const QString m_sourceName;
    const QString m_sourceRoot;
    const QString m_sourceGameRoot;

    Filter m_leftOut; ///< sees paths relative to the instance folder
    bool m_keepPlaytime;
    bool m_useSymLinks;
    bool m_linkRecursively;
    bool m_useHardLinks;
    bool m_copySavesApart; ///< the rest is linked
    bool m_useClone;

    QFuture<std::error_code> m_copy;
    QFutureWatcher<std::error_code> m_watcher;
};
