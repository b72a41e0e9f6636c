// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "resources/Resource.h"
#include "tasks/WorkerTask.h"

#include <memory>

/// Reads what a resource's file holds, on the thread pool and into an object of its own, never into the one that is
/// shown. Fails when the function gives no object: then the file is no resource of this kind.
class ParseTask : public WorkerTask<std::shared_ptr<Resource>>
{
    Q_OBJECT

public:
    using WorkerTask::WorkerTask;

    /// Hands over what was read. `shown` is of the same kind as the object that the function made.
    virtual void applyTo(Resource& shown) = 0;

protected:
    void finishWork() override { result() ? emitSucceeded() : emitFailed(); }
};
