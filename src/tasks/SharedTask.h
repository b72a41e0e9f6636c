// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "tasks/Task.h"

#include <functional>

/// Takes part in work that others may need at the same time, such as the download of one file: it is done once, and
/// goes on while one of them waits. Who aborts, or is deleted, leaves it to the others; the last one stops it.
class SharedTask : public Task
{
    Q_OBJECT

public:
    /// Where all who share it find the work that is under way.
    struct Place
    {
        QWeakPointer<Task> work;
        int waiting = 0; ///< none while it is being stopped
    };

    /// `make` is asked for the work when there is none. When it returns null, this task ends as aborted.
    /// `place` has to last until this task has ended.
    SharedTask(Place& place, std::function<Task::Ptr()> make);
    ~SharedTask() override;

    /// True before the start, when that is not known.
    bool hasMultipleSteps() const override { return !m_work || m_work->hasMultipleSteps(); }
    bool canAbort() const override { return true; }

public slots:
    bool abort() override;

protected:
    void executeTask() override;

private:
    void leave();

    Place& m_place;
    const std::function<Task::Ptr()> m_make;
    QSharedPointer<Task> m_work;
};
