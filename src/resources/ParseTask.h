// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "resources/Resource.h"
#include "tasks/WorkerTask.h"

#include <memory>

/// Reads a resource's file on a worker thread, into a new object instead of the one in the list. Fails when `work`
/// returns null, as for a file of another kind.
class ParseTask : public WorkerTask<std::shared_ptr<Resource>>
{
    Q_OBJECT

public:
    template <typename Function>
    explicit ParseTask(Function work, const QString& failReason = {})
        : WorkerTask(std::move(work), threads()), m_failReason(failReason)
    {
    }

    /// The thread pool for these tasks. Separate from the global one, so that launches and folder scans don't wait for
    /// hundreds of files.
    static QThreadPool* threads();

    /// Moves the details to the resource in the list, which has the same class as the new object.
    virtual void applyTo(Resource& shown) = 0;

protected:
    void finishWork() override { result() ? emitSucceeded() : emitFailed(m_failReason); }

private:
    const QString m_failReason;
};
