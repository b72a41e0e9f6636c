// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "resources/Resource.h"
#include "tasks/WorkerTask.h"

#include <memory>

/// Reads what a resource's file holds, on threads of its own and into an object of its own, never into the one that is
/// shown. Fails when the function gives no object: then the file is no resource of this kind.
class ParseTask : public WorkerTask<std::shared_ptr<Resource>>
{
    Q_OBJECT

public:
    template <typename Function>
    explicit ParseTask(Function work, const QString& failReason = {})
        : WorkerTask(std::move(work), threads()), m_failReason(failReason)
    {
    }

    /// Where all of them run, so that launches and looks through folders need not wait until hundreds of files are
    /// read.
    static QThreadPool* threads();

    /// Hands over what was read. `shown` is of the same kind as the object that the function made.
    virtual void applyTo(Resource& shown) = 0;

protected:
    void finishWork() override { result() ? emitSucceeded() : emitFailed(m_failReason); }

private:
    const QString m_failReason;
};
